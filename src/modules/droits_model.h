#pragma once
// Rights as they are stored. What the user at work may do is asked of `rbac()`, in `services/droits/rbac.h`; windows set
// the lists through `services/droits/acces.h`, which asks who they work for. Whatever sets a list replaces it whole, or leaves it
// as it was.

#include "config/permissions.h"
#include "db/database_worker.h"

namespace droits_model {

/// What people call a user: his first name and name, else his login.
std::string nom_complet(const Row& utilisateur);

/// Somebody can log in and has all rights, apart from this user and from whoever has them by this role alone.
bool reste_un_administrateur(DatabaseWorker& db, const Value& sauf_utilisateur = 0, const Value& sauf_role = 0);

/// The active users who hold it, by name: "CAISSIER" gives those to whom a register may be assigned.
std::vector<Row> utilisateurs_du_role(DatabaseWorker& db, std::string_view role_code);

/// Of every assignment, the inactive and ended ones too.
std::set<std::int64_t> roles_de(DatabaseWorker& db, std::int64_t utilisateur_id);
void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const std::set<std::int64_t>& roles);

/// By key of the resource.
std::map<std::int64_t, Permissions> permissions_du_role(DatabaseWorker& db, std::int64_t role_id);
void definir_permissions(DatabaseWorker& db, std::int64_t role_id, std::int64_t ressource_id, const Permissions& permissions);

/// By code of the depot. A user without any is free in all depots.
using DroitsDepots = std::map<std::string, std::set<DroitDepot>>;
DroitsDepots droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id);
void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const DroitsDepots& droits);

}  // namespace droits_model

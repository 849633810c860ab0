#pragma once
// Who has which rights, as an administrator gives them: anybody else is refused by a DroitRefuse. Each change leaves a line in
// the audit trail, with what was there before. Accounts and roles themselves are records like others, which `fiches.h` keeps to
// administrators too.

#include "modules/droits_model.h"
#include "services/droits/canaux.h"

namespace acces {

// Each replaces the whole list, or leaves it as it was.
void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const std::set<std::int64_t>& roles);
/// By key of the resource; those that are not named keep theirs.
void definir_permissions(DatabaseWorker& db, std::int64_t role_id, const std::map<std::int64_t, Permissions>& permissions);
/// What a role loses over the network, by channel.
void definir_retraits(DatabaseWorker& db, std::int64_t role_id, const std::map<Canal, canaux::Retraits>& retraits);
void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const droits_model::DroitsDepots& droits);

}  // namespace acces

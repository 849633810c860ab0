#pragma once
// Who has which rights, as an administrator gives them: anybody else is refused by a DroitRefuse. Each change leaves a line in
// the audit trail, with what was there before. Accounts and roles themselves are records like others, which `fiches.h` keeps to
// administrators too.

#include "modules/droits_model.h"
#include "services/droits/canaux.h"

#include <optional>

namespace acces {

// Each replaces the whole list, or leaves it as it was. With `lus`, what was there when the administrator began to tick, it
// writes what he changed alone: what another one has changed meanwhile stays.
using Roles = std::set<std::int64_t>;
void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const Roles& roles, const std::optional<Roles>& lus = {});
/// By key of the resource; those that are not named keep theirs.
using ParRessource = std::map<std::int64_t, Permissions>;
void definir_permissions(DatabaseWorker& db, std::int64_t role_id, const ParRessource& permissions,
                         const std::optional<ParRessource>& lues = {});
/// What a role loses over the network, by channel.
using ParCanal = std::map<Canal, canaux::Retraits>;
void definir_retraits(DatabaseWorker& db, std::int64_t role_id, const ParCanal& retraits,
                      const std::optional<ParCanal>& lus = {});
void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const droits_model::DroitsDepots& droits);

}  // namespace acces

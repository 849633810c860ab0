#include "services/droits/acces.h"

#include "services/droits/rbac.h"

namespace acces {

void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const std::set<std::int64_t>& roles) {
    rbac().exiger_administrateur();
    droits_model::definir_roles(db, utilisateur_id, roles);
}

void definir_permissions(DatabaseWorker& db, std::int64_t role_id, const std::map<std::int64_t, Permissions>& permissions) {
    rbac().exiger_administrateur();
    db.bloc([&] {
        for (const auto& [ressource, tenues] : permissions) droits_model::definir_permissions(db, role_id, ressource, tenues);
    });
}

void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const droits_model::DroitsDepots& droits) {
    rbac().exiger_administrateur();
    droits_model::definir_droits_depots(db, utilisateur_id, droits);
}

}  // namespace acces

/*
 * Opens an act once `rbac()` grants the right or confirms an administrator.
 */
#include "services/droits/acte.h"

Acte::Acte(Ressource ressource, Permission permission, const std::string& refus, std::string_view proprietaire)
    : ActeLibre(ENTIER) {
    // The ActeLibre base already stands; the throw destroys it.
    if (!rbac().can(ressource, permission, proprietaire)) throw refus.empty() ? DroitRefuse(permission) : DroitRefuse(refus);
}

Acte Acte::d_administrateur() {
    rbac().exiger_administrateur();
    return Acte(true);
}

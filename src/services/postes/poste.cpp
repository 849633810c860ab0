#include "services/postes/poste.h"

#include "config/version.h"
#include "modules/droits_model.h"
#include "services/droits/rbac.h"
#include "services/postes/commandes.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"
#include "utils/journal.h"

namespace poste {

static const Journal LOG("postes.poste");

void rejoindre(DatabaseWorker& db) {
    const Row user = rbac().user();
    try {
        presence().connecter(db, {user.texte("login"), droits_model::nom_complet(user), APP_VERSION});
        verrous::purger(db);
        commandes::purger(db);
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Présence du poste non enregistrée");
    }
}

void quitter(DatabaseWorker& db) {
    if (!presence().connecte()) return;
    sans_echec("postes.poste", [&] { verrous::liberer_session(db); });
    sans_echec("postes.poste", [&] { commandes::terminer(db); });
    sans_echec("postes.poste", [&] { presence().quitter(db); });
}

}  // namespace poste

#include "services/parametres/reglages_service.h"

#include "services/droits/rbac.h"
#include "services/parametres/langues_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace reglages_service {

bool ecrire(DatabaseWorker& db, const std::vector<Ecriture>& ecritures, const std::function<void()>& ensuite) {
    struct Refusee {};  // leaves the block, which undoes what came before
    try {
        db.bloc([&] {
            for (const auto& [fiche, colonnes] : ecritures)
                if (fiche->est_nouveau() ? !fiche->save() : !colonnes.empty() && !fiche->save_columns(colonnes)) throw Refusee();
            if (ensuite) ensuite();
        });
    } catch (const Refusee&) {
        return false;
    }
    return true;
}

bool enregistrer(DatabaseWorker& db, std::string_view ressource, const std::vector<Ecriture>& ecritures) {
    rbac().exiger(ressource, "UPDATE", tr("Vous n'avez pas le droit de modifier ces paramètres."));
    if (!ecrire(db, ecritures)) return false;
    langues_service::appliquer_impression(&db);
    action("Paramètres enregistrés (%s)", {ressource});
    return true;
}

}  // namespace reglages_service

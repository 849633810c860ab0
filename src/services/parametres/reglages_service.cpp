#include "services/parametres/reglages_service.h"

#include "services/documents/fin_document.h"
#include "services/droits/acte.h"
#include "services/parametres/langues_service.h"
#include "services/societe/fichiers_societe.h"
#include "services/societe/montants.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace reglages_service {

bool ecrire(DatabaseWorker& db, std::vector<Ecriture>& ecritures, const std::function<bool()>& accepter) {
    std::vector<BaseModel> ecrites;
    struct Refusee {};  // leaves the block, which undoes what came before
    try {
        db.bloc([&] {
            for (auto& [fiche, valeurs, erreurs] : ecritures) {
                BaseModel& copie = ecrites.emplace_back(*fiche).mettre(valeurs);
                std::vector<std::string> colonnes;
                for (const auto& [colonne, valeur] : valeurs) colonnes.push_back(colonne);
                if (copie.est_nouveau() ? copie.save() : colonnes.empty() || copie.save_columns(colonnes)) continue;
                erreurs = copie.errors();
                throw Refusee();
            }
            if (accepter && !accepter()) throw Refusee();
            // Coins that are no longer used leave no debt.
            if (std::ranges::any_of(ecritures, [](const Ecriture& e) { return e.valeurs.contient("nb_decimales_montant"); }))
                fin_document::rattraper(db);
        });
    } catch (const Refusee&) {
        return false;
    }
    for (const Ecriture& e : ecritures)
        if (e.valeurs.contient("logo_chemin"))
            sans_echec("services.parametres.reglages_service",
                       [&] { fichiers_societe::partager_logo(db, e.valeurs.texte("logo_chemin")); });
    for (std::size_t i = 0; i < ecrites.size(); ++i) *ecritures[i].fiche = std::move(ecrites[i]);
    return true;
}

bool enregistrer(DatabaseWorker& db, Ressource ressource, std::vector<Ecriture>& ecritures) {
    const Acte acte(ressource, "UPDATE", tr("Vous n'avez pas le droit de modifier ces paramètres."));
    if (!ecrire(db, ecritures)) return false;
    langues_service::appliquer_impression(&db);
    Montants::appliquer(db);
    action("Paramètres enregistrés (%s)", {ressource.nom()});
    return true;
}

}  // namespace reglages_service

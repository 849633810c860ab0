#pragma once
// What the entry window of documents offers in its header, and shows beside it. The document itself is a `DocumentEnCours`.

#include "modules/documents_model.h"
#include "modules/modeles.h"
#include "services/documents/prix_document.h"

namespace document_saisie_service {

struct Tiers {
    std::int64_t id = 0;
    std::string code, nom, mode_paiement_code;
    bool exonere = false;       // a client who bears no tax
    double remise_globale = 0;  // what he was promised on everything
};
struct Choix {
    std::string statut_defaut = "SAISI";
    std::vector<modeles::Choix> statuts = {};  // that one chooses; a document is validated and cancelled otherwise
    bool accepte_reglement = false;
    std::vector<modeles::Choix> modes_paiement = {}, conditions_reglement = {}, categories_comptables = {};
    std::string mode_paiement_defaut = {};
    std::vector<modeles::Choix> depots = {}, depots_de_vente = {};  // all, and those where the user may sell
    std::string depot_defaut = {};                                  // the user's own, else that of the company
    std::vector<modeles::Choix> commerciaux = {};                   // on a sale, after nobody
    std::string commercial_defaut = {};                             // the user himself, where he is one
    std::vector<modeles::Choix> conditionnements = {};
};
/// Never fails: a list that can't be read stays empty, and the log says why.
Choix charger_choix(DatabaseWorker& db, std::string_view type_document, Sens sens);
/// With whom a new document begins.
std::optional<Tiers> tiers_habituel(DatabaseWorker& db, Sens sens);
/// The clients or the suppliers in use, by name; there may be many.
std::vector<Tiers> lister_tiers(DatabaseWorker& db, Sens sens);
/// The party of a stored document, in use or not.
Tiers lire_tiers(DatabaseWorker& db, Sens sens, std::int64_t id);

/// What the window asks about an article that is typed, until its line is written: for `DatabaseWorker::prevoir`.
std::vector<Question> questions(DatabaseWorker& db, const PrixDocument& prix, std::string_view article,
                                std::string_view depot_code);
/// What may still be sold of an article, in a depot or in all.
double stock_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code = {});

}  // namespace document_saisie_service

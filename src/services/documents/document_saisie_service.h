#pragma once
// What the entry window of documents asks while somebody types: the choices of its header, whether the stock covers a line,
// and the writing of each line as soon as it is confirmed. Prices, taxes and discounts are those of a PrixDocument.
//
// A line may become several: one a lot, or a composed article followed by its components. What writes gives the lines as
// they now stand; when it throws, neither the base nor the lines in memory have changed.

#include "services/documents/ecriture_documents.h"
#include "services/documents/prix_document.h"
#include "services/stock/reprises.h"

namespace document_saisie_service {

// The header ---------------------------------------------------------------------------------------------------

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

inline constexpr int LONGUEUR_DESIGNATION = 255;

// A line before it is written ----------------------------------------------------------------------------------

/// To be called first on every line that was typed, for what the entry band does not know: the unit of its article, unless it
/// names a packaging, its share of the footer discount and its taxes. From the line it replaces it takes the place and the
/// depot, and for the same article the packaging and the lot.
void preparer(PrixDocument& prix, LigneDocument& ligne, const LigneDocument& ancienne = {});

/// What may still be sold of an article, in a depot or in all.
double stock_disponible(DatabaseWorker& db, std::string_view article_code, std::string_view depot_code = {});

struct ManqueStock {
    double autres = 0;      // on the other lines of the document
    double disponible = 0;  // in the depot of the line, without what this document has taken out
    double apres = 0;
    bool refuse = false;  // the article may not go below zero; else the user may insist
    std::string etat;     // "est nul" …, ready to show
};
/// For a document that takes goods out; nothing when the stock covers the line, or has nothing to do with it. `lignes` are those
/// of the document; `ligne` may replace one of them.
std::optional<ManqueStock> controler_stock_saisie(DatabaseWorker& db, const LigneDocument& ligne,
                                                  const std::vector<LigneDocument>& lignes);

/// The lines of the components of a composed article, none when it has no composition.
std::vector<LigneDocument> composants(DatabaseWorker& db, const LigneDocument& compose);
struct ControleComposants {
    std::string refus, alerte;  // ready to show; empty when the stock covers them
};
/// `anciens` are those that they replace.
ControleComposants controler_composants(DatabaseWorker& db, const std::vector<LigneDocument>& composants,
                                        const std::vector<LigneDocument>& anciens = {});

/// The line over the lots that serve it, one line a lot; the first keeps its place.
std::vector<LigneDocument> lignes_sur_lots(PrixDocument& prix, const LigneDocument& ligne,
                                           const std::vector<lots_service::PartDeLot>& lots);

// Writing ------------------------------------------------------------------------------------------------------

/// Adds a line at the end, or puts it in the place of the one that has its id. Refuses a quantity that is not above zero, and
/// what another station has sold since the stock was asked. A window keeps the `vacantes` of its document: what is deleted and
/// typed again was counted once.
std::vector<LigneDocument> enregistrer_ligne(DatabaseWorker& db, const std::string& numero, std::vector<LigneDocument> lignes,
                                             const ecriture_documents::LigneComplete& nouvelle,
                                             reprises::Places* vacantes = nullptr);
/// Takes a line away, with its components.
std::vector<LigneDocument> supprimer_ligne(DatabaseWorker& db, const std::string& numero, std::vector<LigneDocument> lignes,
                                           std::int64_t id, reprises::Places* vacantes = nullptr);
/// After a change of client, of footer discount or of taxes: writes the amounts of all lines and nothing that moves stock.
void enregistrer_montants(DatabaseWorker& db, const std::string& numero, const std::vector<LigneDocument>& lignes,
                          std::optional<double> pied = {});

}  // namespace document_saisie_service

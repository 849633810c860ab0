#pragma once
// A document that is being written: its head, its lines, who it is for and what that makes of its prices. Whoever writes one
// writes it here: the desk line by line, a phone all at once, copies, transformations, subscriptions and the till as part of
// something larger.
//
//     DocumentEnCours facture(db, "FACTURE_VENTE");
//     facture.mettre({{"tiers_id", 12}, {"depot_code", "BOUTIQUE"}});
//     facture.poser(facture.ligne("RIZ", 3));  // at the price of this client on this day
//     facture.changer_pied(5);
//     facture.enregistrer();
//
//     DocumentEnCours piece(db, regles_documents::lire_piece(db, numero));  // one that is stored
//     piece.retirer(piece.lignes().front().id);
//     piece.valider();
//
// What changes stands in memory until it is saved: in one block, or not at all. Refused, the document is again as it was stored,
// so that who asks his user and hears "Non" has nothing to undo. Lots, components and depots that a line doesn't name are found
// when it is written.
//
// Within a larger block, the number is taken before it:
//
//     facture.reserver();
//     db.bloc([&] { …; facture.enregistrer(); …; });

#include "services/documents/ecriture_documents.h"
#include "services/documents/prix_document.h"
#include "services/stock/reprises.h"

/// What becomes of a price or a discount that goes further than the user may grant.
enum class Remises {
    RAMENEES,   // brought back to what he may, and said in `avertissements`
    REFUSEES,   // the client was promised it: nothing is written
    CONVENUES,  // settled elsewhere: a contract, a document that is copied, what was sold already
};

class DocumentEnCours {
public:
    /// A new one; it has no number before it is saved.
    DocumentEnCours(DatabaseWorker& db, const std::string& type_document);
    /// A stored one, by its row of `entetes_documents`.
    DocumentEnCours(DatabaseWorker& db, const Row& entete);
    DocumentEnCours(const DocumentEnCours&) = delete;
    DocumentEnCours& operator=(const DocumentEnCours&) = delete;

    // As it stands, saved or not ---------------------------------------------------------------------------------

    const std::string& numero() const;
    bool est_nouveau() const;
    /// Columns of `entetes_documents`.
    const Row& entete() const;
    const std::vector<LigneDocument>& lignes() const;
    TotauxDocument totaux() const;
    /// What articles cost here: tariff, promotion, taxes, and how far the user may go below.
    PrixDocument& prix();
    /// What was not done quite as asked, ready to show; told once.
    std::vector<std::string> avertissements();

    // Its head ---------------------------------------------------------------------------------------------------

    /// Columns of `entetes_documents`. Another party changes taxes and discounts of the lines, and another day what new ones cost.
    void mettre(const Row& colonnes);
    /// The footer discount, in the place of those of the lines.
    void changer_pied(double taux);
    /// Taxes every line again, as the settings now say.
    void recalculer_taxes();

    // Its lines --------------------------------------------------------------------------------------------------

    /// A line of this article as the catalogue gives it, to be changed and put.
    LigneDocument ligne(const std::string& article_code, double quantite = 1);
    /// Adds a line at the end, or puts it in the place of the one that has its id. `lots`: those that the user chose.
    void poser(LigneDocument ligne, std::vector<lots_service::PartDeLot> lots = {});
    /// Takes a line away, with its components.
    void retirer(std::int64_t id);
    void remises(Remises remises);

    // Saving -----------------------------------------------------------------------------------------------------

    /// Takes the number of a new one, outside any block; `enregistrer` does it where it may.
    const std::string& reserver();
    /// Writes what changed. Throws a RefusDocument.
    void enregistrer();
    /// The same, and makes it final; what remains due is paid at once where the options ask for it, by this mode.
    void valider(const std::string& mode_paiement_code = {});
    /// Forgets what is not saved, and reads what others made of it.
    void relire();
};

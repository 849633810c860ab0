#pragma once
// One line of a document, from the moment it is typed or received until it is stored.

#include "services/documents/montants_ligne.h"
#include "utils/langues.h"

#include <map>
#include <optional>

struct LigneDocument : MontantsLigne {
    std::int64_t id = 0;  // of the stored line, 0 before
    std::string document_numero = {};
    int numero_ligne = 0;
    std::string type_ligne = "ARTICLE";
    int niveau_section = 0;         // 1 or 2: the title of a section or of a sub-section
    int fin_section = 0;            // 1 or 2: closes it
    std::string article_code = {};  // empty on a free text and on a title
    std::string reference = {};
    std::string designation = {};
    std::string depot_code = {};
    std::string lot_numero = {}, date_expiration = {};
    bool lot_choisi = false;           // by who has the goods in hand: no other lot serves in its place
    std::int64_t ligne_parent_id = 0;  // of a component: the line of its composed article
    std::int64_t origine_id = 0;       // the line that it comes from, `restes.h`
    std::string origine_numero = {};   // and its document
    /// What had been delivered of it when this was found: another station may deliver the rest meanwhile.
    std::optional<double> origine_livree = {};
    bool deja_livree = false;  // a note has delivered it: it is invoiced, and moves nothing
    /// Of a kit that comes back: what it had taken out of the stock, and brings there again.
    std::optional<std::vector<LigneDocument>> composants = {};

    std::string tarif_code = {}, promotion_code = {};  // what set the price
    bool cumulable = true;                             // the promotion leaves room for the client's discounts
    double coef_ttc = 1;                               // price with taxes over price without

    // A row of `conditionnements`, UNITE_DE_BASE, or null for the unit of the article's record. `coefficient_stock` says
    // what it holds, and is written as it stands.
    Value conditionnement_id = {};
    std::string conditionnement = a_traduire("Pièce");  // its label

    Row precisions = {};  // what else is stored with it, and goes with it into a copy

    bool est_titre() const { return niveau_section || fin_section; }
    bool est_composant() const { return ligne_parent_id != 0; }
    double pu_ttc() const;
    /// Gives the line the footer discount, if it takes it: it is computed anew.
    void poser_pied(double taux) {
        pied_pct = taux > 0 && prend_le_pied() ? taux : 0;
        ecart = 0;
    }
    bool prend_le_pied() const { return !est_titre() && cumulable; }
    /// So much of it, in base units: a part of a crate is counted in bottles.
    void reduire(double quantite_base);

    /// The columns of `lignes_documents`.
    Row vers_base() const;
};

/// Base units in one unit of a row of `lignes_documents`.
double coefficient_stocke(const Row& ligne);

/// What the lines of a document come to, typed or stored: nowhere else are they added up.
struct TotauxDocument {
    double total_ht = 0;  // before any discount
    double total_remise = 0;
    double total_net_ht = 0;
    double total_taxes = 0;
    double total_ttc = 0;
    double montant_remise_global = 0;                             // the footer's part of the discounts
    std::map<std::pair<std::string, double>, double> taxes = {};  // by code and rate
};
TotauxDocument totaux(const std::vector<LigneDocument>& lignes);
/// The same of stored lines, rows of `lignes_documents`; `taxes` stays empty.
TotauxDocument totaux_stockes(const std::vector<Row>& lignes);

/// What the user chooses between when a document has discounts on its lines and gets one in its footer.
struct ComparaisonRemises {
    int lignes = 0;  // that have a discount of their own and would lose it
    double remises_lignes = 0, remise_pied = 0;
};
ComparaisonRemises comparer_remises(const std::vector<LigneDocument>& lignes, double pied);

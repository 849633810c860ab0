/*
 * Holds the arithmetic of a document line and of its document: writes a line as a stored row, cuts
 * it down to a quantity in base units, and adds lines up. Typed lines and stored rows go through
 * the same `ajouter` and `arrondir`, so both kinds of totals follow one rounding rule.
 */
#include "services/documents/ligne_document.h"

#include "base/nombres.h"

#include <cmath>

namespace {

Value ou_null(const std::string& texte) {
    return texte.empty() ? Value() : Value(texte);
}

}  // namespace

double LigneDocument::pu_ttc() const {
    return arrondi(pu_ht * coef_ttc, 2);
}

void LigneDocument::reduire(double base) {
    if (std::abs(base - quantite_base()) < 1e-6) return;
    // The packaging stays if the quantity fits in thousandths of it. Of a crate of 12, 6 bottles
    // are 0.5 crate; 5 would be 0.41667, so the line turns into 5 single units.
    if (const double colis = base / coefficient_stock; std::abs(colis - arrondi(colis, 3)) < 1e-6) {
        quantite = arrondi(colis, 3);
    } else {
        // Divided before `coefficient_stock` is reset to 1: the other way round, each bottle would
        // cost a whole crate.
        pu_ht = arrondi(pu_ht / coefficient_stock, 6);
        quantite = arrondi(base, 4);
        coefficient_stock = 1;
        conditionnement_id = nullptr;
        conditionnement = LigneDocument().conditionnement;
    }
    ecart = 0;
    retaxer();
}

Row LigneDocument::vers_base() const {
    const double q = est_titre() ? 0 : quantite;
    Row ligne = {{"document_numero", document_numero},
                 {"numero_ligne", numero_ligne},
                 {"type_ligne", type_ligne},
                 {"niveau_section", niveau_section},
                 {"fin_section", fin_section},
                 {"article_code", ou_null(article_code)},
                 {"reference_article", reference},
                 {"designation", designation},
                 {"depot_code", ou_null(depot_code)},
                 {"quantite_commandee", q},
                 {"quantite_livree", deja_livree ? 0 : q},
                 {"quantite_facturee", q},
                 {"prix_unitaire_ht", pu_ht},
                 {"promotion_code", ou_null(promotion_code)},
                 {"tarif_code", ou_null(tarif_code)},
                 {"lot_numero", ou_null(lot_numero)},
                 {"date_expiration", ou_null(date_expiration)},
                 {"ligne_parent_id", ligne_parent_id ? Value(ligne_parent_id) : Value()},
                 {"ligne_origine_id", origine_id ? Value(origine_id) : Value()},
                 {"conditionnement_id", conditionnement_id.entier() ? conditionnement_id : Value()},
                 {"coefficient_stock", coefficient_stock}};
    // `precisions` goes in last, so its value stands where a column is named twice.
    return ligne.mettre(colonnes_montants()).mettre(precisions);
}

// Zero reads as 1, so the result can multiply or divide.
double coefficient_stocke(const Row& ligne) {
    const double coefficient = ligne.reel("coefficient_stock");
    return coefficient == 0 ? 1 : coefficient;
}

// With 100 gross, 90 after the line's own discount and 85.50 net, the footer's part grows by 4.50.
static void ajouter(TotauxDocument& t, double brut, double avant_pied, double net, double taxes) {
    t.total_ht += brut;
    t.total_net_ht += net;
    t.total_taxes += taxes;
    t.montant_remise_global += avant_pied - net;
}

// The discount and the total with taxes come from sums already rounded, so the figures shown
// agree: 85.50 + 17.10 = 102.60.
static TotauxDocument arrondir(TotauxDocument t) {
    for (double* total : {&t.total_ht, &t.total_net_ht, &t.total_taxes, &t.montant_remise_global}) *total = arrondi(*total, 2);
    for (auto& [taxe, montant] : t.taxes) montant = arrondi(montant, 2);
    t.total_remise = arrondi(t.total_ht - t.total_net_ht, 2);
    t.total_ttc = arrondi(t.total_net_ht + t.total_taxes, 2);
    return t;
}

TotauxDocument totaux(const std::vector<LigneDocument>& lignes) {
    TotauxDocument t;
    for (const LigneDocument& l : lignes) {
        ajouter(t, l.montant_brut_ht(), l.montant_avant_pied(), l.montant_ht(), l.montant_taxes());
        for (const auto& taxe : l.taxes) t.taxes[{taxe.taxe_code, taxe.taux_applique}] += taxe.montant_taxe;
    }
    return arrondir(std::move(t));
}

// Gross and pre-footer amounts are rebuilt from unit prices, rounded line by line; net and taxes
// are read as stored.
TotauxDocument totaux_stockes(const std::vector<Row>& lignes) {
    TotauxDocument t;
    for (const Row& l : lignes) {
        const double quantite = l.reel("quantite_commandee");
        ajouter(t, arrondi(l.reel("prix_unitaire_ht") * quantite, 2), arrondi(l.reel("prix_net_ht") * quantite, 2),
                l.reel("total_ligne_ht"), l.reel("total_taxes_ligne"));
    }
    return arrondir(std::move(t));
}

ComparaisonRemises comparer_remises(const std::vector<LigneDocument>& lignes, double pied) {
    ComparaisonRemises c;
    for (const LigneDocument& ligne : lignes) {
        if (!ligne.prend_le_pied()) continue;
        c.remise_pied += ligne.montant_brut_ht() * pied / 100;
        // Without a discount of its own, a line still counts in what the footer would give.
        if (ligne.remise_pct <= 0) continue;
        ++c.lignes;
        c.remises_lignes += ligne.montant_brut_ht() - ligne.montant_avant_pied();
    }
    return c;
}

/*
 * Derives every amount of a line from its price, quantity and discounts on demand, except the
 * taxes, which are stored and hold only what the last call of taxer computed.
 */
#include "services/documents/montants_ligne.h"

#include "base/nombres.h"

double MontantsLigne::quantite_base() const {
    return quantite * (coefficient_stock == 0 ? 1 : coefficient_stock);
}

double MontantsLigne::pu_net() const {
    return arrondi(pu_ht * (1 - remise_pct / 100), 4);
}

double MontantsLigne::montant_brut_ht() const {
    return arrondi(pu_ht * quantite, 2);
}

// A net price of 8.33333 for 3000 pieces gives 25000, but 24999.90 once rounded to 8.3333.
double MontantsLigne::exact() const {
    // Thousands of pieces would make francs of what the rounded net price lost on its way from one with taxes.
    return (prix_ttc ? pu_ht * (1 - remise_pct / 100) : pu_net()) * quantite;
}

double MontantsLigne::montant_avant_pied() const {
    return arrondi(arrondi(exact(), 2) + ecart, 2);
}

// The discount of the foot applies before rounding, and ecart is added whole afterwards. At 10 for
// 3 pieces, with 10 % on the line and 5 % at the foot: 30 gross, 27 before the foot, 25.65 here.
double MontantsLigne::montant_ht() const {
    return arrondi(arrondi(exact() * (1 - pied_pct / 100), 2) + ecart, 2);
}

double MontantsLigne::montant_remise() const {
    return arrondi(montant_brut_ht() - montant_ht(), 2);
}

double MontantsLigne::montant_remise_pied() const {
    return arrondi(montant_avant_pied() - montant_ht(), 2);
}

double MontantsLigne::montant_taxes() const {
    return taxes_service::total_taxes(taxes);
}

double MontantsLigne::montant_ttc() const {
    return arrondi(montant_ht() + montant_taxes(), 2);
}

void MontantsLigne::taxer(const std::vector<taxes_service::Taxe>& applicables) {
    taxes = taxes_service::calculer_taxes_ligne(montant_ht(), applicables);
    if (!prix_ttc || ecart != 0) return;
    const double pu_ttc = arrondi(pu_ht * taxes_service::coefficient_ttc(applicables), 4);  // as it was set
    // The target is rebuilt from the price with taxes, not from the rounded net amount.
    taxes_service::amener(taxes, montant_ht(), arrondi(pu_ttc * (1 - remise_pct / 100) * quantite * (1 - pied_pct / 100), 2));
}

void MontantsLigne::retaxer() {
    std::vector<taxes_service::Taxe> regles;
    // Copied first, because taxer overwrites the taxes that the rules come from.
    for (const auto& taxe : taxes) regles.push_back(taxe.regle());
    taxer(regles);
}

Row MontantsLigne::colonnes_montants() const {
    return {{"taux_remise", remise_pct},      {"montant_remise", montant_remise()},   {"prix_net_ht", pu_net()},
            {"total_ligne_ht", montant_ht()}, {"total_taxes_ligne", montant_taxes()}, {"total_ligne_ttc", montant_ttc()}};
}

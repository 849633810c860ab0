#pragma once
// What a line of a document comes to. Amounts have 2 decimals and net unit prices 4; nowhere else is a line computed.

#include "services/tarification/taxes_service.h"

struct MontantsLigne {
    double quantite = 1;           // in the line's unit
    double coefficient_stock = 1;  // base units of stock in one unit of the line
    double pu_ht = 0;              // of one unit of the line, before any discount
    bool prix_ttc = false;         // it was set with taxes, and the line comes to that price again
    double remise_pct = 0;         // the line's own discount
    double pied_pct = 0;           // the document's discount, where the line takes it
    double ecart = 0;              // cents of a stored amount that its price does not explain: lots shared the line to the cent
    std::vector<taxes_service::TaxeCalculee> taxes = {};

    double quantite_base() const;
    double pu_net() const;              // after the line's own discount
    double montant_brut_ht() const;     // before any discount
    double montant_avant_pied() const;  // after the line's own discount
    double montant_ht() const;          // after both: what is taxed, and what adds up to the document's net
    double montant_remise() const;      // both discounts
    double montant_remise_pied() const;
    double montant_taxes() const;
    double montant_ttc() const;

    /// Computes `taxes` again. To be called after any change above.
    void taxer(const std::vector<taxes_service::Taxe>& applicables);
    /// The same with those that it has.
    void retaxer();

    /// The columns of a stored line that depend on prices and discounts, never on stock.
    Row colonnes_montants() const;

private:
    double exact() const;  // after the line's own discount, before any rounding
};

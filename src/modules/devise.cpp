#include "modules/devise.h"

#include "base/nombres.h"
#include "modules/societe_model.h"

#include <cmath>

Devise::Devise(DatabaseWorker& db) : Devise(societe_model::decimales_montant(db)) {}

double Devise::arrondir(double montant) const {
    return arrondi(arrondi(montant, 2), decimales_);  // an amount has centimes first: a product misses a half by a hair
}

std::string Devise::arrondir_sql(std::string_view montant) const {
    const std::string m(montant);
    if (decimales_ > 0) return "ROUND(" + m + ", " + std::to_string(decimales_) + ")";
    // Halves go to the even coin, as `arrondi` has them; engines take them up.
    const std::string pair = "2 * ROUND(" + m + " / 2, 0)";
    return "(CASE WHEN " + m + " = ROUND(" + m + ", 0) THEN " + m + " WHEN ABS(" + m + " - " + pair + ") = 0.5 THEN " + pair +
           " ELSE ROUND(" + m + ", 0) END)";
}

bool Devise::rien(double montant) const {
    // Half a coin is nothing: 952.5 is paid with 952. Sums of binary fractions miss it by a hair.
    return std::abs(montant) <= 0.5 * std::pow(10, -decimales_) + 1e-6;
}

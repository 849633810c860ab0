#pragma once
// Numbers as printed documents write them, whatever the decimals of the company's screens.

#include "base/nombres.h"
#include "base/textes.h"

#include <cmath>

namespace nombres_imprimes {

/// An amount in whole units: "1 250 000". Its thousands stay on one line.
inline std::string montant(double x) {
    return milliers(nombre_en_texte(x, 0), "\u00A0");
}
/// A quantity or a rate, with six digits at most unless it is larger: "2.5", "0.333333", "1234567".
inline std::string quantite(double x) {
    const int entiers = std::abs(x) < 1 ? 0 : static_cast<int>(std::log10(std::abs(x))) + 1;
    return nombre_en_texte(arrondi(x, std::max(0, 6 - entiers)));
}
/// The same as the till writes it: "2,5".
inline std::string quantite_caisse(double x) {
    return remplacer(quantite(x), ".", ",");
}

}  // namespace nombres_imprimes

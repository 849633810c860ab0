#pragma once
// Quantities and rates on printed documents: with six digits at most unless they are larger, "2,5", "0,333333", "1 234 567".

#include "utils/affichage.h"

#include <cmath>

namespace nombres_imprimes {

inline std::string quantite(double x) {
    const int entiers = std::abs(x) < 1 ? 0 : static_cast<int>(std::log10(std::abs(x))) + 1;
    return affichage::quantite(x, std::max(0, 6 - entiers));
}

}  // namespace nombres_imprimes

#pragma once
// A roll as a thermal ticket printer reads it: ESC/POS commands and fixed-width characters in a code page of its own.

#include "impression/rouleau.h"

namespace escpos {

struct PageCodes {
    std::string_view nom;
    char numero;                // by which the printer knows it
    std::u32string_view hauts;  // its characters 128 to 255; 0 where it has none
};
extern const std::vector<PageCodes> PAGES_CODES;

struct Papier {
    int colonnes = 48;  // characters in a line
    std::string page_codes = "CP850";
    bool couper = true;  // at the end
};

/// What the page lacks loses its accents, else becomes "?". Never fails.
std::string encoder(std::string_view texte, std::string_view page_codes);
/// The bytes that print a roll.
std::string rendre(const Rouleau& rouleau, const Papier& papier);
/// The bytes that open the cash drawer wired to the printer.
std::string impulsion_tiroir();

}  // namespace escpos

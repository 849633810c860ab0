#pragma once
// A roll as a thermal ticket printer reads it: ESC/POS commands and fixed-width characters in a code page of its own.

#include "impression/rouleau.h"

#include <functional>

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

/// A line with letters that the printer lacks: what stands at its left or in its middle, and what ends at its right. In dots.
struct Dessin {
    std::string gauche, droite;
    std::size_t retrait, largeur, hauteur;
    std::size_t octets;  // in a row, a bit a dot
    bool centre, gras;
};
/// Gives the rows of the picture, from the top.
using Dessinateur = std::function<std::string(const Dessin&)>;

/// What the page lacks loses its accents, else becomes "?". Never fails.
std::string encoder(std::string_view texte, std::string_view page_codes);
/// The bytes that print a roll. Without somebody to draw them, letters that the printer lacks become "?".
std::string rendre(const Rouleau& rouleau, const Papier& papier, const Dessinateur& dessiner = {});
/// The bytes that open the cash drawer wired to the printer.
std::string impulsion_tiroir();

}  // namespace escpos

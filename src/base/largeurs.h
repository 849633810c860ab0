#pragma once
// What width does each column of a table get? One answer for lists on screen and for printed reports: they measure what their
// columns need, in pixels or in points, and apply what comes back.
//
//     const std::vector<largeurs::Colonne> colonnes = {{.titre = 40, .valeur = 70}, {.titre = 70, .texte = 310, .nom = true}};
//     largeurs::partager(colonnes, 360, 7);  // {70, 290}
//
// Wishes are met one after the other, each for all columns: first what they can't do without, last the room that nobody needs.
// `largeurs.cpp` lists them.

#include "base/tableau.h"

#include <string_view>
#include <vector>

namespace largeurs {

struct Colonne {
    double titre = 0;         // of its heading
    double titre_reduit = 0;  // of the same, cut or written smaller, where it may be
    double valeur = 0;        // of the widest number, date or code: never cut, since a part of it is another one
    double texte = 0;         // of the widest of its other cells
    double courant = 0;       // of nine texts of ten, where that is known: a rare long one leaves the others their room
    double code = 0;          // of the code that its texts begin with: what they say comes after it
    double voulue = 0;        // what its screen would give it
    double fixe = 0;          // what its user gave it: it neither gives nor takes
    bool nom = false;         // tells what the row is about: the last to be cut, the first to grow
};

/// Widths that fill `place`; more than that only where what no column can do without is more. `lettre` is the width of a letter.
std::vector<double> partager(const std::vector<Colonne>& colonnes, double place, double lettre);

/// The same for a table that scrolls sideways where its place is too small: it is then cut into screens, each as wide as `place`,
/// where a column stands whole or not at all. `pas` is the step by which it scrolls.
std::vector<double> par_ecrans(const std::vector<Colonne>& colonnes, double place, double lettre, double pas = 1);
/// Whether it does not have to scroll.
bool tient(const std::vector<Colonne>& colonnes, double place, double lettre);

/// What the columns can't do without, and what cuts no text of a usual length.
double au_moins(const std::vector<Colonne>& colonnes, double lettre);
double a_l_aise(const std::vector<Colonne>& colonnes, double lettre);

enum class Cellule { VIDE, VALEUR, TEXTE };
/// What a cell holds, as people read it.
Cellule nature(std::string_view cellule, Alignement alignement);
/// The code that a text begins with, with its dash: "ARTX-002706 — Savon 400 g".
std::string_view code_en_tete(std::string_view cellule);

}  // namespace largeurs

#pragma once
// How the lists of records write a value. The same text stands on screen and on paper.

#include "base/row.h"
#include "ui/outils/liste_colonnes.h"

/// The text of a cell, from the whole row: a screen makes its own for cells that mix columns.
struct Cellule {
    std::string (*texte)(const Row& ligne, std::string_view colonne);
    Alignement alignement = Alignement::GAUCHE;
    bool entiere = false;           // never cut, however long: a period
    Donnee donnee = Donnee::TEXTE;  // of the stored value, when the text only writes it: spreadsheets get the value
};

namespace cellule {

/// Stands for an empty value, and for 0.
inline constexpr const char* VIDE = "—";

extern const Cellule texte;    // as stored; the name of a record of another table, not its code
extern const Cellule code;     // as stored
extern const Cellule nombre;   // 18,5, on the right
extern const Cellule entier;   // 1 234 568
extern const Cellule montant;  // with the decimals of the company
extern const Cellule date;     // 05/03/2024
extern const Cellule instant;  // 05/03/2024 14:07
extern const Cellule oui_non;

}  // namespace cellule

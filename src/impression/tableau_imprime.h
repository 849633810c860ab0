#pragma once
// A table on paper: what every list and report hands over to have it laid out as a PDF.

#include "impression/alignement.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

/// A column, on screen and on paper.
struct ColonneTableau {
    std::string titre;  // the French text: it also names the column in the user's choice
    int largeur = 140;  // on paper, its share of the page
    Alignement alignement = Alignement::GAUCHE;
};

struct TableauImprime {
    std::string titre;
    std::string sous_titre = {};
    std::string filtres = {};  // the criteria in force
    std::vector<ColonneTableau> colonnes;
    std::vector<std::vector<std::string>> lignes;
    std::vector<std::string> totaux = {};                           // one cell a column, or none
    std::vector<std::pair<std::string, std::string>> figures = {};  // label and value, above the table
    std::string remarque = {};  // under the table: what it does not hold
    std::int64_t total = 0;  // rows of the whole list, where these are the first of them only
};

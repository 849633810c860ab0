#pragma once
// What a ticket says, line by line, whatever prints it: a thermal printer, a roll as PDF, or a template of the station.

#include "impression/charte_impression.h"

#include <string>
#include <vector>

struct LigneRouleau {
    enum Genre {
        CENTRE,
        GAUCHE,
        PAIRE,   // a label, and a value that ends at the right
        TRAIT,   // a rule
        ESPACE,  // as high as `corps`
    };
    Genre genre;
    std::string texte = {}, droite = {};
    std::string_view police = charte_impression::F;
    double corps = 8;  // in points
};
using Rouleau = std::vector<LigneRouleau>;

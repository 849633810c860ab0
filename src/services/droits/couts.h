#pragma once
// What goods cost, and what is earned on them: purchase prices, costs, values of stock and margins.

#include "base/tableau.h"

/// Whoever keeps the articles, or was given the financial reports or the margins of projects.
bool peut_voir_couts();
/// Whether a column is to be left out for the user at work. It has the same name in tables, lists, reports and copies; whatever
/// shows or exports columns asks here.
bool est_cout_cache(std::string_view colonne);
/// A table without these columns, and such a figure.
Tableau sans_couts(Tableau tableau);
Value cout_lisible(Value valeur);

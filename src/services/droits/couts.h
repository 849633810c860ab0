#pragma once
// What goods cost, and what is earned on them: purchase prices, costs, values of stock and margins. Columns say it themselves
// (`base/reserve.h`); whatever shows, sums or exports them asks here, and leaves out what the user at work may not know.

#include "base/tableau.h"
#include "db/model_def.h"

/// Whoever keeps the articles, or was given the financial reports or the margins of projects.
bool peut_voir_couts();
/// Whether a column is left out for him: of a table, or of what lists and reports compute.
bool est_cachee(const ModelDef& table, std::string_view colonne);
bool est_cachee(const ColonneTableau& colonne);
/// The same for a table that the base names, and all of its columns that are left out.
bool est_cachee(std::string_view table, std::string_view colonne);
std::vector<std::string_view> colonnes_cachees(std::string_view table);
/// What he may read of a table: neither its costs, nor their sums.
Tableau lisible(Tableau tableau);
/// A figure of costs, or "—".
Value cout_lisible(Value valeur);

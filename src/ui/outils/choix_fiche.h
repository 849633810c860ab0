#pragma once
// A window in which one picks a record of a table, whatever their number:
//
//     if (const auto article = choisir_fiche(this, db, ARTICLES, "Sélectionner un article", "est_actif = 1"))
//         affecter(article->texte("code"));

#include "base/row.h"

#include <optional>
#include <string>
#include <string_view>

class DatabaseWorker;
struct ModelDef;
class wxWindow;

/// The row that was picked, among those that fulfil an SQL condition; nothing when the user gives up.
std::optional<Row> choisir_fiche(wxWindow* parent, DatabaseWorker& db, const ModelDef& modele, std::string_view titre,
                                 const std::string& condition = {});

#pragma once
// What the lists of articles write of a row of `view_stock_articles`.

#include "ui/outils/cellules.h"

namespace cellules_articles {

/// Its name, or its code while it has none.
inline constexpr Cellule FAMILLE = {[](const Row& article, std::string_view) -> std::string {
    return article.texte("famille_libelle", article.texte("famille_code", cellule::VIDE));
}};
/// Only of an article whose stock is followed.
inline constexpr Cellule QUANTITE = {[](const Row& article, std::string_view colonne) -> std::string {
                                         return article.vrai("suivi_stock") ? cellule::nombre.texte(article, colonne) : "N/A";
                                     },
                                     Alignement::DROITE};

}  // namespace cellules_articles

#pragma once
// What the lists of articles write of a row of `view_stock_articles`.

#include "ui/outils/cellules.h"

namespace cellules_articles {

/// Its code and its name, or the one that is known.
inline constexpr Cellule FAMILLE = {[](const Row& article, std::string_view) -> std::string {
    const std::string code = article.texte("famille_code"), libelle = article.texte("famille_libelle");
    if (code.empty() && libelle.empty()) return cellule::VIDE;
    return code + (code.empty() || libelle.empty() ? "" : " — ") + libelle;
}};
/// Only of an article whose stock is followed.
inline constexpr Cellule QUANTITE = {[](const Row& article, std::string_view colonne) -> std::string {
                                         return article.vrai("suivi_stock") ? cellule::entier.texte(article, colonne) : "N/A";
                                     },
                                     Alignement::DROITE};

}  // namespace cellules_articles

#pragma once
// The list of stock movements among millions of them: which rows a page reads, and the totals of the whole selection.
//
//     const auto recherche = liste_mouvements::recherche(db, filtre);
//     modeles::search(db, MOUVEMENTS_STOCK, recherche, {50, page * 50});
//     const auto totaux = liste_mouvements::totaux(db, filtre);          // `totaux.nombre` makes the pages
//
// Past days are added up once, in `cumuls_mouvements`; triggers take away the days that change. The first call on an old base
// reads every movement, a month at a time: seconds for millions. `preparer` does it beforehand, on any thread and connection.

#include "modules/stock_model.h"

namespace liste_mouvements {

/// What `modeles::search`, `parcourir` and exports take.
modeles::Recherche recherche(DatabaseWorker& db, const stock_model::FiltreMouvements& filtre);

/// Of all pages. At once for any depot, type, direction and dates; an article, a project or a text reads its own movements.
stock_model::TotauxMouvements totaux(DatabaseWorker& db, const stock_model::FiltreMouvements& filtre);

/// The stock before and after each of these movements, in their depot, in the order of the list: by day, whenever they were
/// typed. The table keeps what each one found when it was typed.
void suivre_les_dates(DatabaseWorker& db, std::vector<Row>& lignes);

/// Adds up the past days that are not yet. `continuer` is asked after each month.
void preparer(DatabaseWorker& db, const std::function<bool()>& continuer = [] { return true; });

}  // namespace liste_mouvements

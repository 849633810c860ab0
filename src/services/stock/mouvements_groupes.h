#pragma once
// Several articles that come in or go out by hand together: all of them, or none.

#include "services/stock/mouvements_service.h"

namespace mouvements_service {

/// `prix_des_fiches`: the price that is given becomes the purchase price of the article's record.
std::vector<std::string> creer_entrees(DatabaseWorker& db, const std::vector<Entree>& entrees, const Precisions& precisions = {},
                                       bool prix_des_fiches = false);
std::vector<std::string> creer_sorties(DatabaseWorker& db, const std::vector<Sortie>& sorties, const Precisions& precisions = {});

}  // namespace mouvements_service

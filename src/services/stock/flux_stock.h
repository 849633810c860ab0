#pragma once
// The stock journal as a list: what came in and what went out, without transfers, read and summed up by the database however
// long it is. What a row says is told by `mouvements_service`.

#include "modules/stock_model.h"
#include "services/stock/grand_livre_stock.h"

namespace flux_stock {

/// The movements that the journal shows: entries and exits that changed a quantity.
modeles::Recherche journal();
/// Those whose movements the user sees; nothing when he sees all. For `stock_model::FiltreMouvements`.
std::optional<std::vector<std::string>> depots_permis(DatabaseWorker& db);

struct Mois {
    std::string mois;  // YYYY-MM
    grand_livre_stock::Flux flux;
};
/// Of a selection within the journal, the oldest first; months without a movement are left out.
std::vector<Mois> par_mois(DatabaseWorker& db, const modeles::Recherche& mouvements);

}  // namespace flux_stock

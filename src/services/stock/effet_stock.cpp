/*
 * Reads from the database whether a document moves stock, and in which direction. For an existing
 * document, the answer of `piece_suit_le_stock` is meant to be passed to `du_type` as `suivi`,
 * where it replaces the present state of the module.
 */
#include "services/stock/effet_stock.h"

#include "services/societe/modules_optionnels.h"

namespace effet_stock {

EffetStock du_type(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi) {
    // A given `suivi` wins even when it is false; the module is asked only when there is none.
    // Without a type or without following, all flags stay false and the direction 0.
    if (type_document.empty() || !(suivi ? *suivi : modules_optionnels::stock_ouvert(db))) return {};
    const auto type = db.fetch_one(
        "SELECT impact_stock, impact_stock_reserve_ou_commande, sens_impact_stock FROM types_documents WHERE code = ?",
        {type_document});
    if (!type) return {};
    return {type->vrai("impact_stock"), type->vrai("impact_stock_reserve_ou_commande"),
            static_cast<int>(type->entier("sens_impact_stock"))};
}

std::optional<bool> piece_suit_le_stock(DatabaseWorker& db, std::string_view numero) {
    const auto piece = db.fetch_one(
        "SELECT e.impact_stock, e.impact_stock_reserve_ou_commande AS reserve, t.impact_stock AS type_impact,"
        " t.impact_stock_reserve_ou_commande AS type_reserve FROM entetes_documents e LEFT JOIN types_documents t"
        " ON t.code = e.type_document WHERE e.numero = ?",
        {numero});
    // An unknown document gives no value, which differs from false: passed on to `du_type`, it
    // lets the module decide.
    if (!piece) return {};
    if (piece->vrai("impact_stock") || piece->vrai("reserve")) return true;
    // Without a flag of its own, either nothing was withheld from it, or it was made while stock was not followed.
    return !piece->vrai("type_impact") && !piece->vrai("type_reserve");
}

}  // namespace effet_stock

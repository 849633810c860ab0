#pragma once
// Whether a document moves stock. Everything that depends on it (flags of a new document, components of a kit, lots,
// the check of negative stock) asks here; no other code reads these columns of `types_documents`.

#include "db/database_worker.h"

struct EffetStock {
    bool impact_stock = false;
    bool impact_stock_reserve_ou_commande = false;  // only reserves, or is on order
    int sens_impact_stock = 0;                      // -1 out, 1 in, 0 both or none

    /// Its lines bring goods in.
    bool entre() const { return impact_stock && !impact_stock_reserve_ou_commande && sens_impact_stock > 0; }
    friend bool operator==(const EffetStock&, const EffetStock&) = default;
};

namespace effet_stock {

/// Of a new document of this type; none while the company does not follow its stock. For a document that exists,
/// `suivi` is what `piece_suit_le_stock` says of it.
EffetStock du_type(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi = {});

/// Settled when the document is created, whatever happens to the module later: its lines have, or have not, taken the
/// goods out. Nothing when there is no such document yet.
std::optional<bool> piece_suit_le_stock(DatabaseWorker& db, std::string_view numero);

}  // namespace effet_stock

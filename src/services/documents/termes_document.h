#pragma once
// What a document takes from the record of its party: where he lives, and when he pays. `ecriture_documents::creer_entete` fills
// them into every new header; a window asks for them sooner, to show them.

#include "db/database_worker.h"

namespace termes_document {

inline constexpr int JOURS_DE_VALIDITE = 30;  // of a quote

/// `tiers_adresse` and `tiers_nif`.
Row coordonnees(DatabaseWorker& db, std::string_view type_document, const Value& tiers_id);

/// `date_echeance` and `condition_reglement_code` of a document made on that day: by the delay that the party was granted. A
/// quote is due on the day until which it holds; what nobody pays has neither.
Row termes(DatabaseWorker& db, std::string_view type_document, const Value& tiers_id, std::string_view jour);

}  // namespace termes_document

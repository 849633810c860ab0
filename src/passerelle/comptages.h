#pragma once
// Counts of the stock that phones send. They are kept as they come, and touch no stock: somebody at the desk validates them with
// `services/stock/comptages_service.h`, or rejects them here.

#include "passerelle/sessions.h"

namespace comptages {

Json recevoir(DatabaseWorker& db, const Contexte& contexte, const Json& corps);

/// Those that wait, the latest first, with `login`, `appareil` and `nb_lignes`.
std::vector<Row> en_attente(DatabaseWorker& db);
/// Leaves alone what was validated meanwhile.
void rejeter(DatabaseWorker& db, std::int64_t id, std::string_view motif);

}  // namespace comptages

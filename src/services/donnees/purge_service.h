#pragma once
// Clearing what has grown wrong or old, for good: stocks and orders, invoices too, and the trail of changes. Who calls it has
// seen to a backup. Refused to who may not purge, and written whole or not at all.

#include "db/database_worker.h"

namespace purge_service {

struct Comptes {
    std::int64_t mouvements = 0, commandes_cli = 0, commandes_fou = 0, factures_vente = 0, factures_achat = 0;
};
Comptes compter(DatabaseWorker& db);

struct Bilan {
    std::int64_t mouvements = 0, commandes = 0, factures = 0, affectations = 0;
};
/// All stocks at zero, without movements nor orders, and without invoices when asked: what clients had paid on them is theirs
/// again, and what was paid at the till stays with its tickets. Accounting entries stay.
Bilan purger(DatabaseWorker& db, bool factures);

struct Journal {
    std::int64_t lignes = 0;
    std::string plus_ancienne = {};  // the day; empty without any
};
Journal journal(DatabaseWorker& db);
/// How many rows of the trail are older than a day, all when it is empty; and their removal.
std::int64_t compter_journal(DatabaseWorker& db, const std::string& avant);
std::int64_t purger_journal(DatabaseWorker& db, const std::string& avant);

}  // namespace purge_service

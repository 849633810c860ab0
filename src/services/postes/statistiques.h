#pragma once
// What Firebird knows of its own tables, from which it chooses the index of each query. It never learns by itself that a base has
// grown: it would read a million invoices to find those of one client. MySQL follows its tables, and SQLite is told what to
// believe
// (`migrations/statistiques_sqlite.h`).

#include "db/database_worker.h"

namespace statistiques {

/// Looks again at the tables that have doubled since it last did, one index at a time: others write in between. `continuer` is
/// asked before each. Seconds for millions of rows, nothing when no table has doubled.
void tenir(DatabaseWorker& db, const std::function<bool()>& continuer = [] { return true; });

}  // namespace statistiques

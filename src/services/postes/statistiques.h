#pragma once
// What the engine knows of its own tables, from which it chooses the index of each query. SQLite and Firebird never learn by
// themselves that a base has grown: they would read a million invoices to find those of one client.

#include "db/database_worker.h"

namespace statistiques {

/// Looks again at the tables that have doubled since it last did, one index at a time: others write in between. `continuer` is
/// asked before each. Seconds for millions of rows, nothing when no table has doubled.
void tenir(
    DatabaseWorker& db, const std::function<bool()>& continuer = [] { return true; });

}  // namespace statistiques

#pragma once
// What SQLite believes of the tables of a company, from which it chooses the index of each query. The program tells it, always
// the same: how large the tables of a large company are, and how many rows share a value of a column. So a query is as quick on a
// base that was never counted, or was when it was small, and goes the same way at every customer's. `ANALYZE` would count what is
// there.

#include "db/database_worker.h"

/// Writes it for all stations, where it is missing or other.
void poser_statistiques(DatabaseWorker& db);

#pragma once
// The stock of a base whose triggers were missing for a while: documents were written, and nothing moved.

#include "db/database_worker.h"

/// Writes the movements that the lines of documents lack, takes away those whose line is gone, and counts again what orders
/// reserve. `depuis` is the moment until which the triggers were there. Needs all of them back.
void rattraper_stock(DatabaseWorker& db, const std::string& depuis);

/// Counts what each depot has left of each lot, for a base whose triggers did not keep it.
void compter_lots(DatabaseWorker& db);

#pragma once
// The way back from a version that one can't work with: the programs of before, and with them the open base, whose data stay.

#include "db/database_worker.h"

namespace retour {

/// What one would go back to, as "1.0.0"; empty when there is no way back.
std::string version();
/// From the next start the former version runs, and this one is offered no more by itself. `db` may be null. Throws an
/// ErreurMetier with all as it was.
void revenir(DatabaseWorker* db);
/// What the former version tells its user, once; empty for nothing.
std::string nouvelle();

}  // namespace retour

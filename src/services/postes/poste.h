#pragma once
// This program among the others of a base: what it does when it opens one, and before it leaves it.

#include "db/database_worker.h"

namespace poste {

/// Registers the user at work, and clears away what dead programs left. Never fails: a base that refuses this still opens.
void rejoindre(DatabaseWorker& db);
/// Gives back the locks, forgets the orders, and takes the presence away. Never fails.
void quitter(DatabaseWorker& db);

}  // namespace poste

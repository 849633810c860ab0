#pragma once
// Readings that nobody waits for: a few threads, each with a connection of its own to the base that it is asked about. Windows
// use them through `ui/outils/lecture.h`. A connection that serves nobody closes after a minute,
// one to a file after some seconds.

#include "db/database_worker.h"

#include <exception>
#include <stop_token>

namespace lecteurs {

/// `lire` runs on one of them as soon as one is free, and `finir` after it, with what went wrong if anything did: the base may
/// not even open. Once `arret` asks, whatever is being read ends with an error, and what had not begun is forgotten.
void demander(const DatabaseWorker& db, std::stop_token arret, std::function<void(DatabaseWorker&)> lire,
              std::function<void(std::exception_ptr)> finir);

/// Reads the parts of one answer side by side and returns when all have come, with the first error if there was one. Whoever asks
/// reads too, and alone when nobody is free. Another station may write between two parts: each must be a figure of its own.
void repartir(DatabaseWorker& db, const std::vector<std::function<void(DatabaseWorker&)>>& parts);

/// Gives back the memory in which a connection keeps what it read, before it rests.
void alleger(DatabaseWorker& db);

/// A base that lives in memory has one connection and no other.
bool peuvent_lire(const DatabaseWorker& db);

/// Ends all of it and closes the connections: the station leaves the base.
void quitter();

}  // namespace lecteurs

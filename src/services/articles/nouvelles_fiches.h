#pragma once
// What a new record starts with, whether a sheet shows it first, a phone sends it or a file brings it in.

#include "db/database_worker.h"

namespace nouvelles_fiches {

/// What the company gives a new client, supplier or employee: its country, a code when its options propose one, the days he has
/// to pay; and a new family of articles: whether these are sold below zero. Other tables have nothing.
Row debut(DatabaseWorker& db, std::string_view table, const Row& connue = {});

/// What is known of a record with what it starts with where no sheet asks for the rest: an article also has what its family
/// gives it, its barcode, its units, its accounts. Throws when a code must be typed.
Row completer(DatabaseWorker& db, std::string_view table, const Row& connue);

}  // namespace nouvelles_fiches

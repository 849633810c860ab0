#pragma once
// What a new record starts with where no sheet proposes it: one that a phone sends, or a file brings in.

#include "db/database_worker.h"

namespace nouvelles_fiches {

/// What is known of an article, a client, a supplier or an employee, with what the company's options and the article's family
/// give it: its code, its barcode, its units, its accounts. Other tables add nothing. Throws when a code must be typed.
Row completer(DatabaseWorker& db, std::string_view table, const Row& connue);

}  // namespace nouvelles_fiches

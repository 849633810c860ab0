#pragma once
// Which index a query reads by, where the engine's own choice would depend on what it last counted.

#include "db/database_worker.h"

/// A table, and its alias if any, for FROM: rows are found by this index, whatever the engine believes of it. Firebird can't be
/// told; there, a "+" before the numbers that lead elsewhere keeps it from them, and `sans_index` from texts.
inline std::string par_index(const DatabaseWorker& db, std::string_view table, std::string_view index) {
    std::string from(table);
    if (db.est_sqlite()) from.append(" INDEXED BY ").append(index);
    if (db.est_mysql()) from.append(" FORCE INDEX (").append(index).append(")");
    return from;
}

/// A column of texts, for a condition that no index is to answer: rows are found by what else is asked of them.
inline std::string sans_index(std::string_view colonne) {
    return "COALESCE(" + std::string(colonne) + ", '')";
}

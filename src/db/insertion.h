#pragma once
// Rows of one table written together: a station on Wi-Fi waits for one answer, not for one a row.

#include "db/database_worker.h"

/// Inserts rows in their order; those that follow one another with the same columns share a statement.
void inserer_lignes(DatabaseWorker& db, std::string_view table, const std::vector<Row>& lignes);

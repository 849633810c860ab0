#pragma once
// Rows of one table written together: a station on Wi-Fi waits for one answer, not for one a row.

#include "db/database_worker.h"

/// Inserts rows in their order, and gives their keys.
std::vector<Value> inserer_lignes(DatabaseWorker& db, std::string_view table, const std::vector<Row>& lignes);

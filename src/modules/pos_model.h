#pragma once
// The session of a cash register.

#include "db/database_worker.h"

namespace pos_model {

/// The one that is open or paused; a register has at most one.
std::optional<Row> session_active(DatabaseWorker& db, const Value& caisse_id);
/// The last one closed for good: its balance is carried to the next.
std::optional<Row> derniere_cloturee(DatabaseWorker& db, const Value& caisse_id);

}  // namespace pos_model

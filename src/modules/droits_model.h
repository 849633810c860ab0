#pragma once
// Who holds a role.

#include "db/database_worker.h"

namespace droits_model {

/// The active users who hold it, by name: "CAISSIER" gives those to whom a register may be assigned.
std::vector<Row> utilisateurs_du_role(DatabaseWorker& db, std::string_view role_code);

}  // namespace droits_model

#pragma once
// Why a client should get nothing more on credit, ready to show: his account is blocked, or he would owe more than his limit. The
// desk asks whether to go on, a phone refuses.

#include "db/database_worker.h"

namespace credit_client {

/// When he owes `du` with this sale. Empty within his limit, and for who has none.
std::string depassement(DatabaseWorker& db, const Row& client, double du);

/// Against a sales invoice that is about to become final. One that is due at once is no credit: only a blocked account stands
/// against it.
std::string objection(DatabaseWorker& db, const Row& facture);

}  // namespace credit_client

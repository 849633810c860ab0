#pragma once
// The past of a busy till, for measures.

#include "base/dates.h"
#include "db/database_worker.h"

namespace tickets_de_mesure {

/// Tickets of three lines, all closed and paid, so many a day until `dernier`; one in ten names its client. A base has them once,
/// and a register of their own, whose key this gives.
Value ecrire(DatabaseWorker& db, int jours, int par_jour, const Date& dernier);

}  // namespace tickets_de_mesure

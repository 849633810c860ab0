#pragma once
// Why a client should get nothing more on credit, ready to show: his account is blocked, or he would owe more than his limit.
// Rules of `fin_document::exiger` ask it of each invoice and delivery note that comes to more.

#include "db/database_worker.h"

namespace credit_client {

/// What he owes. In a block no other station adds to it before the end: sold to at two counters, he has one limit.
double doit(DatabaseWorker& db, const Value& client_id);
/// When he owes `du` with this sale. Empty within his limit, and for who has none.
std::string depassement(DatabaseWorker& db, const Row& client, double du);

// Against a document, as it is stored; empty for those that give him nothing.

/// His account is blocked: he gets no goods, whether he pays or not.
std::string blocage(DatabaseWorker& db, const Row& facture);
/// What is paid at once is no credit: there only what he owes already stands against it. So with what the program will have paid
/// once it becomes final; `final`: that is now.
std::string depassement(DatabaseWorker& db, const Row& facture, bool final);

}  // namespace credit_client

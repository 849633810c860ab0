#pragma once
// When a document becomes final, and what it still owes from then on. Validation, payments, subscriptions, the till and
// transformations all end here, in the block that wrote the document:
//
//     db.bloc([&] {
//         …;
//         fin_document::finir(db, numero);
//     });
//
// Nothing else writes `VALIDE`, `PARTIEL`, `REGLE` or `date_validation`, nor `montant_regle` and `montant_restant` once the
// header exists. A rule that a document must satisfy to become final is one more line of `exiger` (fin_document.cpp); what has to
// follow every final document, as the books do, one of `SUITES` there.

#include "db/database_worker.h"

namespace fin_document {

/// Makes the document final, or refuses with a RefusDocument. One that is final already stays so.
void finir(DatabaseWorker& db, std::string_view numero);

/// So much more was paid on it; less, when it is negative. A payment makes the document final; where sales on credit are
/// forbidden, the one that leaves nothing due.
void payer(DatabaseWorker& db, std::string_view numero, double montant);

/// Its total, its state or its origin changed: brings up to date what it owes, with the invoice that it names or the credit notes
/// that name it, and the status of those that are final.
void suivre(DatabaseWorker& db, std::string_view numero);

/// What documents owe in a base that an older version wrote, or whose money has other coins now: credit notes that lowered no
/// invoice, and what no coin can pay.
void rattraper(DatabaseWorker& db);

/// A final document was cancelled or deleted: tells those that follow it.
void annoncer(DatabaseWorker& db, std::string_view numero);

}  // namespace fin_document

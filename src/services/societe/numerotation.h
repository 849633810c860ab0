#pragma once
// The numbers of documents, payments, tickets and whatever else has a sequence of its own in
// `parametres_numerotation`: never the same one twice, whatever the number of stations.
//
// Reserve a number before the block that writes what it numbers. A number whose write fails is lost: sequences can
// have gaps.

#include "db/database_worker.h"

/// No such sequence, or a transaction is open.
class NumerotationError : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

namespace numerotation {

/// Reserves the next number of a sequence, "FAV-2026-000001", that its table does not hold yet. The code is that of a
/// document type: "FACTURE_VENTE", "RGL", "TICKET_POS" … `instant` decides the year; that of the database when empty.
/// A moment is that of a clock, which may be a little behind; a day without its time is meant, be it of last year.
std::string suivant(DatabaseWorker& db, std::string_view code_type, const std::string& instant = {});
/// What it asks first, for `DatabaseWorker::prevoir`.
Question question(DatabaseWorker& db, std::string_view code_type);
/// What `suivant` would give now. Another station may take it first.
std::string apercu(DatabaseWorker& db, std::string_view code_type, const std::string& instant = {});

/// Why the sequence of this key can't take a prefix, ready to show: two with one prefix would give one number to two documents.
/// Empty when it can.
std::string prefixe_pris(DatabaseWorker& db, const Value& sequence, std::string_view prefixe);

/// The sequences of a base whose backup is about to take its place.
std::vector<Row> lire(DatabaseWorker& db);
/// Those of the backup go on after them: what was numbered since is on paper, and its numbers don't come a second time.
void poursuivre(DatabaseWorker& db, const std::vector<Row>& donnes);

}  // namespace numerotation

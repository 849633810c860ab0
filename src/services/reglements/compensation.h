#pragma once
// What a credit note or a return has to give back pays an invoice of the same party, and no money moves:
//
//     compensation::deduire(db, "RTA-2026-000001", "FAA-2026-000007");
//
// It is written as two payments by compensation, which are cancelled together.

#include "services/reglements/affectation_service.h"

namespace compensation {

/// The invoices that such a document can pay, the oldest first; none when it has nothing to give back.
std::vector<affectation_service::Facture> factures(DatabaseWorker& db, const Row& piece);

/// Pays as much of the invoice as both allow, and gives that amount.
double deduire(DatabaseWorker& db, const std::string& piece, const std::string& facture);

}  // namespace compensation

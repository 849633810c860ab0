#pragma once
// Which documents count, and what each still owes: said once, in C++ and in SQL, for lists, payments, reminders, limits, records
// and reports. What a party owes in all is `modules/dettes.h`.
//
// A document counts from the moment it is saved until it is cancelled. Returns and credit notes are stored positive and count
// negative. One that names its invoice first lowers what that invoice owes, and only what exceeds it is left to give back: the
// totals of both stay, and `montant_restant` says what is left. `services/documents/fin_document.h` keeps it so.

#include "base/row.h"

namespace reste_a_payer {

/// Neither a draft, nor cancelled or deleted.
bool compte(const Row& entete);
/// The same in SQL. `alias` names `entetes_documents` in the query.
std::string comptes(std::string_view alias = {});
/// Validated, and perhaps paid since: what the books ask for. Everybody else takes what counts.
bool est_final(std::string_view statut);
std::string finaux(std::string_view alias = {});

/// What remains to be paid on a document; on a return or a credit note, to be given back. What no coin can pay is nothing.
double de(const Row& entete);
/// In SQL, the documents that count and still owe something.
std::string condition(std::string_view alias = {});

/// Returns and credit notes give money back.
bool rend_l_argent(std::string_view type_document);
/// Their codes in SQL: "'AVOIR_FINANCIER', …".
std::string types_qui_rendent();
/// In SQL, an amount as it counts in sums: theirs are negative.
std::string signe(std::string_view montant = "total_ttc", std::string_view type_document = "type_document");

}  // namespace reste_a_payer

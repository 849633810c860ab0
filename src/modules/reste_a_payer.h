#pragma once
// What a document still owes, said once for payments, reminders, credit limits and reports.

#include "base/row.h"

namespace reste_a_payer {

/// What remains to be paid on a row of `entetes_documents`. The dust of a division, less than a cent, is nothing.
double de(const Row& entete);
/// The same for an amount that was worked out; 0 for dust.
double net(double reste);
/// The same in SQL: the documents that still owe something. `alias` names their table in the query.
std::string condition(std::string_view alias = {});

/// Returns and credit notes give money back: they are stored positive and count negative.
bool rend_l_argent(std::string_view type_document);
/// Their codes in SQL: "'AVOIR_FINANCIER', …".
std::string types_qui_rendent();

}  // namespace reste_a_payer

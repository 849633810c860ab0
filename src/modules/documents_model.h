#pragma once
// What sums of documents have in common.

#include <string>
#include <string_view>

namespace documents_model {

/// SQL: an amount as it counts in what a party was invoiced or owes. Returns and credit notes are stored positive
/// and count negative.
std::string montant_signe(std::string_view montant = "total_ttc", std::string_view type_document = "type_document");

}  // namespace documents_model

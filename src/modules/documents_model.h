#pragma once
// What documents have in common: their side, and how they count in sums.

#include <cstdint>
#include <string>
#include <string_view>

class DatabaseWorker;

/// Sold to clients, or bought from suppliers.
enum class Sens { VENTE, ACHAT };
/// "VENTE" or "ACHAT", as columns hold it.
constexpr const char* nom_sens(Sens sens) {
    return sens == Sens::VENTE ? "VENTE" : "ACHAT";
}

namespace documents_model {

/// SQL: an amount as it counts in what a party was invoiced or owes. Returns and credit notes are stored positive
/// and count negative.
std::string montant_signe(std::string_view montant = "total_ttc", std::string_view type_document = "type_document");

/// Makes a document `PARTIEL` or `REGLE`, by what is paid on it and what remains. In the block that writes the payment.
void promote_statut_paiement(DatabaseWorker& db, std::int64_t id, double montant_regle, double montant_restant);

}  // namespace documents_model

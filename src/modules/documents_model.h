#pragma once
// The two sides of trade.

/// Sold to clients, or bought from suppliers.
enum class Sens { VENTE, ACHAT };
/// "VENTE" or "ACHAT", as columns hold it.
constexpr const char* nom_sens(Sens sens) {
    return sens == Sens::VENTE ? "VENTE" : "ACHAT";
}

#pragma once
// Counter sales of a phone. It says what is sold and what was received; prices, discounts, taxes and totals are worked out here,
// and the sale is that of the till.

#include "passerelle/sessions.h"
#include "services/caisse/tickets_service.h"

namespace ventes {

/// Prices a basket, and writes nothing.
Json tarifer(DatabaseWorker& db, const Json& corps);
/// Sells it, on the register that was asked for, else the phone's, else the only one that the user holds.
Json vendre(DatabaseWorker& db, const Contexte& contexte, const Json& corps);
/// A ticket by its number.
Json lire(DatabaseWorker& db, std::string_view numero);

/// The register of a sale; `voulue` is 0 when none was asked for.
std::int64_t caisse(DatabaseWorker& db, const Contexte& contexte, std::int64_t voulue);
/// The basket that "lignes" holds.
Panier panier(const Json& corps);
/// The same, as operations take it: what is no line is passed over.
Panier articles(const Json& args);
std::vector<tickets_service::Paiement> paiements(const Json& corps);
Json resume(const Ticket& ticket);

}  // namespace ventes

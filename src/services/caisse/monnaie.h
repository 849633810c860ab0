#pragma once
// What a client hands over for a ticket, what of it the till keeps, and his change. Change is given on cash alone.

#include "services/caisse/tickets_service.h"

namespace monnaie {

/// What is kept in one mode.
struct Gardee : tickets_service::Paiement {
    bool especes = false;
};
struct Compte {
    std::vector<Gardee> paiements = {};  // they make the total
    double recu = 0, rendu = 0;
};
/// Refuses a mode that is not offered, too little money, and change that would be due on something else than cash.
Compte compter(DatabaseWorker& db, const std::vector<tickets_service::Paiement>& paiements, double total);

}  // namespace monnaie

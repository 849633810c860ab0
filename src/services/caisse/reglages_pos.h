#pragma once
// The settings of the point of sale: what a sale becomes when the company invoices, who carries the invoices of sales without
// a client, and what the till asks and prints.

#include "db/database_worker.h"

namespace reglages_pos {

inline constexpr const char *TICKET = "TICKET", *FACTURE = "FACTURE", *RECAP = "RECAP";

struct Reglages {
    std::string mode = TICKET;
    std::string client_comptoir = {};  // his code
    bool mot_de_passe_caissier = true;
    bool cumul_origine = true;
};
/// Never fails: what can't be read has its default.
Reglages lire(DatabaseWorker& db);

/// What a sale becomes: a ticket alone while the company does not invoice, whatever the setting.
std::string mode_facturation(DatabaseWorker& db);

/// Why these do not go together, ready to show; empty when they do.
std::string motif(DatabaseWorker& db, std::string_view mode, std::string_view client_comptoir);

}  // namespace reglages_pos

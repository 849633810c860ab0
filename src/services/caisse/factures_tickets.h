#pragma once
// Counter sales that become invoices: on demand, with each sale, or when a session is closed for good. The invoice is paid from
// birth and moves neither stock nor cash, for the tickets already did. Who may sell makes it with the sale and with the end of
// his session; on demand it asks for the right to make invoices.
//
// Refusals are ErreurMetier.

#include "db/database_worker.h"
#include "services/documents/refus_document.h"

namespace factures_tickets {

/// One paid invoice for each client and day of these tickets; gives their numbers. What was sold to nobody in particular goes to
/// `client_code`, else to the client of the counter. Takes numbers: outside any block. What was sold stays so: what stands
/// against an invoice joins `constat`.
std::vector<std::string> facturer(DatabaseWorker& db, const std::vector<std::int64_t>& tickets, std::string_view client_code = {},
                                  const std::string& objet = {}, std::vector<std::string>* constat = nullptr);

// The two halves of it, for who writes it in a block of his own -----------------------------------------------------------------

struct Part {
    std::string mode_code;
    double montant = 0;
    std::string reference = {};
};
struct Preparee {
    Row client;
    std::string numero;
    std::vector<Part> parts;              // what was paid in each mode
    std::vector<std::string> reglements;  // a number for each
    std::vector<std::int64_t> tickets = {};
    std::string objet = {};
};
/// Whom a sale is invoiced to: the client of the counter carries those of nobody in particular. Refuses a sale without any.
Row destinataire(DatabaseWorker& db, std::string_view client_code);
/// Refuses what the rules of documents forbid on the invoice of a sale that is paid now: before a number is spent.
void exiger(DatabaseWorker& db, std::string_view client_code, double total);
/// Reserves the numbers, once nothing of this is refused: those of the year of `jour`, today when empty. Outside any block.
Preparee preparer(DatabaseWorker& db, std::string_view client_code, const std::vector<Part>& parts, const std::string& jour = {});
/// One for each client and day of these tickets, with what `facturer` asks first.
std::vector<Preparee> preparer(DatabaseWorker& db, const std::vector<std::int64_t>& tickets, std::string_view client_code,
                               const std::string& objet = {});
/// Refuses tickets that were cancelled or invoiced meanwhile.
void ecrire(DatabaseWorker& db, const Preparee& facture, const Accord& accord = {});

// A session that closes, where the company invoices by day --------------------------------------------------------------------

/// One invoice a client and a day, for what remains to be invoiced; nothing elsewhere. Outside any block, before the one that
/// closes it.
std::vector<Preparee> preparer_session(DatabaseWorker& db, std::int64_t session_id);
/// Once the session is held: what was sold or cancelled there since joins them. False when that takes a number that they lack,
/// for another client, day or payment mode.
bool completer(DatabaseWorker& db, std::int64_t session_id, std::vector<Preparee>& factures);

}  // namespace factures_tickets

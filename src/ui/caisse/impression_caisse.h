#pragma once
// The papers of the till, straight to the printer of this station or on screen first, as the station is set. No sale waits for a
// printer: its ticket and its drawer are sent beside it, and a notice says what failed.

#include "services/caisse/journal_pos.h"
#include "services/caisse/tickets_service.h"

class wxWindow;

namespace impression_caisse {

/// The drawer of a sale paid in cash, where the station opens it.
void ouvrir_tiroir_pour(const Ticket& ticket);
/// A station with a template of its own for tickets always shows them.
void imprimer_ticket(wxWindow* fenetre, DatabaseWorker& db, const Ticket& ticket);

/// The X or Z of a session; the journal of a period. Both wait for the printer, behind a box, and throw what went wrong.
void imprimer_rapport(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id);
void imprimer_journal(wxWindow* parent, DatabaseWorker& db, const journal_pos::Periode& periode);

// On screen, whatever the station prints on. They return once the user has closed the preview, and throw what went wrong.
void apercu_ticket(wxWindow* parent, DatabaseWorker& db, std::int64_t ticket_id);
void apercu_rapport(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id);

}  // namespace impression_caisse

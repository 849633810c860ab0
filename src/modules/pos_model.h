#pragma once
// The sessions of cash registers, and what lists of tickets select.

#include "db/base_model.h"

namespace pos_model {

/// The one that is open or paused; a register has at most one.
std::optional<Row> session_active(DatabaseWorker& db, const Value& caisse_id);
/// The last one closed for good: its balance is carried to the next.
std::optional<Row> derniere_cloturee(DatabaseWorker& db, const Value& caisse_id);

/// What the drawer of a register holds now, by its last count.
double contenu(DatabaseWorker& db, const Value& caisse_id);

/// The last sessions that somebody held on a register, the newest first, with the `numero_z` of those that are closed and what
/// each sold, `total_ttc`.
std::vector<Row> dernieres_sessions(DatabaseWorker& db, const Value& caisse_id, std::int64_t limite = 60);

/// TICKETS_POS: what is empty selects nothing; both days are included. Rows have `session_numero`, `session_statut` and
/// `caisse_libelle` beside their own columns.
struct FiltreTickets {
    std::string texte = {};  // in the number, the client or the invoice
    std::string date_debut = {}, date_fin = {}, statut = {};
    std::int64_t session_id = 0;
};
modeles::Recherche recherche(const FiltreTickets& filtre);

struct ResumeTickets {
    std::int64_t nombre = 0, annules = 0, factures = 0;
    double total_ttc = 0;  // of those that were not cancelled
};
ResumeTickets resume(DatabaseWorker& db, const modeles::Recherche& tickets);

}  // namespace pos_model

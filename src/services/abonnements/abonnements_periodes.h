#pragma once
// The periods of contracts that were treated: billed, or marked not to be. They are what billing, suspensions and
// terminations have in common, each in a block of its own:
//
//     db.bloc([&] {
//         const Row abonnement = abonnements_periodes::tenir(db, id);
//         abonnements_periodes::ignorer(db, abonnement, periode, motif);
//         abonnements_periodes::suivre_terme(db, id);
//     });

#include "db/database_worker.h"
#include "services/abonnements/abonnements_calendrier.h"

#include <unordered_map>

namespace abonnements_periodes {

using abonnements_calendrier::Calendrier;
using abonnements_calendrier::Periode;
using abonnements_calendrier::Traitees;

/// Of each contract, or of some of them.
std::unordered_map<std::int64_t, Traitees> traitees(DatabaseWorker& db);
Question question_traitees();
std::unordered_map<std::int64_t, Traitees> traitees(DatabaseWorker& db, const Params& abonnements);
Traitees traitees(DatabaseWorker& db, std::int64_t abonnement);

/// Begun by this day and billed, but their invoice was cancelled or deleted since: rows of `echeances_abonnements`, of these
/// contracts or of all. Nothing bills them before they are freed: who shows what is to be billed shows them too.
Question question_sans_facture(const Date& jusqu_au, const std::optional<Params>& abonnements = {});

/// A contract; refuses a key that names none.
Row lire(DatabaseWorker& db, std::int64_t abonnement);

// In the caller's block ---------------------------------------------------------------------------------------------

/// The same, held: nobody else bills it, nor changes it, until the end of the block.
Row tenir(DatabaseWorker& db, std::int64_t abonnement);
void modifier(DatabaseWorker& db, Row abonnement, const Row& changements);

struct Facture {
    std::string numero;
    double total_ttc = 0;
};
/// One station alone can write a period.
void facturer(DatabaseWorker& db, std::int64_t abonnement, const Periode& periode, const Facture& facture);
void ignorer(DatabaseWorker& db, std::int64_t abonnement, const Periode& periode, std::string_view motif);
/// Marks all that began from its suspension, or from the day of its termination, to the day before `reprise`, and gives their
/// number. What a suspension had marked beyond `reprise`, up to the termination, is due again.
int ignorer_suspension(DatabaseWorker& db, const Row& abonnement, const Date& reprise);
int ignorer_resiliation(DatabaseWorker& db, const Row& abonnement, const Date& reprise);

/// Once periods were treated: a contract that renews itself does so when it goes past its end, another one ends with its last
/// period.
void suivre_terme(DatabaseWorker& db, std::int64_t abonnement);
/// The same once its dates may have changed: one that had ended, and has periods again, is back in service.
void revoir_terme(DatabaseWorker& db, std::int64_t abonnement);

}  // namespace abonnements_periodes

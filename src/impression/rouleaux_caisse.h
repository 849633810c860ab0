#pragma once
// What the papers of the till say: the ticket of a sale, the X or Z of a session, the journal of a period. All in the print
// language. `societe` is the row of `parametres_societe`; what it lacks is left out.

#include "impression/rouleau.h"
#include "services/caisse/journal_pos.h"
#include "services/caisse/rapport_caisse.h"
#include "services/caisse/tickets_service.h"

namespace rouleaux_caisse {

Rouleau composer(const Ticket& ticket, const Row& societe);
Rouleau composer(const rapport_caisse::Rapport& rapport, const Row& societe);
Rouleau composer(const journal_pos::Journal& journal, const Row& societe);

/// Of the file, the preview and the printer's queue.
std::string titre(const Ticket& ticket);
std::string titre(const rapport_caisse::Rapport& rapport);
std::string titre(const journal_pos::Journal& journal);

}  // namespace rouleaux_caisse

#pragma once
// The till at work on a register: who may sell there, in which session, and from which depot the goods leave.
//
//     const std::string caissier = caissiers::verifier(db, caisse_id, login, mot_de_passe);
//     const Row session = poste_de_vente::ouvrir(db, caisse_id, {.fond = 50000, .caissier_login = caissier});

#include "config/permissions.h"
#include "services/caisse/sessions_caisse.h"
#include "services/droits/acte.h"

namespace poste_de_vente {

inline constexpr Ressource RESSOURCE = "tickets_pos";  // the rights to sell, cancel and list tickets
inline constexpr const char* CATEGORIE = "VENTE_POS";  // of drawer movements that sales and cancellations make

/// Refuses while the point of sale is switched off; the second one refuses who may not sell, too.
void exiger_module(DatabaseWorker& db);
Acte exiger_vente(DatabaseWorker& db);

/// The open session of the register: a new one, or the paused one taken up again, for which `ouverture` has no say but on the
/// cash in a drawer that no cashier had opened.
Row ouvrir(DatabaseWorker& db, std::int64_t caisse_id, const sessions_caisse::Ouverture& ouverture = {});
/// Where its sales take their goods: the depot of the register, else the default one; empty without any.
std::string depot(DatabaseWorker& db, std::int64_t caisse_id);
/// The session in which something is to be sold: refuses one that is not open.
Row session_ouverte(DatabaseWorker& db, std::int64_t session_id);

}  // namespace poste_de_vente

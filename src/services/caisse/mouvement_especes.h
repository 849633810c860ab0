#pragma once
// Cash paid or received outside the till: payments, expenses and money moves put it into the drawer of the default
// register, or take it out, once their own rows are committed. They stand whatever becomes of the drawer.

#include "db/database_worker.h"

namespace caisse_service {

struct MouvementEspeces {
    bool entree = true;
    double montant = 0;
    std::string libelle, mode_paiement;
    std::string categorie = {}, beneficiaire = {};
    std::string reglement_numero = {}, depense_numero = {};
};

/// Writes it into the session at work on the default register; where nobody works, a session of its own opens for it and
/// pauses again. Another mode than cash moves no drawer. False when cash moved none, as the log then says: there is no such
/// register, or a cashier has paused it. Never throws, and belongs outside any block.
bool mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement);

}  // namespace caisse_service

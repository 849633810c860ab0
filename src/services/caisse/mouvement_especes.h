#pragma once
// Cash paid or received outside the till: payments, expenses and money moves put it into the drawer of the default
// register, or take it out, in the very block that writes them.

#include "db/database_worker.h"

namespace caisse_service {

struct MouvementEspeces {
    bool entree = true;
    double montant = 0;
    std::string libelle, mode_paiement;
    std::string categorie = {}, beneficiaire = {};
    std::string reglement_numero = {}, depense_numero = {};
};

/// Joins the block of the caller, once that holds its documents. Writes into the session at work on the default register; where
/// nobody works, a session of its own opens for it and pauses again. Another mode than cash moves no drawer. False when cash moved
/// none, as the log then says: there is no such register, or a cashier has paused it.
bool mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement);

/// For a block that holds other rows before it moves cash, the wallet above all: everybody takes the drawer first.
void tenir_tiroir(DatabaseWorker& db);

}  // namespace caisse_service

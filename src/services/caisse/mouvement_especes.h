#pragma once
// Cash paid or received outside the till: payments, expenses and money moves put it into the drawer of the default
// register, or take it out, in the very block that writes them.

#include "db/base_model.h"

namespace caisse_service {

struct MouvementEspeces {
    bool entree = true;
    double montant = 0;
    std::string libelle, mode_paiement;
    std::string categorie = {}, beneficiaire = {};
    std::string reglement_numero = {}, depense_numero = {};
};

/// The default register, while it is in use.
std::optional<BaseModel> tiroir(DatabaseWorker& db);

/// Joins the block of the caller, once that holds its documents. Writes into the session of the default register, paused or not;
/// where it has none, one of its own opens for it and pauses again. Nothing for another mode than cash, nor without such a
/// register: that money is kept outside the drawers.
void mouvement_auto_especes(DatabaseWorker& db, const MouvementEspeces& mouvement);

/// For a block that holds other rows before it moves cash: everybody takes the drawer first, then documents, goods and wallets,
/// so that two stations never wait for each other.
void tenir_tiroir(DatabaseWorker& db);

}  // namespace caisse_service

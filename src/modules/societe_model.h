#pragma once
// The company and its options, one row each, and the payment mode that follows from them.

#include "db/base_model.h"

namespace societe_model {

/// The software options: every column holds a value or its default. The first call on a base creates the row.
BaseModel options(DatabaseWorker& db);
/// The company; a new record with its defaults until somebody saves one.
BaseModel parametres(DatabaseWorker& db);
/// Of the amounts that people pay: 0 to 2, none until the company is saved. Never fails.
int decimales_montant(DatabaseWorker& db);

/// Refuses to delete a record that the options name: their foreign keys would only forget it, and with it the till's client or
/// the tax of all that is sold.
void garder_si_choisi(BaseModel& fiche);

struct Paiement {
    std::string type = {};        // "VENTE", "ACHAT", "DEPENSE", "SALAIRE"
    std::string tiers_type = {};  // "CLIENT", "FOURNISSEUR", "EMPLOYE"
    std::string mode_tiers = {};  // the party's own, when known; else it is read by the id or the code
    std::int64_t tiers_id = 0;
    std::string tiers_code = {};
    bool repli_premier_actif = false;  // the first mode rather than none
    bool a_credit = true;              // false where money changes hands: "on credit" is no answer
};
/// The mode of a new payment: the party's own, then the options from the most precise to the most general. Modes no
/// longer in use are passed over. Empty when none is left.
std::string mode_paiement(DatabaseWorker& db, const Paiement& paiement);

}  // namespace societe_model

#pragma once
// Payments without a window: money received or paid, and what it settles. The desk, phones, the till, payroll and
// accounting pay through here.
//
//     const std::string numero = regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 5000, .mode_code = "ESP"});
//     annuler(db, numero, "Chèque sans provision");
//
// A payment can be part of a larger operation, written with it or not at all. No block gives numbers, so there are two steps:
//
//     const std::string numero = reserver(db, reglements_model::SENS_ENTREE);
//     db.bloc([&] { …; regler_dans_le_bloc(db, ENCAISSEMENT, numero, demande); });
//
// The drawer follows the cash of every payment, in the block that writes, corrects or cancels it.
//
// Refusals are ErreurMetier, and write nothing.

#include "config/permissions.h"
#include "services/documents/refus_document.h"
#include "services/droits/acte.h"
#include "services/reglements/affectation_service.h"

namespace reglements_service {

inline constexpr Ressource RESSOURCE = "reglements";  // the rights on every payment
/// Refuses who lacks a right on money, whatever the resource.
Acte exiger_droit(Ressource ressource, Permission permission);

// Payments of a client or a supplier -------------------------------------------------------------------------------

struct Flux {
    const char *type, *tiers_type;
    bool affecte;           // settles what the party owes, the oldest invoice first; a refund, what we owe it back
    bool garde_disponible;  // what settles nothing stays available; else it is used up
};
inline constexpr Flux ENCAISSEMENT{"ENCAISSEMENT_CLIENT", "CLIENT", true, true},
    DECAISSEMENT{"PAIEMENT_FOURNISSEUR", "FOURNISSEUR", true, true}, AVANCE{"AVANCE_CLIENT", "CLIENT", false, true},
    REMBOURSEMENT{"REMBOURSEMENT_CLIENT", "CLIENT", true, false},
    REMBOURSEMENT_FOU{"REMBOURSEMENT_FOU", "FOURNISSEUR", true, false};

struct Demande {
    std::string tiers_code;
    double montant = 0;
    std::string mode_code;            // the wallet
    std::string facture_numero = {};  // settles this invoice alone
    std::string note = {};
    std::string reference = {};           // the payer's own
    std::string jour = {};                // today when empty
    std::string reference_paiement = {};  // instead of `reference`, one that the program imposes: the order of an advance
};
/// Records a payment and gives its number.
std::string regler(DatabaseWorker& db, const Flux& flux, const Demande& demande);

/// The same for who chose with the user what the payment settles: the columns of `reglements` without a number, and the plan.
/// Refuses when its invoices owe less than that by now; what is paid beyond the plan stays available.
std::string enregistrer(DatabaseWorker& db, Row reglement, const affectation_service::Plan& plan, const Accord& accord = {});

/// Settles these invoices with what is left of a payment, and gives how much it settled.
double affecter(DatabaseWorker& db, std::string_view numero, affectation_service::Plan plan, std::string_view jour);

/// Cancels a payment, whatever its type: what it settled is due again, a salary and an expense too, and cash goes back where it
/// came from: a drawer has to hold what leaves it. Both halves of a transfer go together. Cash of the till stays with its
/// ticket. `flux` refuses those of another type.
void annuler(DatabaseWorker& db, std::string_view numero, std::string_view motif, const Flux* flux = nullptr,
             const Accord& accord = {});

/// Asks whoever pays out more than his drawer or wallet holds; for a payment that is corrected, more than it did `avant`. Cash
/// that was received and is given back counts too.
void exiger_fonds(DatabaseWorker& db, const Row& avant, const Row& apres, const Accord& accord);

/// `id`, `code` and `raison_sociale` of a party; `code`, `libelle` and `type_paiement` of a wallet in use. Both refuse
/// a code that names none.
Row tiers(DatabaseWorker& db, std::string_view tiers_type, std::string_view code);
Row mode(DatabaseWorker& db, std::string_view code);
std::vector<affectation_service::Facture> factures_dues(DatabaseWorker& db, const Flux& flux, std::int64_t tiers_id,
                                                        std::string_view numero = {});

// As part of a larger operation ---------------------------------------------------------------------------------------

/// The next number of money that comes in or goes out, `SENS_ENTREE` or `SENS_SORTIE`. Outside any block.
std::string reserver(DatabaseWorker& db, std::string_view sens);
/// The same as `regler`, refusals included, under this number.
void regler_dans_le_bloc(DatabaseWorker& db, const Flux& flux, const std::string& numero, const Demande& demande);
/// Pays all that remains due on a document, by its header as `tenir` gave it. No right is asked: the operation has its own.
void solder_dans_le_bloc(DatabaseWorker& db, const Row& entete, const std::string& numero, const std::string& mode_code,
                         const Accord& accord = {});
/// What the drawer notes of a cash payment.
struct Tiroir {
    std::string libelle = {};  // "Règlement …" when empty
    std::string categorie = {}, depense_numero = {};
    bool deja = false;     // the money is there already: it was taken at the till
    bool constat = false;  // it only records what has happened: no closed year refuses it
    Accord accord = {};    // to pay what the drawer or the wallet doesn't hold
};
/// Any other payment, a salary, a tax: the columns of `reglements`, of which `numero`, `type_reglement`, `mode_paiement_code` and
/// `montant` are required, and `sens` for `AUTRE`. Without `montant_applique` all of it is still to share
/// out. Gives the row as it is written.
Row ecrire(DatabaseWorker& db, Row reglement, const Tiroir& tiroir = {});
/// In the block that saved a payment from its sheet: what is available on it follows its amount, and so does the drawer. `avant`
/// is its row before, empty for a new one. Refuses one that was shared out meanwhile.
void suivre_fiche(DatabaseWorker& db, const Value& id, const Row& avant);
/// In the block that corrects a payment: writes these columns, and the drawer follows. `reglement` is its row, held.
void corriger(DatabaseWorker& db, const Row& reglement, Row changes, const Tiroir& tiroir);
/// The same for one that no longer counts; what it settled is due again.
void retirer(DatabaseWorker& db, const Row& reglement, const Tiroir& tiroir);

}  // namespace reglements_service

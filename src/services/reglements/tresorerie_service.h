#pragma once
// The wallets, where the company's money is, and what moves it outside sales, purchases and expenses: the owner puts money in
// or takes it out, a new wallet gets its starting balance, money goes from one wallet to another.
//
// A wallet is a payment mode that holds money: neither credit nor compensation. Its balance is never stored, it is what
// its movements make. That of cash is what the drawers hold and what is kept outside them, in one sum: payments and sales, what
// somebody put into a drawer or took out by hand, and what was found to be missing or too much when it was opened or counted.
// Refusals are ErreurMetier, and write nothing.

#include "db/database_worker.h"
#include "services/documents/refus_document.h"

namespace tresorerie_service {

struct Portefeuille {
    std::int64_t id = 0;
    std::string code, libelle;
    std::string type_paiement;  // "ESPECES", "MOBILE_MONEY", "VIREMENT", "AUTRE" …
    bool est_actif = true;
    double solde = 0;

    bool est_especes() const { return type_paiement == "ESPECES"; }
};
/// Cash first, then mobile money, then the others, by label. `au`: as they were on that evening.
std::vector<Portefeuille> portefeuilles(DatabaseWorker& db, bool avec_inactifs = false, std::string_view au = {});
/// The same without what they hold, for who shows that when it comes: it adds up all payments.
std::vector<Portefeuille> sans_soldes(DatabaseWorker& db, bool avec_inactifs = false);
/// In use or not; refuses a code that names none.
Portefeuille portefeuille(DatabaseWorker& db, std::string_view code);
double solde(DatabaseWorker& db, std::string_view code);
/// The cash of the company that no drawer holds: what moved while no register was in use, or what an older version left.
double hors_tiroirs(DatabaseWorker& db);
/// In the block of a cash payment, once it is written: the drawer holds less than that, and what is kept outside has paid it.
bool sort_d_ailleurs(DatabaseWorker& db, double montant);
/// Payments that were ever made with it, those cancelled included.
std::int64_t nombre_mouvements(DatabaseWorker& db, std::string_view code);

// Money moves: each gives the number of its payment --------------------------------------------------------------------

std::string apport(DatabaseWorker& db, std::string_view mode_code, double montant, std::string_view note = {});
std::string retrait(DatabaseWorker& db, std::string_view mode_code, double montant, std::string_view note = {});
/// Refused once anything has moved there.
std::string solde_de_depart(DatabaseWorker& db, std::string_view mode_code, double montant);

struct Transfert {
    std::string sortie, entree;  // the payment out of one wallet, and into the other
};
/// `frais` are an expense of the first wallet, written with the transfer.
Transfert transfert(DatabaseWorker& db, std::string_view de, std::string_view vers, double montant, std::string_view note = {},
                    double frais = 0);

/// Refuses, unless its user insists, what the drawer or the wallet that pays doesn't hold, and says what the others do. All money
/// that goes out meets it.
void exiger_fonds(DatabaseWorker& db, std::string_view mode_code, double montant, const Accord& accord = {});
/// Refuses more than the wallet holds.
void exiger_solde(const Portefeuille& portefeuille, double montant);
/// The same in the block of who takes the money out: by the balance of this moment, and nobody else takes any until its end.
void retenir_solde(DatabaseWorker& db, const Portefeuille& portefeuille, double montant);

/// Whether a payment is one of these moves: it is cancelled, never corrected. And the other half of a transfer; empty for others.
bool est_mouvement(DatabaseWorker& db, std::string_view reglement_numero);
std::string autre_moitie(DatabaseWorker& db, std::string_view reglement_numero);

// Wallets: each gives the wallet as it has become. Cash is neither made nor undone here --------------------------------

/// The types that a wallet can be given.
extern const std::vector<const char*> TYPES_AJOUTABLES;
/// One that has this label, or this code, is used again.
Portefeuille ajouter_portefeuille(DatabaseWorker& db, std::string_view libelle, std::string_view type_paiement,
                                  std::string_view code = {});
Portefeuille renommer_portefeuille(DatabaseWorker& db, std::string_view code, std::string_view libelle);
Portefeuille activer_portefeuille(DatabaseWorker& db, std::string_view code, bool actif);
Portefeuille changer_type_portefeuille(DatabaseWorker& db, std::string_view code, std::string_view type_paiement);
/// Refused once it has served.
void supprimer_portefeuille(DatabaseWorker& db, std::string_view code);

}  // namespace tresorerie_service

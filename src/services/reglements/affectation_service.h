#pragma once
// What a payment settles. An amount is spread over unsettled invoices, the oldest first, and the plan is then written:
// what each invoice was paid, what remains due on it, and what is still available on the payment.
//
//     appliquer(db, numero, repartir_fifo(150000, factures_non_soldees(db, "CLIENT", id)));
//
// No right is tested here: whoever pays has tested his own.

#include "db/database_worker.h"

namespace affectation_service {

/// Where there are no centimes, 1 178,82 is paid with 1 179: an invoice takes that much of its payment, as the books have it.
struct Facture {
    std::int64_t id = 0;
    std::string numero, date_document;
    double total_ttc = 0, montant_regle = 0, montant_restant = 0;
    bool date_close = false;  // its payment would make it final in a closed year: its date is to be changed first
};
/// What a party has to pay or is to be paid, "CLIENT" or "FOURNISSEUR", the oldest first; with `a_rendre`, the credit notes and
/// returns that are still to be given back; with `numero`, that one alone. Other families owe no invoice.
std::vector<Facture> factures_non_soldees(DatabaseWorker& db, std::string_view tiers_type, std::int64_t tiers_id,
                                          bool a_rendre = false, std::string_view numero = {});

struct Part {
    Facture facture;
    double montant = 0;
};
using Plan = std::vector<Part>;
/// Each invoice that may be paid, up to what remains due on it, in the order given. What is left belongs to nobody.
Plan repartir_fifo(double montant, const std::vector<Facture>& factures);

/// What a payment has left to settle: no more than its party still has on account, since what was given back settles nothing.
double a_affecter(DatabaseWorker& db, const Row& reglement);

/// In the block that is about to pay them: nobody else changes or pays these invoices until its end.
void tenir(DatabaseWorker& db, const Plan& plan);
/// Writes the plan and gives what it shared out; joins the block of the caller. An invoice takes no more than it still owes: the
/// rest stays available on the payment. Refuses more than what is available there. `jour` is today when empty.
double appliquer(DatabaseWorker& db, std::string_view reglement_numero, Plan plan, std::string_view jour = {});
/// The same for a payment that this very block has written, as `reglements_service::ecrire` gives it.
double appliquer(DatabaseWorker& db, const Row& nouveau, Plan plan, std::string_view jour = {});
/// Takes back all that the payment settled: its invoices are due again. In the block that cancels or deletes it.
void retirer(DatabaseWorker& db, std::string_view reglement_numero);

/// A document goes away: what was paid on it is available again. In the block that deletes it.
void liberer(DatabaseWorker& db, std::string_view document_numero);

struct Rendu {
    std::string reglement_numero;
    double montant = 0;
};
/// So much of what was paid on an invoice, which stays, is available again, from the last payment back. In the caller's block.
std::vector<Rendu> rendre(DatabaseWorker& db, std::string_view facture_numero, double montant);

/// What clients paid on an order before its invoice, the oldest first.
std::vector<Row> avances(DatabaseWorker& db, std::string_view commande);
/// So much of them settles the invoice that the order became, before anything else is paid on it. In the block that makes it
/// final.
double appliquer_avances(DatabaseWorker& db, const Row& facture);
/// How much of an advance was given back to its client.
double rembourse(DatabaseWorker& db, const Row& avance);
/// That money was not given back after all: so much of the advances of this order is available again. In the caller's block.
void reprendre_avances(DatabaseWorker& db, std::string_view commande, double montant);

/// Where so much of a payment was shared out.
const char* statut_pour(double montant, double applique);

/// The row of a payment, held: until the end of the caller's block nobody else shares it out, changes or cancels it. Refuses
/// a number that names none.
Row tenir(DatabaseWorker& db, std::string_view reglement_numero);

}  // namespace affectation_service

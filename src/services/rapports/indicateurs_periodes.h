#pragma once
// What a period or each month brought. Monthly rows begin with `mois` ("2026-03"), the latest first; a month in which nothing
// happened is absent. All amounts are raw.

#include "services/rapports/indicateurs.h"

namespace indicateurs {

/// With taxes. Tickets without invoice are in `ventes` and in `encaisse`.
struct TotauxPeriode {
    double ventes = 0, achats = 0, depenses = 0;
    double encaisse = 0, decaisse = 0;

    double resultat() const { return ventes - achats - depenses; }
};
TotauxPeriode totaux_periode(DatabaseWorker& db, const Periode& periode);
/// `ventes`, `achats`, `depenses`, `resultat`: the same, month by month.
std::vector<Row> resultat_par_mois(DatabaseWorker& db, const Periode& periode);
/// `encaisse`, `nb_enc`, `decaisse`, `nb_dec`, `solde`: money received and paid, tickets without invoice included. What the owner
/// puts in or takes out, and what goes from one wallet to another, is neither. `tiers` is looked for in names.
std::vector<Row> recettes_par_mois(DatabaseWorker& db, const Periode& periode, std::string_view tiers = {});
/// The same receipts by way of payment: `code`, `libelle`, `encaisse`, of which `en_caisse` by tickets, the largest first.
std::vector<Row> recettes_par_mode(DatabaseWorker& db, const Periode& periode);
/// What a client paid, at the till too, or what a supplier was paid; less what was given back.
double paye(DatabaseWorker& db, Sens sens, std::int64_t tiers_id, const Periode& periode);
/// The last time that he paid, or was paid: `jour`, `montant`; nothing when he never did.
std::optional<Row> dernier_paiement(DatabaseWorker& db, Sens sens, std::int64_t tiers_id);
/// The same for all clients who paid more than they were given back: `code`, `nom`, `encaisse`, the largest first.
std::vector<Row> paye_par_client(DatabaseWorker& db, const Periode& periode);
/// In SQL, the payments `r` that these figures count, whatever their day.
std::string reglement_compte();
/// The payments `r` behind them.
documents_comptes::Condition reglements(DatabaseWorker& db, const Periode& periode, std::string_view tiers = {});

/// What else changed the money of the company in those days, without a sale or an expense: who compares the figures above with
/// his wallets adds it to them.
struct AutreArgent {
    double a_la_main = 0;     // put into drawers or taken out of them by hand
    double comptages = 0;     // found or missing when drawers were opened and counted
    double proprietaire = 0;  // his contributions, less what he took out

    double total() const { return a_la_main + comptages + proprietaire; }
    /// "à la main −5 000 FCFA, …"; empty when there was none.
    std::string detail() const;
    /// For a page that shows this balance of receipts and payments; empty when there is nothing to add.
    std::string remarque(double solde) const;
};
AutreArgent autre_argent(DatabaseWorker& db, const Periode& periode);

/// `ca_ht`, `ca_ttc`, `taxes`, `nb` (invoices and tickets), `encaisse` (settled on them, for purchases too), `restant`. `tiers`
/// is looked for in names.
std::vector<Row> ca_par_mois(DatabaseWorker& db, Sens sens, const Periode& periode, std::string_view tiers = {});

// Taxes to declare, as the books take them: on final documents, and on expenses. A tax that isn't given back is no deduction. The
// books wait for the invoice of a ticket; who declares does not. --------------------------------------------------------------

/// `tva_coll`, `tva_ded`, of which `tva_depenses` on expenses, `net`: negative when the State owes it.
std::vector<Row> tva_par_mois(DatabaseWorker& db, const Periode& periode);
/// Where there are several, each apart, since each is declared by itself: "TVA : 102 600 collectés, 54 030 déduits · CSS : …",
/// ready to show. Else empty.
std::string par_taxe(DatabaseWorker& db, const Periode& periode);
/// Where these taxes and the accounts may differ, ready to show; empty when they can't.
std::string ce_que_les_livres_attendent(DatabaseWorker& db, const Periode& periode);
/// The documents `e` and the expenses `d` behind them.
documents_comptes::Condition documents_declares(Sens sens, const Periode& periode);
documents_comptes::Condition documents_en_attente(const Periode& periode);  // of being validated: not declared yet
documents_comptes::Condition depenses_declarees(const Periode& periode);
/// In SQL, what is declared of the document `e`; negative for what lowers an invoice.
std::string taxe_declaree(Sens sens);

}  // namespace indicateurs

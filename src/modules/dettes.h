#pragma once
// What parties owe, said once for records, lists, limits, dashboard, balances and phones: what their documents still owe
// (`modules/reste_a_payer.h`), less what we owe them back, less their payments that settle nothing yet. For a supplier it is what
// we owe him.

#include "modules/tiers_model.h"

#include <functional>
#include <map>

namespace dettes {

struct Du {
    double montant = 0;                     // negative: more was paid or given back than is due
    std::string depuis = {};                // the day of the oldest invoice still due, or of what was refunded in excess
    std::int64_t factures = 0, echues = 0;  // still due, and those whose day has passed
    double credit = 0;                      // what pays the oldest of them already
    double rendu = 0;                       // what was refunded beyond a credit, and is in the amount too
};
/// One party. His credit settles his oldest invoices first: what he paid in advance, and what credit notes and returns that name
/// no invoice have to give back.
Du de(DatabaseWorker& db, tiers_model::Type type, const Value& id);

/// What people read of it: "Doit 150 000 FCFA depuis le 03/05/2026", and "3 factures, dont 1 échue".
struct Phrase {
    std::string phrase, detail;
};
Phrase en_clair(tiers_model::Type type, const Du& du);
/// Of a credit: "avances et avoirs de 5 000 FCFA déjà déduits".
std::string deja_deduits(const Du& du);

/// The amount alone, for the rows of a list, by their key; of everybody without `tiers`. Who owes nothing and is owed nothing is
/// not in it.
std::map<std::int64_t, double> de_tous(DatabaseWorker& db, tiers_model::Type type, const std::vector<std::int64_t>& tiers = {});
/// What makes the amount of one party, the oldest first: the documents that still owe something, and the payments that settle
/// nothing yet. `type_document` (of a payment: none, but `type_reglement`, `id` and `notes`), `numero`, `jour`, `echeance`,
/// `total`, `regle` and `du`, negative for what lowers it.
std::vector<Row> pieces(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers);
/// What stands on account beside the invoices, of everybody or of one party: a credit, or what was refunded beyond it, negative.
std::map<std::int64_t, double> sans_facture(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers = 0);
/// Since when those who were refunded beyond their credit owe it: of `sans_facture`, the negative ones. Their last refunds, back
/// to the one that makes that much.
std::map<std::int64_t, std::string> rendus_depuis(DatabaseWorker& db, tiers_model::Type type,
                                                  std::map<std::int64_t, double> rendus);
/// The credits alone.
std::map<std::int64_t, double> credits(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers = 0);
/// That of one party; 0 without any.
double credit(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers);

/// Adds up what refunds gave back of what was owed, once for each: all of them are asked about whenever somebody's debts are.
/// Those of an old base, and the latest. For as long as `continuer` says.
void additionner_rendus(DatabaseWorker& db, const std::function<bool()>& continuer);

/// What a document still owes, in SQL, in coins that exist: it is paid with them, and ledgers count them. `alias` names
/// `entetes_documents` in the query.
std::string restant(DatabaseWorker& db, std::string_view alias);

}  // namespace dettes

/*
 * Works out what customers and suppliers owe, or are owed, by setting two sides against each
 * other: documents with something left to pay, and payments with something left to settle. `dues`
 * and `avances` select these two sides with SQL on `d`, and the public functions net them for one
 * party, for many at once, line by line, or keep the credit alone. A credit above zero is in the
 * party's favour; below zero, it was refunded more than it had. `additionner_rendus` stores sums
 * in `reglements` that `avance` otherwise computes in each query.
 */
#include "modules/dettes.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "db/acte_libre.h"
#include "db/marques.h"
#include "db/par_index.h"
#include "modules/devise.h"
#include "modules/documents_model.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "modules/types_documents.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace dettes {

namespace {

/// Parties of one type, on `d`.
const std::string TOUS = "d.tiers_type = ?";
/// The same, found by what is unpaid, not by the index of all that they ever had.
const std::string TOUS_PAR_LEURS_DUS = sans_index("d.tiers_type") + " = ?";

/// Their documents that still owe something, as a condition on `d`.
tiers_model::Selection dues(tiers_model::Type type, const std::string& qui, const Params& tiers) {
    // What is unpaid is found by its type: that of the other side isn't even looked at.
    std::string d_en_face;
    for (const std::string& code : types_documents::commerciaux())
        if (type == tiers_model::CLIENT ? types_documents::est_achat(code) : types_documents::est_vente(code))
            d_en_face += (d_en_face.empty() ? "'" : ", '") + code + "'";
    // The markers come in a fixed order: the party type, then the parties, then the `sens`. So
    // `qui` must begin with the type's marker and hold one for each of `tiers`, as the values are
    // bound by position below.
    tiers_model::Selection s{qui + " AND d.sens = ? AND " + reste_a_payer::condition("d") +
                                 " AND d.type_document IN (SELECT code FROM types_documents WHERE accept_payment = 1 AND code"
                                 " NOT IN (" +
                                 d_en_face + "))",
                             {tiers_model::nom(type)}};
    s.valeurs.insert(s.valeurs.end(), tiers.begin(), tiers.end());
    s.valeurs.emplace_back(nom_sens(type == tiers_model::CLIENT ? Sens::VENTE : Sens::ACHAT));
    return s;
}

/// The way that payments of a party `d` usually go.
const std::string SENS = "CASE d.tiers_type WHEN 'CLIENT' THEN 'ENCAISSEMENT' ELSE 'DECAISSEMENT' END";
/// What a refund `numero` gave back of what was owed.
std::string parts(DatabaseWorker& db, const std::string& numero) {
    // `numero` is an SQL expression, such as a column of the outer query, not a value. Each share
    // is rounded before the sum, and a refund without shares gives 0 rather than NULL, which would
    // wipe out the subtraction in `avance`.
    return "COALESCE((SELECT SUM(" + Devise(db).arrondir_sql("a.montant_affecte") +
           ") FROM affectations_reglements a WHERE a.reglement_numero = " + numero + "), 0)";
}
/// What a payment `d` has left to settle; a refund that gave back nothing that was owed is due again.
std::string avance(DatabaseWorker& db) {
    // The sign tells the two cases apart. A payment in the usual direction counts for what is
    // still available, a refund for minus what it gave back beyond its shares: 100 refunded with
    // 30 of shares gives 30 - 100 = -70. The stored `montant_rendu` spares the subquery once it is
    // filled in.
    return "CASE WHEN d.sens = " + SENS + " THEN d.montant_disponible ELSE COALESCE(d.montant_rendu, " + parts(db, "d.numero") +
           ") - d.montant END";
}

/// Not shared out whole, as nearly all payments are: as `idx_reglements_ouverts` has it, to the letter.
const std::string PAS_PARTAGES = "d.statut <> 'AFFECTE' OR d.sens <> " + SENS + " AND COALESCE(d.montant_rendu, -1) <> d.montant";
/// The payments that may have some left, as a condition on `d`.
std::string ouverts(const std::string& qui) {
    // `PAS_PARTAGES` has a bare OR, so it needs these parentheses: without them, its second half
    // would escape the party and the status.
    return qui + " AND d.statut NOT IN ('ANNULE', 'REFUSE') AND (" + PAS_PARTAGES + ")";
}

/// Rows of `tiers_id` and `avance`.
std::vector<Row> avances(DatabaseWorker& db, tiers_model::Type type, const std::string& qui, const Params& tiers) {
    Params valeurs{tiers_model::nom(type)};
    valeurs.insert(valeurs.end(), tiers.begin(), tiers.end());
    std::string ceux_ci = ouverts(qui);
    // Only when no party is named: the condition is then rebuilt from scratch and `qui` is
    // dropped. It has two markers for the type, hence the value added a second time.
    if (db.est_firebird() && tiers.empty()) {
        // As that index computes it, to the letter: it has nothing else to find them by.
        ceux_ci = ouverts(TOUS_PAR_LEURS_DUS) + " AND CASE WHEN " + PAS_PARTAGES + " THEN d.tiers_type END = ?";
        valeurs.emplace_back(tiers_model::nom(type));
    }
    // MySQL would rather read all payments by their party, row by row. The others find that index by themselves.
    const std::string reglements = db.est_mysql() ? par_index(db, "reglements d", "idx_reglements_ouverts") : "reglements d";
    return db.fetch_all(
        "SELECT d.tiers_id, SUM(" + avance(db) + ") AS avance FROM " + reglements + " WHERE " + ceux_ci + " GROUP BY d.tiers_id",
        valeurs);
}

// A document without a due date is due on its own day.
constexpr const char* ECHEANCE = "COALESCE(d.date_echeance, d.date_document)";

}  // namespace

// Gives a piece of SQL, not an amount. The rounding is done row by row, before any SUM, so that
// totals agree with the lines shown.
std::string restant(DatabaseWorker& db, std::string_view alias) {
    return Devise(db).arrondir_sql(std::string(alias) + ".montant_restant");
}

// One query sums the invoices and what is to be given back, then the advances join the latter as a
// single credit. With invoices of 100, a credit note of 20 and an advance of 10, `credit` is 30
// and `montant` 70. If refunds bring the credit to -20 instead, `montant` is 120, `credit` 0 and
// `rendu` 20.
Du de(DatabaseWorker& db, tiers_model::Type type, const Value& id) {
    const std::string qui = TOUS + " AND d.tiers_id = ?", jour = aujourdhui();
    const auto [condition, valeurs] = dues(type, qui, {id});
    const std::string rend = "d.type_document IN (" + reste_a_payer::types_qui_rendent() + ")";
    // Today's date goes first, since its marker stands in the SELECT list, ahead of those of the
    // condition. The second query below has no such marker and takes `valeurs` alone.
    Params avec_jour{jour};
    avec_jour.insert(avec_jour.end(), valeurs.begin(), valeurs.end());
    const std::string reste = restant(db, "d");
    // Aggregates without GROUP BY give one row even when nothing matches, so there is a value to
    // take.
    const Row sommes =
        db.fetch_one("SELECT SUM(CASE WHEN " + rend + " THEN " + reste + " ELSE 0 END) AS a_rendre, SUM(CASE WHEN " + rend +
                         " THEN 0 ELSE " + reste + " END) AS du, SUM(CASE WHEN " + rend +
                         " THEN 0 ELSE 1 END) AS factures, SUM(CASE WHEN NOT " + rend + " AND " + ECHEANCE +
                         " < ? THEN 1 ELSE 0 END) AS echues, MIN(CASE WHEN " + rend +
                         " THEN NULL ELSE d.date_document END) AS depuis FROM entetes_documents d WHERE " + condition,
                     avec_jour)
            .value();
    double credit = sommes.reel("a_rendre");
    for (const Row& avance : avances(db, type, qui, {id})) credit += avance.reel("avance");
    Du du{.montant = arrondi(sommes.reel("du") - credit, 2),
          .depuis = sommes.texte("depuis"),
          .factures = sommes.entier("factures"),
          .echues = sommes.entier("echues"),
          .credit = arrondi(std::max(0.0, credit), 2),
          .rendu = arrondi(std::max(0.0, -credit), 2)};
    // With no invoice, a debt can only come from a negative credit, and the date has to be looked
    // for among the refunds.
    if (du.montant > 0 && !du.factures)  // he was given back more than that
        du.depuis = rendus_depuis(db, type, {{id.entier(), credit}})[id.entier()];
    if (credit <= DEMI_CENTIME || !du.factures) return du;
    // The invoices that the credit covers, the oldest, are due no longer.
    du.depuis.clear();
    double couvert = 0;
    // Oldest first, with the id to settle equal dates: the credit is used up in that order. For a
    // credit of 150 and invoices of 100, 80 and 50, the first is covered (100) and the second
    // isn't (180), so `depuis` is the date of the second and two invoices remain. If the credit
    // covers them all, `depuis` stays empty.
    db.parcourir("SELECT d.date_document, " + std::string(ECHEANCE) + " AS echeance, " + reste +
                     " AS restant FROM entetes_documents d WHERE " + condition + " AND NOT " + rend +
                     " ORDER BY d.date_document, d.id",
                 valeurs, [&](const Row& facture) {
                     couvert += facture.reel("restant");
                     // An invoice covered only in part still counts whole among `factures` and
                     // `echues`; reading stops there, as the later ones are untouched.
                     if (couvert - credit > DEMI_CENTIME) {
                         du.depuis = facture.texte("date_document");
                         return false;
                     }
                     --du.factures;
                     // Takes off one if the invoice was late, by the same strict test as in the
                     // query: what is due today isn't late yet.
                     du.echues -= facture.texte("echeance").substr(0, 10) < jour;
                     return true;
                 });
    return du;
}

// An empty `tiers` means every party of the type. In the result, a negative amount is a credit of
// the party, and those whose two sides cancel out are left out.
std::map<std::int64_t, double> de_tous(DatabaseWorker& db, tiers_model::Type type, const std::vector<std::int64_t>& tiers) {
    const std::string eux = tiers.empty() ? TOUS : TOUS + " AND d.tiers_id IN (" + marques(tiers.size()) + ")";
    const Params cles(tiers.begin(), tiers.end());
    std::string pieces = "entetes_documents d", qui = eux;
    if (db.est_mysql()) {
        // An index holds all of this: untold, it would fetch each document that is unpaid.
        pieces = par_index(db, pieces, "idx_entetes_tiers_date");
    } else if (tiers.empty()) {
        // Only the documents use this form; `avances` gets `eux` below and makes its own choice
        // from the empty list.
        qui = TOUS_PAR_LEURS_DUS;
        // Firebird reads the rows behind an index: there, type by type.
        if (db.est_firebird()) pieces = "types_documents t JOIN " + pieces + " ON d.type_document = t.code";
    }
    const auto [condition, valeurs] = dues(type, qui, cles);
    std::map<std::int64_t, double> dus;
    for (const Row& row : db.fetch_all("SELECT d.tiers_id, SUM(" + reste_a_payer::signe(restant(db, "d"), "d.type_document") +
                                           ") AS du FROM " + pieces + " WHERE " + condition + " GROUP BY d.tiers_id",
                                       valeurs))
        dus[row.entier("tiers_id")] += row.reel("du");
    // Also creates an entry for a party that has advances but no unpaid document, which then comes
    // out negative.
    for (const Row& row : avances(db, type, eux, cles)) dus[row.entier("tiers_id")] -= row.reel("avance");
    // Rounded before the test, so that the residue of floating-point sums doesn't leave a settled
    // party in the list.
    for (auto& [id, montant] : dus) montant = arrondi(montant, 2);
    std::erase_if(dus, [](const auto& du) { return std::abs(du.second) <= DEMI_CENTIME; });
    return dus;
}

// The lines behind the balance of one party, signed so that their `du` adds up to it: documents
// first, then open payments with the sign turned round.
std::vector<Row> pieces(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers) {
    const std::string qui = TOUS + " AND d.tiers_id = ?";
    const auto [condition, valeurs] = dues(type, qui, {tiers});
    auto rows = db.fetch_all("SELECT d.type_document, d.numero, d.date_document AS jour, " + std::string(ECHEANCE) +
                                 " AS echeance, " + reste_a_payer::signe("d.total_ttc", "d.type_document") + " AS total, " +
                                 reste_a_payer::signe("d.montant_regle", "d.type_document") + " AS regle, " +
                                 reste_a_payer::signe(restant(db, "d"), "d.type_document") +
                                 " AS du FROM entetes_documents d WHERE " + condition + " ORDER BY d.date_document, d.id",
                             valeurs);
    for (Row& r :
         db.fetch_all("SELECT d.type_reglement, d.notes, d.id, d.numero, d.date_reglement AS jour, d.sens, d.montant, " +
                          avance(db) + " AS avance FROM reglements d WHERE " + ouverts(qui) + " ORDER BY d.date_reglement, d.id",
                      {tiers_model::nom(type), tiers})) {
        const double avance = r.reel("avance");
        if (std::abs(avance) <= DEMI_CENTIME) continue;
        // An advance lowers the debt and a refund raises it. A payment of 100 with 40 left gives a
        // `total` of -100 and a `du` of -40; a refund of 50 that gave back nothing owed gives 50
        // and 50.
        r.mettre("total", avance > 0 ? -r.reel("montant") : r.reel("montant")).mettre("du", -avance);
        rows.push_back(std::move(r));
    }
    // Each half is already sorted by day and id, and a stable sort keeps that order: on equal
    // `jour`, documents stay ahead of payments.
    std::ranges::stable_sort(rows, [](const Row& a, const Row& b) { return a["jour"].vue() < b["jour"].vue(); });
    return rows;
}

// Credit notes and advances per party, without taking off the invoices still due. A `tiers` of 0
// means every party. The result may be negative, where refunds exceed the rest; `credits` drops
// those.
std::map<std::int64_t, double> sans_facture(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers) {
    const std::string lui = tiers ? " AND d.tiers_id = ?" : "";
    const Params cle = tiers ? Params{tiers} : Params();
    const auto [condition, valeurs] = dues(type, (tiers ? TOUS : TOUS_PAR_LEURS_DUS) + lui, cle);
    std::map<std::int64_t, double> credits;
    for (const Row& row :
         db.fetch_all("SELECT d.tiers_id, SUM(" + restant(db, "d") + ") AS credit FROM entetes_documents d WHERE " + condition +
                          " AND d.type_document IN (" + reste_a_payer::types_qui_rendent() + ") GROUP BY d.tiers_id",
                      valeurs))
        credits[row.entier("tiers_id")] += row.reel("credit");
    for (const Row& row : avances(db, type, TOUS + lui, cle)) credits[row.entier("tiers_id")] += row.reel("avance");
    std::erase_if(credits, [](const auto& credit) { return std::abs(credit.second) <= DEMI_CENTIME; });
    return credits;
}

// `rendus` holds negative credits by party and is taken by copy, because the walk uses them up.
// Refunds are read newest first until they explain the amount: for -70, with refunds of 50 on 10
// March, 40 on 2 February and 30 in January, the rest goes -70, -20, +20, and the date kept is 2
// February.
std::map<std::int64_t, std::string> rendus_depuis(DatabaseWorker& db, tiers_model::Type type,
                                                  std::map<std::int64_t, double> rendus) {
    std::map<std::int64_t, std::string> depuis;
    if (rendus.empty()) return depuis;
    Params valeurs{tiers_model::nom(type)};
    std::string eux = TOUS;
    // Beyond that size, refunds of the whole type are read. Parties that weren't asked for then
    // enter `rendus` at 0, which fails the test below, so they get no date.
    if (rendus.size() <= 1000) {  // Firebird takes no longer list than 1500
        eux += " AND d.tiers_id IN (" + marques(rendus.size()) + ")";
        for (const auto& [id, _] : rendus) valeurs.emplace_back(id);
    }
    db.parcourir("SELECT d.tiers_id, d.date_reglement, " + avance(db) + " AS avance FROM reglements d WHERE " + ouverts(eux) +
                     " AND d.sens <> " + SENS + " ORDER BY d.date_reglement DESC, d.id DESC",
                 valeurs, [&](const Row& r) {
                     double& reste = rendus[r.entier("tiers_id")];
                     if (reste < -DEMI_CENTIME && r.reel("avance") < -DEMI_CENTIME) {
                         // Overwrites the newer date found before, so the last one written is the
                         // oldest that is needed.
                         depuis[r.entier("tiers_id")] = r.texte("date_reglement").substr(0, 10);
                         reste -= r.reel("avance");
                     }
                     // Several parties are mixed in this order, so one being done is no reason to
                     // stop reading.
                     return true;
                 });
    return depuis;
}

std::map<std::int64_t, double> credits(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers) {
    auto credits = sans_facture(db, type, tiers);
    std::erase_if(credits, [](const auto& credit) { return credit.second < 0; });
    return credits;
}

double credit(DatabaseWorker& db, tiers_model::Type type, std::int64_t tiers) {
    // A party without credit isn't in the map, and `[]` then gives 0.
    return credits(db, type, tiers)[tiers];
}

// Can be stopped and run again: `continuer` is asked before each batch, and what wasn't reached
// keeps its NULL, by which the next run finds it. Until then, `avance` computes the same sum
// itself.
void additionner_rendus(DatabaseWorker& db, const std::function<bool()>& continuer) {
    constexpr std::size_t ENSEMBLE = 20;  // whoever sells writes in between
    const ActeLibre acte;
    for (const char* type : {"CLIENT", "FOURNISSEUR"}) {
        // An old disk looks for their shares here, while nobody waits for it.
        const auto rendus =
            db.fetch_all("SELECT d.numero, " + parts(db, "d.numero") + " AS rendu FROM reglements d WHERE " + TOUS + " AND (" +
                             PAS_PARTAGES + ") AND d.sens <> " + SENS + " AND d.montant_rendu IS NULL",
                         {type});
        std::vector<Params> numeros;
        for (const Row& rendu : rendus) {
            numeros.push_back({rendu["numero"]});
            // Fills the batch up to 20, but lets the last one go as it is: 45 refunds make batches
            // of 20, 20 and 5.
            if (numeros.size() < ENSEMBLE && &rendu != &rendus.back()) continue;
            if (!continuer()) return;
            // The sum is computed again here rather than taken from the rows read above, as shares
            // may have changed since. The NULL test leaves alone a sum that was written meanwhile.
            db.execute_many("UPDATE reglements SET montant_rendu = " + parts(db, "reglements.numero") +
                                " WHERE numero = ? AND montant_rendu IS NULL",
                            numeros);
            numeros.clear();
        }
    }
}

std::string deja_deduits(const Du& du) {
    return tr("avances et avoirs de {montant} déjà déduits", {{"montant", affichage::argent(du.credit)}});
}

// The choice rests on `depuis`, not on the amount: `de` leaves it empty once no debt remains. A
// negative `montant` is then shown as a credit, without its sign.
Phrase en_clair(tiers_model::Type type, const Du& du) {
    const bool client = type == tiers_model::CLIENT;
    const ChampsTr champs = {{"montant", affichage::argent(std::abs(du.montant))}, {"date", fmt_date(du.depuis)}};
    Phrase p;
    if (!du.depuis.empty()) {
        p.phrase =
            tr(client ? a_traduire("Doit {montant} depuis le {date}") : a_traduire("À lui payer : {montant} depuis le {date}"),
               champs);
        if (du.factures == 1)
            p.detail = du.echues ? tr("1 facture échue") : tr("1 facture");
        else if (du.factures)
            p.detail =
                tr("{n} factures", {{"n", du.factures}}) + (du.echues == 0   ? ""
                                                            : du.echues == 1 ? ", " + tr("dont 1 échue")
                                                                             : ", " + tr("dont {n} échues", {{"n", du.echues}}));
        if (du.credit > DEMI_CENTIME) p.detail += " · " + deja_deduits(du);
        // This may be the whole detail, when the debt comes from refunds alone and there is no
        // invoice; hence the test before the separator.
        if (du.rendu > DEMI_CENTIME)
            p.detail += (p.detail.empty() ? "" : " · ") +
                        tr("dont {montant} remboursés en trop", {{"montant", affichage::argent(du.rendu)}});
    } else if (du.montant < 0) {
        p.phrase = tr(client ? a_traduire("Ne doit rien : il lui reste un crédit de {montant}")
                             : a_traduire("Rien à lui payer : il nous reste un crédit de {montant}"),
                      champs);
    } else {
        p.phrase = client ? tr("Ne doit rien") : tr("Rien à lui payer");
    }
    return p;
}

}  // namespace dettes

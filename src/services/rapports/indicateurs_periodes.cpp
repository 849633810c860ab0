/*
 * Adds up invoices, till tickets, payments, expenses and taxes, for a whole period or for each of
 * its months. Most monthly figures go through lire(), which takes a table, its sums and a function
 * that writes the condition for a given period, and returns rows keyed by month. Tickets that no
 * invoice covers are held apart from the documents, so the public functions add them afterwards
 * and then turn the months round to put the latest first. One shared condition decides which
 * payments count; the owner's money that it leaves out is reported by autre_argent() instead. The
 * tax functions start from a narrower set of documents, the final ones.
 */
#include "services/rapports/indicateurs_periodes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/compta_model.h"
#include "modules/devise.h"
#include "modules/reglements_model.h"
#include "modules/reste_a_payer.h"
#include "services/caisse/tickets_service.h"
#include "services/droits/salaires.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace indicateurs {

using namespace documents_comptes;

namespace {

/// `champs`, the first of them a sum, by the months of `date`, or for the whole period when that is empty. `choisir` gives the
/// rows of a period.
template <typename Choisir>
std::map<std::string, Row> lire(DatabaseWorker& db, const std::string& table, const std::string& date, const std::string& champs,
                                const Periode& periode, Choisir choisir) {
    // Filled in one of three ways: one row under the empty key for a whole period, one grouped
    // query, or one query per month. All three pass through `ranger`, so callers see the same
    // shape.
    std::map<std::string, Row> sommes;
    // The month is selected first, which makes the first sum of `champs` column 1, the one that
    // `ranger` tests.
    const auto demander = [&](const std::string& mois, const std::string& groupe, const Condition& c) {
        return db.fetch_all("SELECT " + mois + " AS mois, " + champs + " FROM " + table + " WHERE " + c.sql + groupe, c.valeurs);
    };
    const auto ranger = [&](Row r) {
        // A sum without GROUP BY returns a row even when nothing matched, with null in it. Such
        // months are dropped, as a grouped query would not have returned them either. The row for
        // a whole period is kept regardless, since callers look it up under the empty key.
        if (date.empty() || !(r.est_vide("mois") || r.valeur(1).est_null())) sommes[r.texte("mois")] = std::move(r);
    };
    const auto mois = mois_entre(periode.debut, periode.fin);
    if (date.empty()) {
        for (Row& r : demander("''", "", choisir(periode))) ranger(std::move(r));
    } else if (!db.est_sqlite() || mois.empty()) {
        // Also the path on SQLite when the period yields no list of months to ask for one by one.
        const std::string groupe = db.date_key_expr(date);
        for (Row& r : demander(groupe, " GROUP BY " + groupe, choisir(periode))) ranger(std::move(r));
    } else {
        // It would sort all rows to group them, which takes longer than their sums: each month is asked for by itself.
        for (const auto& m : mois) {
            // Each month is clipped to the period. From 15 January to 10 March, January is read
            // from the 15th to the 31st, February whole, and March from the 1st to the 10th. Going
            // one month on and one day back finds the last day, whatever the length of the month.
            // The texts can be compared because they begin with the year.
            const Date premier = Date::lire(m + "-01").value();
            for (Row& r : demander("''", "",
                                   choisir({std::max(periode.debut, premier.texte()),
                                            std::min(periode.fin, premier.plus_mois(1).plus_jours(-1).texte())})))
                ranger(std::move(r.mettre("mois", m)));
        }
    }
    return sommes;
}

// An empty date column is what tells lire() to sum the whole period.
std::map<std::string, Row> factures(DatabaseWorker& db, Sens sens, const Periode& periode, bool par_mois) {
    return lire(db, "entetes_documents e", par_mois ? "e.date_document" : "", "SUM(" + montant("e.total_ttc") + ") AS total",
                periode, [&](const Periode& p) { return documents(sens, p); });
}

// Uses the same DEPENSE_COMPTE condition as the totals by category, so both count the same
// expenses.
std::map<std::string, Row> depensees(DatabaseWorker& db, const Periode& periode, bool par_mois) {
    return lire(db, "depenses d", par_mois ? "d.date_depense" : "", "SUM(d.montant_ttc) AS total", periode,
                [](const Periode& p) { return Condition{indicateurs::DEPENSE_COMPTE}.dans("d.date_depense", p); });
}

// One pass over the payments gives both directions, as amounts and as numbers. The ELSE 0 matters:
// `encaisse`, the first sum, is null just when no payment matched, so a month that had nothing but
// outgoing payments gets 0 there and isn't dropped by lire().
std::map<std::string, Row> flux(DatabaseWorker& db, const Periode& periode, std::string_view tiers, bool par_mois) {
    // The text ends with "AS ", and the caller completes it with the column's name.
    const auto du_sens = [](const char* sens, const std::string& quoi) {
        return "SUM(CASE WHEN r.sens = '" + std::string(sens) + "' THEN " + quoi + " ELSE 0 END) AS ";
    };
    using namespace reglements_model;
    return lire(db, "reglements r", par_mois ? "r.date_reglement" : "",
                du_sens(SENS_ENTREE, "r.montant") + "encaisse, " + du_sens(SENS_ENTREE, "1") + "nb_enc, " +
                    du_sens(SENS_SORTIE, "r.montant") + "decaisse, " + du_sens(SENS_SORTIE, "1") + "nb_dec",
                periode, [&](const Periode& p) { return reglements(db, p, tiers); });
}

tickets_service::Periode des_tickets(const Periode& periode, std::string_view client = {}) {
    return {periode.debut, periode.fin, std::string(client)};
}

/// The latest month first.
std::vector<Row> derniers_d_abord(std::map<std::string, Row> mois) {
    // The map is sorted by keys that begin with the year, so it is walked backwards. It was taken
    // by value, which lets the rows be moved out.
    std::vector<Row> rows;
    for (auto m = mois.rbegin(); m != mois.rend(); ++m) rows.push_back(std::move(m->second));
    return rows;
}

}  // namespace

// Leaves out payments tied to a treasury operation; autre_argent() picks up exactly those with the
// opposite test, so a change here has to be made there too. The query that uses it must name the
// table `r`.
std::string reglement_compte() {
    return reglements_model::ARGENT + " AND r.numero NOT IN (SELECT o.reglement_numero FROM operations_tresorerie o)";
}

// A search by name also adds the condition from `salaires`, which a total without a name doesn't
// have. The total can therefore hold payments that no search by name returns.
Condition reglements(DatabaseWorker& db, const Periode& periode, std::string_view tiers) {
    Condition c{reglement_compte()};
    if (!tiers.empty()) c.et(salaires::lisibles("r"));
    return c.dans("r.date_reglement", periode).cherche(db, tiers, {"r.tiers_nom"});
}

// Tickets count as sold and as received at once. With 1000 invoiced, 200 of tickets and 700 of
// payments received, `ventes` is 1200 and `encaisse` 900.
TotauxPeriode totaux_periode(DatabaseWorker& db, const Periode& periode) {
    const double tickets = tickets_service::non_facturees(db, des_tickets(periode)).total_ttc;
    // Copied out, because the map it comes from is gone at the end of the statement.
    const Row argent = flux(db, periode, {}, false)[""];
    return {.ventes = factures(db, Sens::VENTE, periode, false)[""].reel("total") + tickets,
            .achats = factures(db, Sens::ACHAT, periode, false)[""].reel("total"),
            .depenses = depensees(db, periode, false)[""].reel("total"),
            .encaisse = argent.reel("encaisse") + tickets,
            .decaisse = argent.reel("decaisse")};
}

std::vector<Row> resultat_par_mois(DatabaseWorker& db, const Periode& periode) {
    // Each source adds to its own field, so a month known to just one of them still gets a full
    // row with zeros elsewhere. A month that none of them knows is missing from the result.
    std::map<std::string, TotauxPeriode> mois;
    for (const auto& [m, r] : factures(db, Sens::VENTE, periode, true)) mois[m].ventes += r.reel("total");
    for (const auto& [m, r] : factures(db, Sens::ACHAT, periode, true)) mois[m].achats += r.reel("total");
    for (const auto& [m, r] : depensees(db, periode, true)) mois[m].depenses += r.reel("total");
    for (const auto& [m, t] : tickets_service::non_facturees_par_mois(db, des_tickets(periode))) mois[m].ventes += t.total_ttc;
    std::map<std::string, Row> rows;
    // The result comes from the same resultat() that serves a whole period, so months and period
    // share one formula.
    for (const auto& [m, t] : mois)
        rows[m] = {{"mois", m}, {"ventes", t.ventes}, {"achats", t.achats}, {"depenses", t.depenses}, {"resultat", t.resultat()}};
    return derniers_d_abord(std::move(rows));
}

std::vector<Row> recettes_par_mois(DatabaseWorker& db, const Periode& periode, std::string_view tiers) {
    auto mois = flux(db, periode, tiers, true);
    // Adds the tickets to the months of payments. A month with 500 from 3 payments and 120 from 4
    // tickets ends with 620 and 7. try_emplace leaves an existing row alone and creates one with
    // zeros for a month that had tickets but no payment.
    for (const auto& [m, t] : tickets_service::non_facturees_par_mois(db, des_tickets(periode, tiers))) {
        Row& r = mois.try_emplace(m, Row{{"mois", m}, {"encaisse", 0.0}, {"nb_enc", 0}, {"decaisse", 0.0}, {"nb_dec", 0}})
                     .first->second;
        r.mettre("encaisse", r.reel("encaisse") + t.total_ttc).mettre("nb_enc", r.entier("nb_enc") + t.nombre);
    }
    // Has to follow the tickets, or the balance would miss them.
    for (auto& [_, r] : mois) r.mettre("solde", r.reel("encaisse") - r.reel("decaisse"));
    return derniers_d_abord(std::move(mois));
}

// Amounts received by payment mode; outgoing payments are filtered out, not deducted. Each source
// fills `en_caisse` its own way, 0 for a payment and the amount for a ticket, so the second sum
// shows how much of the first came through the till. Card payments of 300 and card tickets of 50
// give 350 and 50.
std::vector<Row> recettes_par_mode(DatabaseWorker& db, const Periode& periode) {
    const Condition c = reglements(db, periode).et("r.sens = ?", {reglements_model::SENS_ENTREE});
    std::string recus = "SELECT r.mode_paiement_code AS code, r.montant, 0 AS en_caisse FROM reglements r WHERE " + c.sql;
    Params valeurs = c.valeurs;
    // tickets() may return nothing; the payments then stand alone.
    if (const auto t = tickets(db, periode)) {
        recus +=
            " UNION ALL SELECT p.mode_paiement_code, p.montant, p.montant FROM tickets_pos t JOIN paiements_tickets_pos p ON"
            " p.ticket_id = t.id WHERE " +
            t->sql;
        // The tickets' text follows the payments' in the UNION, so their values do as well.
        valeurs.insert(valeurs.end(), t->valeurs.begin(), t->valeurs.end());
    }
    // The plain JOIN leaves out amounts whose code matches no payment mode. The largest sum comes
    // first, then the label decides.
    return db.fetch_all("SELECT x.code, m.libelle, SUM(x.montant) AS encaisse, SUM(x.en_caisse) AS en_caisse FROM (" + recus +
                            ") x JOIN modes_paiement m ON m.code = x.code GROUP BY x.code, m.libelle ORDER BY 3 DESC, 2",
                        valeurs);
}

double paye(DatabaseWorker& db, Sens sens, std::int64_t tiers_id, const Periode& periode) {
    // The id needs the type beside it: clients and suppliers are numbered in separate tables, so
    // the same id can exist in both.
    const Condition c =
        reglements(db, periode)
            .et("r.tiers_type = ? AND r.tiers_id = ?", {sens == Sens::VENTE ? "CLIENT" : "FOURNISSEUR", tiers_id});
    const double recu =
        db.fetch_scalar(
              "SELECT SUM(CASE r.sens WHEN 'ENCAISSEMENT' THEN r.montant ELSE -r.montant END) FROM reglements r WHERE " + c.sql,
              c.valeurs)
            .reel();
    // The sum counts incoming money as positive. For a supplier who was paid 500 and gave back 50
    // it is -450, so the sign is turned to return 450.
    if (sens == Sens::ACHAT) return -recu;
    // A ticket is taken as paid in full at the till, so its total counts as money received from
    // the client.
    const auto t = tickets(db, periode, PerimetreVentes::TOUT, tiers_id);
    return recu + (t ? db.fetch_scalar("SELECT SUM(t.total_ttc) FROM tickets_pos t WHERE " + t->sql, t->valeurs).reel() : 0);
}

std::optional<Row> dernier_paiement(DatabaseWorker& db, Sens sens, std::int64_t tiers_id) {
    const bool client = sens == Sens::VENTE;
    // Looks in one direction only, from the client or to the supplier, so a refund is never taken
    // for the last payment.
    const Condition c =
        reglements(db, {}).et("r.tiers_type = ? AND r.tiers_id = ? AND r.sens = ?",
                              {client ? "CLIENT" : "FOURNISSEUR", tiers_id, client ? "ENCAISSEMENT" : "DECAISSEMENT"});
    // Payments of the same day are told apart by id, the highest first.
    auto dernier = db.fetch_one("SELECT r.date_reglement AS jour, r.montant FROM reglements r WHERE " + c.sql +
                                    " ORDER BY r.date_reglement DESC, r.id DESC",
                                c.valeurs);
    const auto t = client ? tickets(db, {}, PerimetreVentes::TOUT, tiers_id) : std::nullopt;
    if (!t) return dernier;
    const auto ticket = db.fetch_one("SELECT t.date_ticket AS jour, t.total_ttc AS montant FROM tickets_pos t WHERE " + t->sql +
                                         " ORDER BY t.date_ticket DESC, t.id DESC",
                                     t->valeurs);
    // The ticket wins when there is no payment or when its day is later as text; on equal text the
    // payment is kept. With neither, the empty result is returned.
    return ticket && (!dernier || ticket->texte("jour") > dernier->texte("jour")) ? ticket : dernier;
}

// Applies the signs of paye() to all clients in one query: a refund lowers what the client paid.
std::vector<Row> paye_par_client(DatabaseWorker& db, const Periode& periode) {
    const Condition c = reglements(db, periode).et("r.tiers_type = 'CLIENT'");
    std::string payes =
        "SELECT r.tiers_id AS client, CASE r.sens WHEN 'ENCAISSEMENT' THEN r.montant ELSE -r.montant END AS montant FROM"
        " reglements r WHERE " +
        c.sql;
    Params valeurs = c.valeurs;
    if (const auto t = tickets(db, periode)) {
        payes += " UNION ALL SELECT " + CLIENT_DU_TICKET + ", t.total_ttc FROM tickets_pos t WHERE " + t->sql;
        valeurs.insert(valeurs.end(), t->valeurs.begin(), t->valeurs.end());
    }
    // Clients whose refunds reach or exceed their payments are left out: 100 received and 100
    // given back sum to 0. Amounts that match no client fall out with the JOIN, so the list can
    // add up to less than the period's receipts.
    return db.fetch_all("SELECT c.code, c.raison_sociale AS nom, SUM(x.montant) AS encaisse FROM (" + payes +
                            ") x JOIN clients c ON c.id = x.client GROUP BY c.code, c.raison_sociale HAVING SUM(x.montant) > 0"
                            " ORDER BY 3 DESC, 2",
                        valeurs);
}

// Names the parts that matter and joins them. The absolute value keeps negative amounts, such as a
// drawer found short, while amounts that don't exceed DEMI_CENTIME in either direction are dropped
// as rounding residue. With nothing left the text is empty, which remarque() relies on.
std::string AutreArgent::detail() const {
    std::vector<std::string> parts;
    for (const auto& [texte, montant] : {std::pair{a_traduire("saisi à la main dans les caisses {montant}"), a_la_main},
                                         {a_traduire("comptages et fonds de caisse {montant}"), comptages},
                                         {a_traduire("apports et retraits du propriétaire {montant}"), proprietaire}})
        if (std::abs(montant) > DEMI_CENTIME) parts.push_back(tr(texte, {{"montant", affichage::argent(montant)}}));
    return joindre(parts, ", ");
}

// `solde` is the balance that the caller already shows; the sentence adds the other money to it to
// give the change in all.
std::string AutreArgent::remarque(double solde) const {
    const std::string quoi = detail();
    return quoi.empty() ? ""
                        : tr("S'y ajoutent : {detail}. En tout, l'argent de l'entreprise a changé de {total}.",
                             {{"detail", quoi}, {"total", affichage::argent(solde + total())}});
}

AutreArgent autre_argent(DatabaseWorker& db, const Periode& periode) {
    const auto somme = [&](const std::string& sql, const Condition& c) { return db.fetch_scalar(sql + c.sql, c.valeurs).reel(); };
    // `comptes` serves just inside `comptages`: its text is embedded there, so it must be declared
    // first and hand over its values, ahead of those for the date of the last count. A session
    // counted in March and again in April belongs to April, and so enters one month, not two.
    const Condition a_la_main = Condition{"m.a_la_main = 1"}.dans("m.date_mouvement", periode),
                    ouvertures = Condition{"s.solde_ouverture <> s.solde_attendu"}.dans("s.date_ouverture", periode),
                    comptes = Condition{"e.type_ecart <> 'OUVERTURE'"}.dans("e.date_constat", periode),
                    // A drawer may be counted again; the last count tells. The sessions of other years aren't even read.
        comptages =
            Condition{"s.id IN (SELECT e.session_caisse_id FROM ecarts_caisse e WHERE " + comptes.sql +
                          ") AND s.solde_reporte <> s.solde_theorique_fermeture",
                      comptes.valeurs}
                .dans(
                    "(SELECT MAX(e.date_constat) FROM ecarts_caisse e WHERE e.session_caisse_id = s.id AND e.type_ecart <>"
                    " 'OUVERTURE')",
                    periode),
                    proprietaire = Condition{reglements_model::ARGENT +
                                             " AND r.numero IN (SELECT o.reglement_numero FROM operations_tresorerie o)"}
                                       .dans("r.date_reglement", periode);
    // Differences are what was found less what was expected. A drawer opened with 90 in place of
    // 100 gives -10, one closed with 505 in place of 500 gives +5, so `comptages` is -5.
    return {
        .a_la_main = somme("SELECT SUM(CASE m.type_mouvement WHEN 'ENTREE' THEN m.montant ELSE -m.montant END)"
                           " FROM mouvements_caisse m WHERE ",
                           a_la_main),
        .comptages = somme("SELECT SUM(s.solde_ouverture - s.solde_attendu) FROM sessions_caisse s WHERE ", ouvertures) +
                     somme("SELECT SUM(s.solde_reporte - s.solde_theorique_fermeture) FROM sessions_caisse s WHERE ", comptages),
        .proprietaire = somme("SELECT SUM(CASE r.sens WHEN 'ENCAISSEMENT' THEN r.montant ELSE -r.montant END)"
                              " FROM reglements r WHERE ",
                              proprietaire)};
}

std::vector<Row> ca_par_mois(DatabaseWorker& db, Sens sens, const Periode& periode, std::string_view tiers) {
    const auto somme = [](const char* colonne, const char* nom) { return "SUM(" + montant(colonne) + ") AS " + nom; };
    // The net amount stands first among the sums, so it is the one lire() tests to tell whether a
    // month has documents.
    auto mois = lire(db, "entetes_documents e", "e.date_document",
                     somme("e.total_net_ht", "ca_ht") + ", " + somme("e.total_ttc", "ca_ttc") + ", " +
                         somme("e.total_taxes", "taxes") + ", SUM(" + FACTURE + ") AS nb, " +
                         somme("e.montant_regle", "encaisse") + ", " + somme("e.montant_restant", "restant"),
                     periode, [&](const Periode& p) { return documents(sens, p).cherche(db, tiers, {"e.tiers_nom"}); });
    // Till tickets are sales, so purchases skip this step.
    if (sens == Sens::VENTE)
        for (const auto& [m, t] : tickets_service::non_facturees_par_mois(db, des_tickets(periode, tiers))) {
            // A month that had tickets but no invoice starts with just its name; the steps below
            // fill in the rest.
            Row& r = mois.try_emplace(m, Row{{"mois", m}}).first->second;
            // A ticket of 100 plus 20 of tax adds 120 to both `ca_ttc` and `encaisse`, since it is
            // paid on the spot. The 0 for `restant` is there so that a month with nothing but
            // tickets has that column too.
            for (const auto& [colonne, montant] : {std::pair{"ca_ht", t.total_ht},
                                                   {"ca_ttc", t.total_ttc},
                                                   {"taxes", t.total_taxes},
                                                   {"encaisse", t.total_ttc},
                                                   {"restant", 0.0}})
                r.mettre(colonne, r.reel(colonne) + montant);
            r.mettre("nb", r.entier("nb") + t.nombre);
        }
    return derniers_d_abord(std::move(mois));
}

// Basis of both the monthly tax and its split by tax, which keeps the two on the same documents.
Condition documents_declares(Sens sens, const Periode& periode) {
    return documents(sens, periode).et(reste_a_payer::finaux("e"));
}
// The counterpart for documents that count but aren't final yet. It lists the types itself because
// it covers sales and purchases together, where documents() takes one direction.
Condition documents_en_attente(const Periode& periode) {
    Condition c{"e.type_document IN ('FACTURE_VENTE', 'AVOIR_FINANCIER', 'RETOUR_VENTE', 'FACTURE_ACHAT', 'RETOUR_ACHAT')"};
    return c.et(reste_a_payer::comptes("e")).et("NOT (" + reste_a_payer::finaux("e") + ")").dans("e.date_document", periode);
}
// Explains why the figures and the accounts may differ. Each sentence appears just when its number
// isn't 0, and with neither the text is empty.
std::string ce_que_les_livres_attendent(DatabaseWorker& db, const Periode& periode) {
    const auto c = documents_en_attente(periode);
    const auto a_valider = db.fetch_scalar("SELECT COUNT(*) FROM entetes_documents e WHERE " + c.sql, c.valeurs).entier();
    const auto tickets = tickets_service::non_facturees(db, {periode.debut, periode.fin}).nombre;
    std::vector<std::string> phrases;
    if (a_valider)
        phrases.push_back(tr("Factures et avoirs qui attendent d'être validés, et n'y comptent pas : {n}.", {{"n", a_valider}}));
    if (tickets)
        phrases.push_back(
            tr("Tickets de caisse compris, que les écritures ne prennent qu'une fois facturés : {n}.", {{"n", tickets}}));
    return joindre(phrases, " ");
}

Condition depenses_declarees(const Periode& periode) {
    // The "d." is glued to the front of the returned text, so that text has to begin with the
    // column's name.
    return Condition{"d." + compta_model::comptabilises("depenses")}.dans("d.date_depense", periode);
}
std::string taxe_declaree(Sens sens) {
    // On sales the whole tax is due. On purchases, the part from taxes that can't be recovered is
    // taken off first: 30 of tax with 10 of that kind leaves 20.
    if (sens == Sens::VENTE) return montant("e.total_taxes");
    // Most companies have no such tax, and read no line.
    return montant(
        "(e.total_taxes - CASE WHEN EXISTS (SELECT 1 FROM types_taxes y WHERE y.est_recuperable = 0) THEN"
        " COALESCE((SELECT SUM(x.montant_taxe) FROM lignes_documents l"
        " JOIN taxes_lignes_documents x ON x.ligne_document_id = l.id JOIN types_taxes y ON y.code = x.taxe_code"
        " WHERE l.document_numero = e.numero AND l.deleted = 0 AND y.est_recuperable = 0), 0) ELSE 0 END)");
}

// Splits the tax by label, so two codes that share a label are added together.
std::string par_taxe(DatabaseWorker& db, const Periode& periode) {
    std::map<std::string, std::pair<double, double>> taxes;  // collected and deducted, by label
    // `depuis` must provide the alias `x`; the tax type is joined here as `y`, which is why the
    // conditions passed in can test `y.est_recuperable`.
    const auto ajouter = [&](const std::string& montant, const std::string& depuis, const Condition& c, bool collectee) {
        for (const Row& r : db.fetch_all("SELECT y.libelle, SUM(" + montant + ") AS total FROM " + depuis +
                                             " JOIN types_taxes y ON y.code = x.taxe_code WHERE " + c.sql + " GROUP BY y.libelle",
                                         c.valeurs)) {
            auto& [recue, payee] = taxes[r.texte("libelle")];
            (collectee ? recue : payee) += r.reel("total");
        }
    };
    // Lines of purchases are limited to recoverable taxes, in keeping with what taxe_declaree()
    // deducts.
    for (const Sens sens : {Sens::VENTE, Sens::ACHAT})
        ajouter(montant("x.montant_taxe"),
                "entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero"
                " JOIN taxes_lignes_documents x ON x.ligne_document_id = l.id",
                documents_declares(sens, periode)
                    .et(sens == Sens::VENTE ? "l.deleted = 0" : "l.deleted = 0 AND y.est_recuperable = 1"),
                sens == Sens::VENTE);
    // Tickets keep their taxes in tables of their own and count as collected.
    if (const auto c = documents_comptes::tickets(db, periode))
        ajouter("x.montant_taxe",
                "tickets_pos t JOIN lignes_tickets_pos k ON k.ticket_id = t.id"
                " JOIN taxes_lignes_tickets_pos x ON x.ligne_ticket_id = k.id",
                *c, true);
    std::vector<std::string> phrases;
    for (const auto& [libelle, montants] : taxes)
        phrases.push_back(
            tr("{taxe} : {collectee} collectés, {deduite} déduits", {{"taxe", tr(libelle)},
                                                                     {"collectee", affichage::montant(montants.first)},
                                                                     {"deduite", affichage::montant(montants.second)}}));
    // With a single tax the split would just repeat the total, so nothing is returned until there
    // are two.
    return phrases.size() > 1 ? joindre(phrases, " · ") + "." : "";
}

std::vector<Row> tva_par_mois(DatabaseWorker& db, const Periode& periode) {
    std::map<std::string, Row> mois;
    // Creates the month on first use and works out `net` again after each addition, so the order
    // of the sources doesn't matter.
    const auto ajouter = [&](const std::string& m, const char* colonne, double taxes) {
        Row& r = mois.try_emplace(m, Row{{"mois", m}, {"tva_coll", 0.0}, {"tva_ded", 0.0}, {"tva_depenses", 0.0}, {"net", 0.0}})
                     .first->second;
        r.mettre(colonne, r.reel(colonne) + taxes);
        r.mettre("net", r.reel("tva_coll") - r.reel("tva_ded"));
    };
    for (const Sens sens : {Sens::VENTE, Sens::ACHAT})
        for (const auto& [m, r] : lire(db, "entetes_documents e", "e.date_document", "SUM(" + taxe_declaree(sens) + ") AS total",
                                       periode, [&](const Periode& p) { return documents_declares(sens, p); }))
            ajouter(m, sens == Sens::VENTE ? "tva_coll" : "tva_ded", r.reel("total"));
    for (const auto& [m, t] : tickets_service::non_facturees_par_mois(db, des_tickets(periode)))
        ajouter(m, "tva_coll", t.total_taxes);
    for (const auto& [m, r] :
         lire(db, "depenses d", "d.date_depense", "SUM(d.montant_taxe) AS total", periode, depenses_declarees))
        if (r.reel("total") != 0) {
            // Must come before the next line, whose at() throws if the month doesn't exist yet.
            ajouter(m, "tva_ded", r.reel("total"));
            // Shows a part of `tva_ded`, not an amount on top of it. With 200 collected, 50 from
            // purchases and 10 from expenses, `tva_ded` is 60, `tva_depenses` 10 and `net` 140.
            mois.at(m).mettre("tva_depenses", r["total"]);
        }
    return derniers_d_abord(std::move(mois));
}

}  // namespace indicateurs

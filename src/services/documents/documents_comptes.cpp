/*
 * Builds the SQL text and values that decide which documents, tickets and lines count, and with
 * which sign. `Condition` gathers clauses and values in step; `documents` and `tickets` each start
 * one for their side, and `reunir` joins both sides with UNION ALL under the name `v`. The pieces
 * rely on fixed aliases, so a query that uses them must name its tables the same way. Values must
 * stay in the order of the placeholders, those of the documents before those of the tickets.
 */
#include "services/documents/documents_comptes.h"

#include "base/dates.h"
#include "base/textes.h"
#include "db/marques.h"
#include "modules/reste_a_payer.h"
#include "services/societe/modules_optionnels.h"

#include <algorithm>

namespace documents_comptes {

// Text and values grow together at their ends, which keeps placeholders and values aligned.
// `autre` is not put in parentheses, so one with an OR must bring its own, as `cherche` does.
Condition& Condition::et(const std::string& autre, const Params& ses_valeurs) {
    sql += " AND " + autre;
    valeurs.insert(valeurs.end(), ses_valeurs.begin(), ses_valeurs.end());
    return *this;
}

Condition& Condition::dans(const std::string& colonne, const Periode& periode) {
    if (!periode.debut.empty()) et(colonne + " >= ?", {periode.debut.substr(0, 10)});
    // The bound is the day after, left out: an end of 2024-01-31 becomes `< 2024-02-01`, which
    // keeps a time such as 18:30 on the last day. An end that is empty or can't be read sets no
    // bound.
    if (const auto fin = Date::lire(periode.fin)) et(colonne + " < ?", {fin->plus_jours(1).texte()});
    return *this;
}

Condition& Condition::cherche(DatabaseWorker& db, std::string_view texte, const std::vector<std::string>& colonnes) {
    texte = rogner(texte);
    if (texte.empty()) return *this;
    std::vector<std::string> ou;
    // `mot_expr` is handed `valeurs` itself for its values, so the call to `et` below passes none.
    // At least one column is needed, or the parentheses would be empty.
    for (const auto& colonne : colonnes) ou.push_back(db.mot_expr(colonne, texte, valeurs));
    return et("(" + joindre(ou, " OR ") + ")");
}

Condition documents(Sens sens, const Periode& periode, PerimetreVentes perimetre) {
    Condition c{std::string("e.type_document IN (") +
                (sens == Sens::VENTE ? "'FACTURE_VENTE', 'RETOUR_VENTE', 'AVOIR_FINANCIER'" : "'FACTURE_ACHAT', 'RETOUR_ACHAT'") +
                ")"};
    c.et(reste_a_payer::comptes("e")).dans("e.date_document", periode);
    // Without a restriction no clause is added, and the query stays as short as it can be.
    if (perimetre != PerimetreVentes::TOUT) c.et(perimetre_ventes::clause_perimetre(perimetre, "e"));
    return c;
}

std::string montant(const std::string& colonne) {
    return reste_a_payer::signe(colonne, "e.type_document");
}

const std::string FACTURE = "CASE WHEN e.type_document IN ('FACTURE_VENTE', 'FACTURE_ACHAT') THEN 1 ELSE 0 END";
const std::string JOUR_FACTURE = "CASE WHEN e.type_document IN ('FACTURE_VENTE', 'FACTURE_ACHAT') THEN e.date_document END";

const std::string LIGNES = "entetes_documents e JOIN lignes_documents l ON l.document_numero = e.numero";
// "+": lines are found by their document, not by having no parent, as nearly all.
const std::string LIGNE_COMPTE = "l.type_ligne IN ('ARTICLE', 'SERVICE') AND l.deleted = 0 AND +l.ligne_parent_id IS NULL";

// Three crates of 12 give 36 on an invoice, -36 on a return and 0 on a credit note.
const std::string QUANTITE = [] {
    const std::string base = "l.quantite_facturee * COALESCE(NULLIF(l.coefficient_stock, 0), 1)";
    return "CASE WHEN e.type_document = 'AVOIR_FINANCIER' THEN 0 WHEN e.type_document IN ('RETOUR_VENTE', 'RETOUR_ACHAT') THEN "
           "-" +
           base + " ELSE " + base + " END";
}();

namespace {

// Null on returns and credit notes, so that a count of distinct pieces passes over them.
const std::string FACTURE_VENTE = "CASE WHEN e.type_document = 'FACTURE_VENTE' THEN e.id END";

}  // namespace

// MAX keeps the subquery to one value even if several option rows name a client of the counter. A
// ticket whose code matches no client gives null.
const std::string CLIENT_DU_TICKET =
    "CASE WHEN t.client_code IS NULL THEN (SELECT MAX(c.id) FROM clients c JOIN options_logiciel o"
    " ON o.pos_client_comptoir_code = c.code) ELSE (SELECT c.id FROM clients c WHERE c.code = t.client_code) END";
std::optional<Condition> tickets(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre, std::int64_t client,
                                 bool par_article) {
    // Nothing returned means that the ticket side is left out of the query altogether, so callers
    // must test it before they add their UNION.
    if (perimetre == PerimetreVentes::ABONNEMENTS || !modules_optionnels::module_ouvert(db, Module::POS)) return {};
    // The plus leaves the value as it is but turns the column into an expression, so that an index
    // on `facture_numero` doesn't lead the search when articles are named.
    Condition c{std::string("t.statut = 'VALIDE' AND ") + (par_article ? "+" : "") + "t.facture_numero IS NULL"};
    c.dans("t.date_ticket", periode);
    if (client) c.et(CLIENT_DU_TICKET + " = ?", {client});
    return c;
}
const std::string LIGNES_TICKETS = "tickets_pos t JOIN lignes_tickets_pos k ON k.ticket_id = t.id";
const std::string QUANTITE_TICKET = "k.quantite * k.coefficient_stock";

namespace {

/// What a column holds on documents, and on tickets.
struct Colonne {
    std::string_view nom;
    std::string document, ticket;
};

/// `choisies` of these columns, as `v`.
Table reunir(DatabaseWorker& db, const Vendu& quoi, const std::vector<std::string_view>& choisies,
             const std::vector<Colonne>& colonnes, const std::string& documents, Condition documents_choisis,
             const std::string& tickets) {
    std::vector<std::string> des_documents, des_tickets;
    for (const Colonne& c : colonnes) {
        // Columns come out in the order of `colonnes`, not in that of the request, and a name that
        // isn't known is passed over in silence. Both lists grow in the same turn, since UNION ALL
        // matches columns by position and takes their names from the first SELECT.
        if (std::ranges::find(choisies, c.nom) == choisies.end()) continue;
        des_documents.push_back(c.document + " AS " + std::string(c.nom));
        des_tickets.push_back(c.ticket);
    }
    if (quoi.client) documents_choisis.et("e.tiers_id = ?", {quoi.client});
    const Params articles(quoi.articles.begin(), quoi.articles.end());
    const std::string parmi = " IN (" + marques(articles.size()) + ")";
    // This names `l`, and the ticket side names `k`: articles may be given only when the two FROM
    // clauses hold lines.
    if (!articles.empty()) documents_choisis.et("l.article_code" + parmi, articles);
    Table table{"(SELECT " + joindre(des_documents, ", ") + " FROM " + documents + " WHERE " + documents_choisis.sql,
                std::move(documents_choisis.valeurs)};
    // Qualified, because the parameter `tickets` hides the function of that name.
    if (auto t = documents_comptes::tickets(db, quoi.periode, quoi.perimetre, quoi.client, !articles.empty())) {
        if (!articles.empty()) t->et("k.article_code" + parmi, articles);
        // UNION ALL, since two sales with equal columns are still two sales; UNION would merge
        // them and lower the sums.
        table.sql += " UNION ALL SELECT " + joindre(des_tickets, ", ") + " FROM " + tickets + " WHERE " + t->sql;
        table.valeurs.insert(table.valeurs.end(), t->valeurs.begin(), t->valeurs.end());
    }
    table.sql += ") v";
    return table;
}

/// Those that both tables have.
std::vector<Colonne> de_la_piece(DatabaseWorker& db) {
    // Tickets get a negative `piece`, so that ticket 7, as -7, can't be taken for the invoice with
    // id 7. In the depot subquery `k` is the till and hides the ticket line of the same alias
    // outside.
    return {
        {"client", "e.tiers_id", CLIENT_DU_TICKET},
        {"jour", db.date_key_expr("e.date_document", "%Y-%m-%d"), db.date_key_expr("t.date_ticket", "%Y-%m-%d")},
        {"piece", FACTURE_VENTE, "-t.id"},
        {"vendeur", "e.commercial_code", "t.caissier_login"},
        {"depot", "e.depot_code",
         "(SELECT k.depot_code FROM sessions_caisse s JOIN caisses k ON k.id = s.caisse_id WHERE s.id = t.session_caisse_id)"}};
}

}  // namespace

Table lignes_vendues(DatabaseWorker& db, const Vendu& quoi, const std::vector<std::string_view>& colonnes) {
    auto connues = de_la_piece(db);
    connues.insert(
        connues.end(),
        {{"article_code", "l.article_code", "k.article_code"},
         // Read where it is needed alone: the index has all else.
         {"texte", "CASE WHEN l.article_code IS NULL THEN (SELECT x.designation FROM lignes_documents x WHERE x.id = l.id) END",
          "NULL"},
         {"qte", QUANTITE, QUANTITE_TICKET},
         {"ht", montant("l.total_ligne_ht"), "k.total_ligne_ht"},
         {"ttc", montant("l.total_ligne_ttc"), "k.total_ligne_ttc"}});
    // `LIGNE_COMPTE` brings no values, so it can be added without upsetting their order.
    return reunir(db, quoi, colonnes, connues, LIGNES, documents(Sens::VENTE, quoi.periode, quoi.perimetre).et(LIGNE_COMPTE),
                  LIGNES_TICKETS);
}

Table pieces_vendues(DatabaseWorker& db, const Vendu& quoi, const std::vector<std::string_view>& colonnes) {
    auto connues = de_la_piece(db);
    // A ticket counts as paid in full, with nothing left to pay. Its net amount takes off the
    // discount: 100 less 10 gives 90.
    connues.insert(connues.end(), {{"ht", montant("e.total_net_ht"), "t.total_ht - t.total_remise"},
                                   {"ttc", montant("e.total_ttc"), "t.total_ttc"},
                                   {"regle", montant("e.montant_regle"), "t.total_ttc"},
                                   {"restant", montant("e.montant_restant"), "0"}});
    return reunir(db, quoi, colonnes, connues, "entetes_documents e", documents(Sens::VENTE, quoi.periode, quoi.perimetre),
                  "tickets_pos t");
}

Table montants_des_clients(DatabaseWorker& db, const Vendu& quoi) {
    // Of `quoi` only the period and the perimeter apply here; its client and articles are not
    // looked at.
    const Condition factures = documents(Sens::VENTE, quoi.periode, quoi.perimetre);
    Table table{"(SELECT e.tiers_id AS client, SUM(" + montant("e.total_net_ht") + ") AS ht, SUM(" + montant("e.total_ttc") +
                    ") AS ttc FROM entetes_documents e WHERE " + factures.sql + " GROUP BY e.tiers_id",
                factures.valeurs};
    if (const auto t = tickets(db, quoi.periode, quoi.perimetre)) {
        // The inner query keeps the alias `t` and the column `client_code`, so that
        // `CLIENT_DU_TICKET` fits its grouped rows and looks a client up once per code, not once
        // per ticket. Tickets without a code and those with the code of the counter client form
        // two groups with the same id, so readers must still add up the rows of a client.
        table.sql += " UNION ALL SELECT " + CLIENT_DU_TICKET +
                     ", t.ht, t.ttc FROM (SELECT t.client_code, SUM(t.total_ht - t.total_remise) AS ht, SUM(t.total_ttc) AS ttc"
                     " FROM tickets_pos t WHERE " +
                     t->sql + " GROUP BY t.client_code) t";
        table.valeurs.insert(table.valeurs.end(), t->valeurs.begin(), t->valeurs.end());
    }
    table.sql += ") v";
    return table;
}

// As `view_stock_articles` does, for all articles at once.
std::string couts(const std::string& parmi) {
    // Grouped to one row per article, so the join never multiplies the rows of `articles a`. The
    // placeholders of `parmi` stand before those of the query's own WHERE, and so must their
    // values.
    return " LEFT JOIN (SELECT article_code, SUM(quantite_reelle) AS quantite, SUM(valeur_stock) AS valeur,"
           " MAX(prix_moyen_pondere) AS moyen FROM stocks" +
           (parmi.empty() ? "" : " WHERE article_code" + parmi) + " GROUP BY article_code) s ON s.article_code = a.code";
}
const std::string COUTS = couts({});
// Outside kits, a stock of 10 worth 125 costs 12.5 a unit; without a positive quantity and value,
// the highest average of the depots is used, then the purchase price. A kit of 2 parts at 5 and 1
// at 3 costs 13, optional parts left out; with no part to add up the sum is null, and its own
// purchase price is taken.
const std::string COUT =
    // A kit costs what it is made of, whatever somebody once counted of it.
    "CASE WHEN a.type_article = 'COMPOSE' THEN COALESCE((SELECT SUM(x.quantite * COALESCE((SELECT MAX(m.prix_moyen_pondere) FROM"
    " stocks m WHERE m.article_code = x.composant_code AND m.prix_moyen_pondere > 0), b.prix_achat_ht, 0)) FROM"
    " articles_composes x JOIN articles b ON b.code = x.composant_code WHERE x.article_compose_code = a.code AND"
    " x.est_optionnel = 0), a.prix_achat_ht, 0) WHEN s.quantite > 0 AND s.valeur > 0 THEN ROUND(s.valeur / s.quantite, 4)"
    " WHEN s.moyen > 0 THEN s.moyen ELSE COALESCE(a.prix_achat_ht, 0) END";
// The LEFT JOIN gives null for an article without a stock row, which reads as 0 here.
const std::string STOCK = "COALESCE(s.quantite, 0)";

}  // namespace documents_comptes

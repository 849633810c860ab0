#pragma once
// Which documents, tickets and lines make the sales and the purchases, and for how much, in SQL: every figure of this folder, and
// who counts documents elsewhere, puts its query together from these pieces. `e` names `entetes_documents` there, `l`
// `lignes_documents`.
//
// Invoices count from the moment they are saved until they are cancelled; returns and credit notes lower them, whatever they
// name (`modules/reste_a_payer.h`). So do the tickets of the till, each until an invoice carries it.

#include "db/database_worker.h"
#include "modules/documents_model.h"
#include "modules/perimetre_ventes.h"

namespace documents_comptes {

/// Both days included, `YYYY-MM-DD`; empty: no bound.
struct Periode {
    std::string debut = {}, fin = {};

    friend bool operator==(const Periode&, const Periode&) = default;
};

/// Conditions of one query with their values, joined with AND.
struct Condition {
    std::string sql = "1 = 1";
    Params valeurs = {};

    Condition& et(const std::string& autre, const Params& ses_valeurs = {});
    /// A column of dates, with or without time.
    Condition& dans(const std::string& colonne, const Periode& periode);
    /// One of these columns holds what somebody typed; an empty text holds anywhere.
    Condition& cherche(DatabaseWorker& db, std::string_view texte, const std::vector<std::string>& colonnes);
};

/// The documents on `e`.
Condition documents(Sens sens, const Periode& periode, PerimetreVentes perimetre = PerimetreVentes::TOUT);
/// An amount of a header or a line as it counts: negative on returns and credit notes.
std::string montant(const std::string& colonne);
/// 1 for an invoice, 0 for what lowers one: their number is that of invoices.
extern const std::string FACTURE;
/// The day of an invoice, null for what lowers one: a return is neither a sale nor a purchase.
extern const std::string JOUR_FACTURE;

// Lines: `FROM` + LIGNES + " WHERE " + documents(…) + " AND " + LIGNE_COMPTE -------------------------------------------------

extern const std::string LIGNES;
/// Articles and services, not texts. Of a kit its own line alone, as on a ticket: it was sold, and costs what is in it.
extern const std::string LIGNE_COMPTE;
/// In base units, whatever package was sold. A return brings goods back; a credit note gives back money alone.
extern const std::string QUANTITE;

// The tickets of the till on `t`, with their lines on `k` -----------------------------------------------------------------------

extern const std::string CLIENT_DU_TICKET;  // of `t`: his id
/// Those that no invoice carries; nothing where no till is open, and of subscriptions, which are invoiced. `client` is the key of
/// one: who buys without a name does so as the client of the counter, who will carry the invoice. `par_article`: the query names
/// a few articles, by whose lines the tickets are found, not through all that have no invoice.
std::optional<Condition> tickets(DatabaseWorker& db, const Periode& periode, PerimetreVentes perimetre = PerimetreVentes::TOUT,
                                 std::int64_t client = 0, bool par_article = false);
extern const std::string LIGNES_TICKETS;
/// In base units.
extern const std::string QUANTITE_TICKET;

// What was sold, on documents and at the till: `"SELECT … FROM " + table.sql`, which names it `v` ------------------------------

struct Vendu {
    Periode periode = {};
    PerimetreVentes perimetre = PerimetreVentes::TOUT;
    std::int64_t client = 0;
    std::vector<std::string> articles = {};  // their codes: of lines alone
};
struct Table {
    std::string sql;
    Params valeurs;
};
/// A row a line, with the columns that are asked for, since each costs its time at half a million lines: `article_code`, `texte`
/// (of one without article), `qte`, `ht`, `ttc`; and of its document or ticket `client`, `jour`, `vendeur` (an employee's code,
/// or the login of a cashier) and `piece`, which tells them apart and is null for what lowers an invoice.
Table lignes_vendues(DatabaseWorker& db, const Vendu& quoi, const std::vector<std::string_view>& colonnes);
/// A row a document or ticket, the same way: `client`, `jour`, `vendeur`, `piece`, `ht`, `ttc`, `regle`, `restant`.
Table pieces_vendues(DatabaseWorker& db, const Vendu& quoi, const std::vector<std::string_view>& colonnes);

/// The day of a sale there, null for what lowers an invoice.
inline constexpr const char* JOUR_VENTE = "CASE WHEN v.piece IS NOT NULL THEN v.jour END";

/// `ht` and `ttc` of each `client`, added up on each side before they meet: a client has a row for his documents and one for his
/// tickets.
Table montants_des_clients(DatabaseWorker& db, const Vendu& quoi);

// What a base unit costs now: its average cost, else its purchase price; a kit costs what is in it. In a query on `articles a`
// with COUTS after it.
extern const std::string COUTS, COUT;
/// The same for a few articles, without a look at the stock of the others: `parmi` is " IN (?, ?)".
std::string couts(const std::string& parmi);
/// What there is of it in all depots, there too.
extern const std::string STOCK;

}  // namespace documents_comptes

/*
 * Answers what lies behind a figure by querying the records themselves and giving each row an
 * amount and a Cible to open it. Records of several kinds go through Flux, which gathers them with
 * signed amounts, sorts them and totals a single column; documents and lignes keep columns of
 * their own and let meler add the tickets to the document rows. Either way a cible belongs to its
 * row by position alone, so rows and cibles must leave the sort in the same order. du_mois narrows
 * the period beforehand when the figure is that of one month.
 */
#include "services/rapports/pieces_rapports.h"

#include "modules/dettes.h"
#include "modules/reglements_model.h"
#include "services/droits/salaires.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/mise_en_tableau.h"

#include <algorithm>

namespace rapports {

using namespace documents_comptes;

namespace {

// The names are the keys looked up in each row, so both queries of documents must give their
// columns these aliases.
const std::vector<ColonneTableau> DOCUMENTS = {
    {"date_document", a_traduire("Date"), Donnee::DATE, 90}, {"numero", a_traduire("N°"), Donnee::TEXTE, 140},
    {"tiers_nom", a_traduire("Tiers"), Donnee::TEXTE, 200},  {"ht", a_traduire("Montant HT"), Donnee::MONTANT, 110},
    {"taxes", a_traduire("Taxes"), Donnee::MONTANT, 100},    {"ttc", a_traduire("Montant TTC"), Donnee::MONTANT, 110}};
// These keys are the ones that Flux::ajouter writes; a column added here stays empty until it is
// filled there.
const std::vector<ColonneTableau> FLUX = {{"jour", a_traduire("Date"), Donnee::DATE, 90},
                                          {"genre", a_traduire("Type"), Donnee::TEXTE, 130},
                                          {"numero", a_traduire("N°"), Donnee::TEXTE, 140},
                                          {"tiers", a_traduire("Tiers"), Donnee::TEXTE, 200},
                                          {"montant", a_traduire("Montant"), Donnee::MONTANT, 120}};

// Makes one item of a SELECT list: the expression that montant() builds on the column, under the
// name that the table looks up. somme_de("e.total_ttc", "ttc") ends in " AS ttc".
std::string somme_de(const char* colonne, const char* nom) {
    return montant(colonne) + " AS " + nom;
}

/// Rows of FLUX of several sources, the latest first; what leaves counts negative.
struct Flux {
    // Row and cible stay paired until the sort is done, so that neither can lose the other.
    std::vector<std::pair<Row, Cible>> lignes;

    // The amount comes already signed by the caller, and `piece` is read only for its numero. The
    // date is cut to ten characters: "2026-03-05 14:20" becomes "2026-03-05" and ties with a
    // document of that day instead of sorting by its hour.
    void ajouter(const Value& jour, std::string genre, const Row& piece, const Value& tiers, double montant, Cible cible) {
        lignes.push_back({{{"jour", jour.texte().substr(0, 10)},
                           {"genre", std::move(genre)},
                           {"numero", piece["numero"]},
                           {"tiers", tiers},
                           {"montant", montant}},
                          std::move(cible)});
    }
    // Moves the rows out of `lignes`, so it is called once, after the last ajouter and after
    // anything else that has to read them.
    Reponse tableau(std::string titre) {
        // Dates written year first sort correctly as text. The sort is stable, so pieces of one
        // day keep the order in which the sources were added: in resultat documents, then
        // expenses, then tickets.
        std::ranges::stable_sort(lignes,
                                 [](const auto& a, const auto& b) { return a.first["jour"].vue() > b.first["jour"].vue(); });
        std::vector<Row> rows;
        std::vector<Cible> cibles;
        // Splits the pairs into two vectors of one order, which keeps cibles[i] the target of
        // rows[i].
        for (auto& [row, cible] : lignes) rows.push_back(std::move(row)), cibles.push_back(std::move(cible));
        Reponse r = mettre_en_tableau(std::move(titre), FLUX, rows);
        r.cibles = std::move(cibles);
        totaliser(r.tableau, {"montant"});
        return r;
    }
};

void ajouter_tickets(DatabaseWorker& db, Flux& flux, const Periode& periode, const std::string& client,
                     const char* montant = "t.total_ttc") {
    // Without a condition there are no tickets to list, and the flux keeps the rows that it
    // already has.
    auto c = tickets(db, periode);
    if (!c) return;
    c->cherche(db, client, {"t.client_nom"});
    // `montant` is an SQL expression pasted into the query, which lets taxes ask for t.total_taxes
    // where the others take the total with tax. The amount is added with the sign it has in the
    // base.
    for (const Row& t : db.fetch_all(std::string("SELECT t.id, t.numero, t.date_ticket, t.client_nom, ") + montant +
                                         " AS montant FROM tickets_pos t WHERE " + c->sql,
                                     c->valeurs))
        flux.ajouter(t["date_ticket"], tr("Ticket de caisse"), t, t["client_nom"], t.reel("montant"), {"tickets_pos", t["id"]});
}

/// Rows of documents and of tickets, which have their `id` for cible, the latest first.
std::vector<Cible> meler(std::vector<Row>& rows, std::vector<Row> tickets) {
    for (Row& t : tickets) {
        // The time of day is dropped so that a ticket ties with the documents of its day. As
        // tickets are appended after the documents, the stable sort then leaves them below those.
        t.mettre("date_document", t.texte("date_document").substr(0, 10));
        rows.push_back(std::move(t));
    }
    // Only the day is compared. Within a day the ORDER BY of each query still holds, the highest
    // id first.
    std::ranges::stable_sort(rows, std::greater(), [](const Row& r) { return r.texte("date_document").substr(0, 10); });
    // Built after the sort, from the sorted rows. A row is known for a ticket by its `ticket`
    // column, so a query of documents must not select anything under that name.
    std::vector<Cible> cibles;
    for (const Row& r : rows)
        cibles.push_back(r.contient("ticket") ? Cible{"tickets_pos", r["ticket"]} : Cible{r.texte("type_document"), r["numero"]});
    return cibles;
}

}  // namespace

// Intersects the month with the period. For "2026-03" and a period from 2026-03-10 to 2026-04-30
// it gives 2026-03-10 to 2026-03-31. A month outside the period gives a start later than the end,
// which holds no day.
Periode du_mois(const Periode& periode, const std::string& mois) {
    const auto premier = Date::lire(mois + "-01");
    // A key that does not read as a month leaves the period as it was.
    if (!premier) return periode;
    Periode p{premier->texte(), premier->fin_de_mois().texte()};
    // An empty start is smaller than any date as text, so the first of the month wins without a
    // test.
    p.debut = std::max(p.debut, periode.debut.substr(0, 10));
    // An empty end would win the min and lift the limit of the month, hence the test.
    if (!periode.fin.empty()) p.fin = std::min(p.fin, periode.fin.substr(0, 10));
    return p;
}

// Lists documents of one side, with tickets among them for sales. Both queries return the same
// aliases, so that one table can hold them; only tickets have the extra `ticket` column.
Reponse documents(DatabaseWorker& db, const FiltrePieces& filtre) {
    Condition c = documents_comptes::documents(filtre.sens, filtre.periode, filtre.perimetre);
    c.cherche(db, filtre.tiers, {"e.tiers_nom"});
    // An id of 0 stands for any party.
    if (filtre.tiers_id) c.et("e.tiers_id = ?", {filtre.tiers_id});
    auto rows =
        db.fetch_all("SELECT e.type_document, e.numero, e.date_document, e.tiers_nom, " + somme_de("e.total_net_ht", "ht") +
                         ", " + somme_de("e.total_taxes", "taxes") + ", " + somme_de("e.total_ttc", "ttc") +
                         " FROM entetes_documents e WHERE " + c.sql + " ORDER BY e.date_document DESC, e.id DESC",
                     c.valeurs);
    std::vector<Row> au_comptoir;
    // Tickets are sales, so a list of purchases goes without them even when tickets() gives a
    // condition.
    if (auto t = tickets(db, filtre.periode, filtre.perimetre, filtre.tiers_id); t && filtre.sens == Sens::VENTE) {
        t->cherche(db, filtre.tiers, {"t.client_nom"});
        // The amount without tax is taken after the discount: a ticket of 100 with a discount of
        // 10 is listed at 90. Taxes and the total with tax are read as stored.
        au_comptoir = db.fetch_all(
            "SELECT t.id AS ticket, t.numero, t.date_ticket AS date_document, t.client_nom AS tiers_nom,"
            " t.total_ht - t.total_remise AS ht, t.total_taxes AS taxes, t.total_ttc AS ttc FROM"
            " tickets_pos t WHERE " +
                t->sql + " ORDER BY t.id DESC",
            t->valeurs);
    }
    // Has to come before the table is made, since it both extends and reorders `rows`.
    auto cibles = meler(rows, std::move(au_comptoir));
    Reponse r =
        mettre_en_tableau(filtre.sens == Sens::VENTE ? tr("Documents de vente") : tr("Documents d'achat"), DOCUMENTS, rows);
    r.cibles = std::move(cibles);
    totaliser(r.tableau, {"ht", "taxes", "ttc"});
    return r;
}

// `colonne` is pasted into the SQL as it stands while `code` is bound as a value, so it must name
// a column that the queries know: l.article_code, or one of the articles joined as `a`.
Reponse lignes(DatabaseWorker& db, const FiltrePieces& filtre, const char* colonne, const std::string& code) {
    Condition c = documents_comptes::documents(filtre.sens, filtre.periode, filtre.perimetre);
    c.et(LIGNE_COMPTE);
    // An equality never matches NULL in SQL, so the lines without a code need IS NULL. The search
    // and the exact text apply in this branch only, where no code tells the lines apart.
    if (code.empty()) {
        c.et(std::string(colonne) + " IS NULL").cherche(db, filtre.recherche, {"l.designation"});
        if (!filtre.texte.empty()) c.et("l.designation = ?", {filtre.texte});
    } else {
        c.et(std::string(colonne) + " = ?", {code});
    }
    // The clause speaks of the alias `a`, which both queries must therefore join.
    c.et(perimetre_ventes::clause_articles(filtre.perimetre, "a"));
    // The LEFT JOIN keeps lines whose article is missing; an inner join would empty the list asked
    // for with an empty code.
    auto rows = db.fetch_all("SELECT e.type_document, e.numero, e.date_document, e.tiers_nom, l.designation, " + QUANTITE +
                                 " AS qte, " + somme_de("l.total_ligne_ht", "ht") + " FROM " + LIGNES +
                                 " LEFT JOIN articles a ON a.code = l.article_code WHERE " + c.sql +
                                 " ORDER BY e.date_document DESC, e.id DESC",
                             c.valeurs);
    std::vector<Row> au_comptoir;
    // An exact text means document lines without article. Ticket lines come here only through
    // their article, so they are left out then.
    if (auto t = tickets(db, filtre.periode, filtre.perimetre); t && filtre.sens == Sens::VENTE && filtre.texte.empty()) {
        // The article code stands on the line itself, which is `l` in documents and `k` in
        // tickets. Other columns are taken under the same name in both queries.
        const std::string ici = std::string_view(colonne) == "l.article_code" ? "k.article_code" : colonne;
        // For the article column an empty code finds no ticket line, because the inner join below
        // already requires an article. For a family it finds the articles that have none.
        code.empty() ? t->et(ici + " IS NULL") : t->et(ici + " = ?", {code});
        t->et(perimetre_ventes::clause_articles(filtre.perimetre, "a"));
        au_comptoir = db.fetch_all(
            "SELECT t.id AS ticket, t.numero, t.date_ticket AS date_document, t.client_nom AS tiers_nom,"
            " k.designation, " +
                QUANTITE_TICKET + " AS qte, k.total_ligne_ht AS ht FROM " + LIGNES_TICKETS +
                " JOIN articles a ON a.code = k.article_code WHERE " + t->sql + " ORDER BY t.id DESC, k.numero_ligne",
            t->valeurs);
    }
    auto cibles = meler(rows, std::move(au_comptoir));
    Reponse r = mettre_en_tableau(tr("Lignes vendues"),
                                  {{"date_document", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero", a_traduire("N°"), Donnee::TEXTE, 140},
                                   {"tiers_nom", a_traduire("Tiers"), Donnee::TEXTE, 170},
                                   {"designation", a_traduire("Désignation"), Donnee::TEXTE, 200},
                                   {"qte", a_traduire("Quantité"), Donnee::QUANTITE, 90},
                                   {"ht", a_traduire("Montant HT"), Donnee::MONTANT, 110}},
                                  rows);
    r.cibles = std::move(cibles);
    totaliser(r.tableau, {"qte", "ht"});
    return r;
}

/// What leaves the company counts negative.
static void ajouter_documents(DatabaseWorker& db, Flux& flux, const Periode& periode, std::initializer_list<Sens> cotes) {
    // Read once, ahead of the loops, to turn each type into the name shown.
    auto libelles = noms_des_types(db);
    // One query a side, because the condition and the sign both depend on it.
    for (const Sens sens : cotes) {
        const Condition c = documents_comptes::documents(sens, periode);
        for (const Row& d : db.fetch_all("SELECT e.type_document, e.numero, e.date_document, e.tiers_nom, " +
                                             somme_de("e.total_ttc", "ttc") + " FROM entetes_documents e WHERE " + c.sql,
                                         c.valeurs)) {
            const std::string type = d.texte("type_document");
            // A purchase of 120 enters as -120, so the total of the column is sales less
            // purchases.
            flux.ajouter(d["date_document"], libelles[type], d, d["tiers_nom"],
                         sens == Sens::VENTE ? d.reel("ttc") : -d.reel("ttc"), {type, d["numero"]});
        }
    }
}

// Nothing is negated here: the total is that of the sales documents plus that of the tickets.
Reponse ventes(DatabaseWorker& db, const Periode& periode) {
    Flux flux;
    ajouter_documents(db, flux, periode, {Sens::VENTE});
    ajouter_tickets(db, flux, periode, {});
    return flux.tableau(tr("Ventes de la période"));
}

// The signs make the total the result itself: sales of 1000, purchases of 400, an expense of 100
// and a ticket of 50 add up to 550.
Reponse resultat(DatabaseWorker& db, const Periode& periode) {
    Flux flux;
    ajouter_documents(db, flux, periode, {Sens::VENTE, Sens::ACHAT});
    // `comptees` asks for the expenses that count in the result, whereas the expense report lists
    // drafts too.
    for (const Row& d : indicateurs::depenses(db, {.periode = periode, .comptees = true}))
        flux.ajouter(d["date_depense"], tr("Dépense"), d, d["beneficiaire"], -d.reel("montant_ttc"), {"depenses", d["id"]});
    ajouter_tickets(db, flux, periode, {});
    return flux.tableau(tr("Pièces du résultat"));
}

// The total is the net tax: 200 on sales, 80 on purchases, 20 on expenses and 10 on tickets leave
// 110.
Reponse taxes(DatabaseWorker& db, const Periode& periode) {
    Flux flux;
    auto libelles = noms_des_types(db);
    // ajouter_documents cannot serve here, since both the choice of documents and the amount
    // follow the rules for declared tax, which differ by side.
    for (const Sens sens : {Sens::VENTE, Sens::ACHAT}) {
        const Condition c = indicateurs::documents_declares(sens, periode);
        for (const Row& d :
             db.fetch_all("SELECT e.type_document, e.numero, e.date_document, e.tiers_nom, " + indicateurs::taxe_declaree(sens) +
                              " AS taxes FROM entetes_documents e WHERE " + c.sql,
                          c.valeurs)) {
            const std::string type = d.texte("type_document");
            // A document without tax adds nothing to the figure and is left out, as the query
            // below does for expenses.
            if (d.reel("taxes") != 0)
                flux.ajouter(d["date_document"], libelles[type], d, d["tiers_nom"],
                             sens == Sens::VENTE ? d.reel("taxes") : -d.reel("taxes"), {type, d["numero"]});
        }
    }
    const Condition depenses = indicateurs::depenses_declarees(periode);
    for (const Row& d : db.fetch_all("SELECT d.id, d.numero, d.date_depense, d.beneficiaire, d.montant_taxe FROM depenses d WHERE"
                                     " d.montant_taxe <> 0 AND " +
                                         depenses.sql,
                                     depenses.valeurs))
        flux.ajouter(d["date_depense"], tr("Dépense"), d, d["beneficiaire"], -d.reel("montant_taxe"), {"depenses", d["id"]});
    // The last argument replaces the total with tax by the tax alone.
    ajouter_tickets(db, flux, periode, {}, "t.total_taxes");
    Reponse r = flux.tableau(tr("Taxes des ventes, des achats et des dépenses"));
    r.tableau.remarque = indicateurs::par_taxe(db, periode);
    return r;
}

// `tiers` is text to search for, not an id, and it narrows payments and tickets alike.
Reponse recettes(DatabaseWorker& db, const Periode& periode, const std::string& tiers) {
    Flux flux;
    const Condition c = indicateurs::reglements(db, periode, tiers);
    // Rows pass through salaires::taire before any is added. They go whole to it and to libelle,
    // so a column that seems unused here, such as notes, may be needed there.
    for (const Row& p :
         salaires::taire(db, db.fetch_all("SELECT r.id, r.numero, r.date_reglement, r.type_reglement, r.notes,"
                                          " r.tiers_type, r.tiers_nom, r.sens, r.montant FROM reglements r WHERE " +
                                              c.sql,
                                          c.valeurs))) {
        // Whatever is not marked as an entry counts as money that left.
        const bool entre = p["sens"].vue() == reglements_model::SENS_ENTREE;
        flux.ajouter(p["date_reglement"], tr(reglements_model::libelle(p)), p, p["tiers_nom"],
                     entre ? p.reel("montant") : -p.reel("montant"), {"encaissements", p["id"]});
    }
    ajouter_tickets(db, flux, periode, tiers);
    // Summed before tableau(), which moves the rows away.
    double solde = 0;
    for (const auto& [ligne, cible] : flux.lignes) solde += ligne.reel("montant");
    Reponse r = flux.tableau(tr("Encaissements et décaissements"));
    // The remark sets the balance against the other money of the period, so it is made only for
    // the whole, not for the share of one party.
    if (tiers.empty()) r.tableau.remarque = indicateurs::autre_argent(db, periode).remarque(solde);
    return r;
}

// Puts invoices first and refunds paid in excess after them, in one table whose only total is what
// remains due.
Reponse dues(DatabaseWorker& db, bool clients, std::int64_t tiers_id, PerimetreVentes perimetre) {
    const auto type = clients ? indicateurs::CLIENT : indicateurs::FOURNISSEUR;
    auto rows = indicateurs::factures_ouvertes(db, type, {.perimetre = perimetre, .tiers_id = tiers_id});
    // Marks where the invoices end, for the cibles below.
    const std::size_t factures = rows.size();
    // The excess refunds are asked for without a perimeter, so they join only the list that covers
    // everything.
    if (perimetre == PerimetreVentes::TOUT)
        for (Row& rendu : indicateurs::rendus_en_trop(db, type, Date::aujourdhui(), tiers_id))
            rows.push_back(std::move(rendu.mettre("numero", tr("Remboursé en trop"))));
    Reponse r = mettre_en_tableau(tr("Factures à régler"),
                                  {{"date_document", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero", a_traduire("N°"), Donnee::TEXTE, 140},
                                   {"tiers_nom", a_traduire("Tiers"), Donnee::TEXTE, 160},
                                   {"echeance", a_traduire("Échéance"), Donnee::DATE, 90},
                                   {"total_ttc", a_traduire("Montant TTC"), Donnee::MONTANT, 110},
                                   {"montant_regle", a_traduire("Réglé"), Donnee::MONTANT, 110},
                                   {"du", a_traduire("Reste dû"), Donnee::MONTANT, 110}},
                                  rows);
    // Gives each row a document as target, by its numero. It must run before the loop, which
    // writes into the cibles it has made.
    ouvrir(r, rows, clients ? "FACTURE_VENTE" : "FACTURE_ACHAT", "numero");
    // The refunds bear a label in place of a number, so they open the party instead. With 3
    // invoices and 2 refunds, rows 3 and 4 are rewritten.
    for (std::size_t i = factures; i < rows.size(); ++i)
        r.cibles[i] = {clients ? "clients" : "fournisseurs", rows[i]["tiers_id"]};
    totaliser(r.tableau, {"du"});
    r.tableau.remarque =
        tr("Ce que le tiers a payé d'avance, et ses avoirs, règlent d'abord ce qui est échu depuis le plus longtemps.");
    return r;
}

Reponse compte(DatabaseWorker& db, bool client, std::int64_t tiers_id) {
    auto rows = dettes::pieces(db, client ? tiers_model::CLIENT : tiers_model::FOURNISSEUR, tiers_id);
    auto libelles = noms_des_types(db);
    Reponse r;
    // Cibles are pushed in the order of the rows, which is not changed afterwards. An empty
    // type_document marks a payment, opened by its id; the others are documents, opened by type
    // and number.
    for (Row& p : rows) {
        const std::string type = p.texte("type_document");
        p.mettre("genre", type.empty() ? tr(reglements_model::libelle(p)) : libelles[type]);
        r.cibles.push_back(type.empty() ? Cible{"encaissements", p["id"]} : Cible{type, p["numero"]});
    }
    // Only the table is taken from the new answer: assigning the whole of it would wipe out the
    // cibles collected above.
    r.tableau = mettre_en_tableau(client ? tr("Compte du client") : tr("Compte du fournisseur"),
                                  {{"jour", a_traduire("Date"), Donnee::DATE, 90},
                                   {"genre", a_traduire("Type"), Donnee::TEXTE, 140},
                                   {"numero", a_traduire("N°"), Donnee::TEXTE, 140},
                                   {"echeance", a_traduire("Échéance"), Donnee::DATE, 90, "—"},
                                   {"total", a_traduire("Montant TTC"), Donnee::MONTANT, 110},
                                   {"regle", a_traduire("Réglé"), Donnee::MONTANT, 110, "—"},
                                   {"du", a_traduire("Reste dû"), Donnee::MONTANT, 110}},
                                  rows)
                    .tableau;
    totaliser(r.tableau, {"du"});
    return r;
}

}  // namespace rapports

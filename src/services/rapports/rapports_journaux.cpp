// The journals: what was sold, bought and given back line by line, payments, and the entries of the books. That of expenses is
// `rapports_finances.cpp`'s.

#include "base/textes.h"
#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "modules/reglements_model.h"
#include "services/articles/conditionnements_service.h"
#include "services/droits/salaires.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/mise_en_tableau.h"

#include <algorithm>

namespace rapports {

namespace {

using namespace vn_theme;
using namespace documents_comptes;

// Reads the distinct values a column holds and turns them into filter entries, label first and raw
// code second. The table and column names are pasted into the SQL as they are, so they must be
// literals from the code and not typed text. The order is that of the codes, not of the labels
// `libelle` returns.
std::vector<Entree> valeurs_utilisees(DatabaseWorker& db, const char* table, const char* colonne,
                                      std::string (*libelle)(std::string_view)) {
    std::vector<Entree> entrees;
    for (const Row& r : db.fetch_all(std::string("SELECT ") + colonne + " AS valeur FROM " + table + " WHERE " + colonne +
                                     " IS NOT NULL GROUP BY " + colonne + " ORDER BY " + colonne))
        if (!r.est_vide("valeur")) entrees.push_back({libelle(r["valeur"].vue()), r.texte("valeur")});
    return entrees;
}
// Stands in as `libelle` for `valeurs_utilisees` when a code is its own label; it copies the view
// into a string because the function pointer's signature asks for one.
std::string tel_quel(std::string_view code) {
    return std::string(code);
}

// Sales, purchases, returns --------------------------------------------------------------------------------------------------

struct JournalDocuments {
    // Both are marked with `a_traduire` where the constants are defined; `journal` passes `titre`
    // through `tr` when it runs, so the title follows the language of that moment.
    const char *titre, *tiers;
    // `journal` runs one document query for each side listed here and gathers the rows in the same
    // result.
    std::vector<Sens> cotes;
    // Left empty for sales and purchases. Being non-empty is what switches `journal` to counting
    // returns as positive amounts. The same codes are written out again in its SQL condition, so a
    // type added here must be added there too.
    std::vector<std::string> types;
};
// Marks till tickets where a document type is expected: as a filter value, as a column value built
// in SQL, and as a category in the cash journal. It is pasted between single quotes in queries, so
// it must hold no quote.
const std::string TICKET = "TICKET_POS";
// `journal` recognises the sales journal by the address of this object, so it has to be passed by
// reference; a copy with the same contents would leave the till tickets out.
const JournalDocuments DE_VENTES = {a_traduire("JOURNAL DE VENTES"), a_traduire("Client"), {Sens::VENTE}, {}};
const JournalDocuments D_ACHATS = {a_traduire("JOURNAL D'ACHATS"), a_traduire("Fournisseur"), {Sens::ACHAT}, {}};
const JournalDocuments DES_RETOURS = {a_traduire("JOURNAL DES RETOURS"),
                                      a_traduire("Tiers"),
                                      {Sens::VENTE, Sens::ACHAT},
                                      {"RETOUR_VENTE", "RETOUR_ACHAT", "AVOIR_FINANCIER"}};

// Reads the lines of each side, adds ticket lines for sales, merges them by date, then replaces
// codes with labels and builds the table. Links are gathered while the type codes are still raw,
// and rows must not be reordered after that, since links and table lines are matched by position.
Reponse journal(DatabaseWorker& db, const Demande& d, const JournalDocuments& quoi) {
    // A list of types marks the returns journal. It decides both the sign of the amounts and
    // whether the query is held to the return types.
    const bool retours = !quoi.types.empty();
    const std::string choisi = d.choisi("type");
    // What is given back lowers sales and purchases; among itself it is counted up.
    const auto montant = [&](const char* colonne) {
        return retours ? std::string(colonne) : documents_comptes::montant(colonne);
    };
    // Gathers the rows, the SQL sums and the line count over successive calls to `lire`, so two
    // sides, or documents and tickets, end up in one table with one set of totals.
    Premieres lues;
    for (const Sens sens : quoi.cotes) {
        Condition c = documents_comptes::documents(sens, d.periode);
        c.et(LIGNE_COMPTE).cherche(db, d.recherche, {"e.tiers_nom"});
        // A chosen type replaces the general list of the next line rather than adding to it. The
        // value is bound as a parameter, not pasted into the text.
        if (!choisi.empty()) c.et("e.type_document = ?", {choisi});
        if (retours && choisi.empty()) c.et("e.type_document IN ('RETOUR_VENTE', 'RETOUR_ACHAT', 'AVOIR_FINANCIER')");
        // The quantity is the invoiced one, else the delivered one, else the ordered one, with
        // zero taken as absent: invoiced 0, delivered 8, ordered 10 gives 8. The second select
        // list computes the totals in SQL under the same condition, so they do not depend on how
        // many rows are brought back.
        lues.lire(
            db, d,
            "e.date_document, e.numero, e.type_document, e.tiers_nom, COALESCE(l.designation, l.article_code) AS article, " +
                montant("COALESCE(NULLIF(l.quantite_facturee, 0), NULLIF(l.quantite_livree, 0), l.quantite_commandee)") +
                " AS quantite, l.unite_code, l.conditionnement_id, l.coefficient_stock, " +
                conditionnements_service::COLONNES_LIBELLE + ", l.prix_unitaire_ht, " + montant("l.total_ligne_ht") + " AS ht, " +
                montant("l.total_ligne_ttc") + " AS ttc",
            "SUM(" + montant("l.total_ligne_ht") + ") AS ht, SUM(" + montant("l.total_ligne_ttc") +
                ") AS ttc, COUNT(DISTINCT e.numero) AS documents",
            LIGNES + " WHERE " + c.sql, c.valeurs, "e.date_document DESC, e.numero, l.numero_ligne");
    }
    // Tickets join the sales journal alone, and only when no type is chosen or tickets are the
    // type chosen. `tickets` may also give nothing, in which case the journal holds documents
    // only.
    if (auto t = tickets(db, d.periode); t && &quoi == &DE_VENTES && (choisi.empty() || choisi == TICKET)) {
        t->cherche(db, d.recherche, {"t.client_nom"});
        // The aliases must repeat those of the document query, because the merge, the labels and
        // the table columns look rows up by these names. `t.id` is read as well, since a ticket is
        // opened by its id and a document by its number. Here the amounts are taken as stored,
        // without going through `montant`.
        lues.lire(db, d,
                  "t.date_ticket AS date_document, t.numero, '" + TICKET +
                      "' AS type_document, t.client_nom AS tiers_nom, COALESCE(k.designation, k.article_code) AS article,"
                      " k.quantite, k.unite_code, (SELECT c.libelle FROM conditionnements c WHERE c.id = k.conditionnement_id)"
                      " AS conditionnement, k.prix_unitaire_ht, k.total_ligne_ht AS ht, k.total_ligne_ttc AS ttc, t.id",
                  "SUM(k.total_ligne_ht) AS ht, SUM(k.total_ligne_ttc) AS ttc, COUNT(DISTINCT t.id) AS documents",
                  LIGNES_TICKETS + " WHERE " + t->sql, t->valeurs, "t.date_ticket DESC, t.id DESC, k.numero_ligne");
    }
    // Each read comes sorted by itself and is added after the previous one, so the blocks have to
    // be brought together by date. This must come before the links are gathered, or they would
    // point at the wrong lines.
    lues.meler(d, "date_document");

    const auto noms = noms_des_types(db);
    std::vector<Cible> cibles;
    for (Row& r : lues.rows) {
        const std::string type = r.texte("type_document");
        // The link needs the raw type code, so it is built before the two lines below overwrite
        // that field with a label. Tickets go to their own screen by id, documents to their type
        // by number.
        cibles.push_back(type == TICKET ? Cible{"tickets_pos", r["id"]} : Cible{type, r["numero"]});
        // A type that has no name in the map keeps its code on screen rather than becoming blank.
        if (const auto nom = noms.find(type); nom != noms.end()) r.mettre("type_document", nom->second);
        if (type == TICKET) r.mettre("type_document", tr("Ticket de caisse"));
    }
    // Fills the display name of the unit for the whole set of rows. The packaging label of the
    // loop below is written to the same field, so it has to come afterwards to take precedence; a
    // line with no packaging label keeps its unit name.
    modeles::nommer(db, LIGNES_DOCUMENTS, {"unite_code"}, lues.rows);
    for (Row& r : lues.rows)
        if (auto colis = conditionnements_service::libelle_de_ligne(r); !colis.empty())
            r.mettre(modeles::nom_de("unite_code"), std::move(colis));
    Reponse r = mettre_en_tableau(tr(quoi.titre),
                                  {{"date_document", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero", a_traduire("N° Document"), Donnee::TEXTE, 130},
                                   {"type_document", a_traduire("Type"), Donnee::TEXTE, 120},
                                   {"tiers_nom", quoi.tiers, Donnee::TEXTE, 150, "—"},
                                   {"article", a_traduire("Article"), Donnee::TEXTE, 190, "—"},
                                   {"quantite", a_traduire("Qté"), Donnee::QUANTITE, 65},
                                   {modeles::nom_de("unite_code"), a_traduire("Unité"), Donnee::TEXTE, 75, "—"},
                                   {"prix_unitaire_ht", a_traduire("P.U. HT"), Donnee::MONTANT, 100},
                                   {"ht", a_traduire("Total HT"), Donnee::MONTANT, 110},
                                   {"ttc", a_traduire("Total TTC"), Donnee::MONTANT, 110}},
                                  lues.rows);
    // Table lines were made from `lues.rows` in order, and the links were gathered in that same
    // order, so index i of one matches index i of the other.
    r.cibles = std::move(cibles);
    lues.conclure(r.tableau, {"ht", "ttc"});
    // Totals and counts come from the SQL sums, not from adding up the rows. The number of
    // documents adds the distinct counts of each read: 12 sales documents and 30 tickets give 42.
    // It is cast because it is shown as a whole number.
    r.tableau.figures = {{tr("Total HT"), lues.sommes["ht"], Donnee::MONTANT},
                         {tr("Total TTC"), lues.sommes["ttc"], Donnee::MONTANT},
                         {tr("Nb lignes"), lues.nombre, Donnee::ENTIER},
                         {tr("Nb documents"), std::int64_t(lues.sommes["documents"]), Donnee::ENTIER}};
    return r;
}
// This and the two functions below tie `journal` to one description, which gives them the
// signature a report's `lire` expects.
Reponse ventes_par_ligne(DatabaseWorker& db, const Demande& d) {
    return journal(db, d, DE_VENTES);
}
Reponse achats_par_ligne(DatabaseWorker& db, const Demande& d) {
    return journal(db, d, D_ACHATS);
}
Reponse retours_par_ligne(DatabaseWorker& db, const Demande& d) {
    return journal(db, d, DES_RETOURS);
}

// Puts an entry with an empty value at the head of the list; `journal` takes an empty choice as no
// restriction. The name "type" must stay the one `journal` asks `choisi` for.
Filtre type_de_document(const char* tous, std::vector<Entree> types) {
    types.insert(types.begin(), {tous, ""});
    return {.genre = Filtre::CHOIX, .libelle = a_traduire("Type"), .nom = "type", .entrees = std::move(types), .largeur = 165};
}

// Payments -------------------------------------------------------------------------------------------------------------------

std::vector<Entree> types_de_reglement(DatabaseWorker& db) {
    // The categories offered are those found in the payments, so the list changes with the data
    // and a category never used does not appear.
    return valeurs_utilisees(db, "reglements", "type_reglement", reglements_model::libelle_type);
}
// Lists the payment modes that at least one row of `reglements` carries, sorted by label. The code
// is kept as the value because `caisse` compares it with the mode column.
std::vector<Entree> modes_de_paiement(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (const Row& r : db.fetch_all("SELECT code, libelle FROM modes_paiement WHERE code IN (SELECT mode_paiement_code FROM"
                                     " reglements) ORDER BY libelle"))
        entrees.push_back({r.texte("libelle"), r.texte("code")});
    return entrees;
}

/// The money that moved over the period.
Condition reglements(const Demande& d) {
    // Shared by `caisse` and `balance_generale`, so that a category's total and the payments
    // listed behind it start from the same rows. Any query using this condition must give the
    // table the alias `r`.
    return Condition{reglements_model::ARGENT}.dans("r.date_reglement", d.periode);
}
// With `VERSE`, splits one amount over two columns according to direction: a payment in of 200
// gives 200 and 0, a payment out of 200 gives 0 and 200. The zero instead of NULL lets both
// columns be summed directly.
constexpr const char* RECU = "CASE WHEN r.sens = 'ENCAISSEMENT' THEN r.montant ELSE 0 END";
constexpr const char* VERSE = "CASE WHEN r.sens = 'DECAISSEMENT' THEN r.montant ELSE 0 END";

// Lists payments first, then till payments, in one set of rows. Labels and target screens are set
// while the two blocks are still apart, the blocks are merged by date, and links are taken last
// from the merged order.
Reponse caisse(DatabaseWorker& db, const Demande& d) {
    Condition c = reglements(d);
    c.cherche(db, d.recherche, {"r.tiers_nom"});
    // The sums of a search are computed in SQL, out of reach of `salaires::taire` below, which
    // works on rows already read. The condition therefore has to narrow the query itself as soon
    // as a name is searched.
    if (!d.recherche.empty()) c.et(salaires::lisibles("r"));
    // Pairs each filter's name with its condition. An empty choice adds nothing, and the choices
    // made add up. The column text is fixed and the chosen value is bound as a parameter.
    for (const auto& [nom, colonne] :
         {std::pair{"sens", "r.sens = ?"}, {"type", "r.type_reglement = ?"}, {"mode", "r.mode_paiement_code = ?"}})
        if (const auto valeur = d.choisi(nom); !valeur.empty()) c.et(colonne, {valeur});
    Premieres lues;
    // The join to the modes is a left one, so a payment whose mode is missing from
    // `modes_paiement` still appears, with its code in place of the label. `r.notes` and
    // `r.tiers_type` have no column in the table.
    lues.lire(
        db, d,
        std::string("r.id, r.date_reglement, r.numero, r.type_reglement, r.notes, r.tiers_type, r.tiers_nom, COALESCE(m.libelle,"
                    " r.mode_paiement_code) AS mode, ") +
            RECU + " AS entree, " + VERSE + " AS sortie",
        std::string("SUM(") + RECU + ") AS entree, SUM(" + VERSE + ") AS sortie",
        "reglements r LEFT JOIN modes_paiement m ON m.code = r.mode_paiement_code WHERE " + c.sql, c.valeurs,
        "r.date_reglement DESC, r.id DESC");
    // Taken before the rows are moved into `taire`, which may hand back fewer of them.
    const auto lues_une_a_une = std::ssize(lues.rows);
    lues.rows = salaires::taire(db, std::move(lues.rows));
    // Lowers the total count by the rows that went away: 50 read and 47 handed back takes off 3.
    // Signed sizes keep the subtraction well defined. The sums are left as SQL computed them.
    lues.nombre -= lues_une_a_une - std::ssize(lues.rows);
    // Marks where payments end and tickets begin, which holds until the merge. From here on this
    // variable hides the function of the same name within the body.
    const std::size_t reglements = lues.rows.size();
    // What was paid at the till is money as well.
    if (auto t = tickets(db, d.periode);
        t && d.choisi("sens") != reglements_model::SENS_SORTIE && (d.choisi("type").empty() || d.choisi("type") == TICKET)) {
        t->cherche(db, d.recherche, {"t.client_nom"});
        if (const auto mode = d.choisi("mode"); !mode.empty()) t->et("p.mode_paiement_code = ?", {mode});
        // One line per payment, not per ticket: a ticket of 100 paid 60 one way and 40 another
        // gives two lines that open the same ticket. The inner join leaves out tickets without a
        // payment.
        lues.lire(db, d,
                  "t.id, t.date_ticket AS date_reglement, t.numero, t.client_nom AS tiers_nom, COALESCE(m.libelle,"
                  " p.mode_paiement_code) AS mode, p.montant AS entree, 0 AS sortie",
                  "SUM(p.montant) AS entree, 0 AS sortie",
                  "tickets_pos t JOIN paiements_tickets_pos p ON p.ticket_id = t.id LEFT JOIN modes_paiement m ON m.code ="
                  " p.mode_paiement_code WHERE " +
                      t->sql,
                  t->valeurs, "t.date_ticket DESC, t.id DESC");
    }
    for (std::size_t i = 0; i < lues.rows.size(); ++i) {
        Row& r = lues.rows[i];
        // The index tells payments from tickets, so this loop must run before `meler`. The screen
        // name is stored in the row itself so that it follows the row through the merge.
        r.mettre("ecran", i < reglements ? "encaissements" : "tickets_pos")
            .mettre("type_reglement", i < reglements ? tr(reglements_model::libelle(r)) : tr("Ticket de caisse"))
            .mettre("mode", tr(r.texte("mode")));
    }
    lues.meler(d, "date_reglement");
    Reponse r = mettre_en_tableau(tr("JOURNAL DE CAISSE"),
                                  {{"date_reglement", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero", a_traduire("N° Règlement"), Donnee::TEXTE, 130},
                                   {"type_reglement", a_traduire("Type"), Donnee::TEXTE, 150},
                                   {"tiers_nom", a_traduire("Tiers"), Donnee::TEXTE, 200, "—"},
                                   {"mode", a_traduire("Mode"), Donnee::TEXTE, 110, "—"},
                                   {"entree", a_traduire("Entrée (+)"), Donnee::MONTANT, 120, " "},
                                   {"sortie", a_traduire("Sortie (−)"), Donnee::MONTANT, 120, " "}},
                                  lues.rows);
    // Read after the merge, so links come in the order of the lines shown.
    for (const Row& ligne : lues.rows) r.cibles.push_back({ligne.texte("ecran"), ligne["id"]});
    lues.conclure(r.tableau, {"entree", "sortie"});
    r.tableau.figures = {{tr("Entrées (+)"), lues.sommes["entree"], Donnee::MONTANT},
                         {tr("Sorties (−)"), lues.sommes["sortie"], Donnee::MONTANT},
                         {tr("Solde net"), lues.sommes["entree"] - lues.sommes["sortie"], Donnee::MONTANT},
                         {tr("Nb mouvements"), lues.nombre, Donnee::ENTIER}};
    // The remark about other money makes sense against the net of the whole journal. It is left
    // out for a first page, a search or a filter, where the net covers only part of the period,
    // and it does not replace a remark already there.
    if (!d.premieres && r.tableau.remarque.empty() && d.recherche.empty() &&
        std::ranges::all_of(d.choix, [](const auto& choix) { return choix.second.empty(); })) {
        auto autre = indicateurs::autre_argent(db, d.periode);
        autre.proprietaire = 0;  // it is among the payments here
        r.tableau.remarque = autre.remarque(lues.sommes["entree"] - lues.sommes["sortie"]);
    }
    return r;
}

// Sums the payments by category, adds one row for till tickets, then derives direction, balance
// and label from the two sums. The raw code is kept beside the label because opening a row depends
// on it.
Reponse balance_generale(DatabaseWorker& db, const Demande& d) {
    Condition c = reglements(d);
    // The search covers the category code as well as the party, which is why
    // `reglements_de_la_nature` has to work out which of the two was matched.
    c.cherche(db, d.recherche, {"r.tiers_nom", "r.type_reglement"});
    if (!d.recherche.empty()) c.et(salaires::lisibles("r"));
    auto rows = db.fetch_all(std::string("SELECT r.type_reglement AS nature, SUM(") + RECU + ") AS encaisse, SUM(" + VERSE +
                                 ") AS decaisse FROM reglements r WHERE " + c.sql +
                                 " GROUP BY r.type_reglement ORDER BY r.type_reglement",
                             c.valeurs);
    if (auto t = tickets(db, d.periode)) {
        t->cherche(db, d.recherche, {"t.client_nom"});
        // An aggregate without GROUP BY yields one row even when nothing matches, so there is a
        // value to unwrap. A ticket counts here for its `total_ttc`, while `caisse` lists the
        // payments made on it.
        Row vendus = db.fetch_one("SELECT '" + TICKET +
                                      "' AS nature, SUM(t.total_ttc) AS encaisse, 0 AS decaisse FROM tickets_pos t"
                                      " WHERE " +
                                      t->sql,
                                  t->valeurs)
                         .value();
        // A zero total is dropped so that tickets add neither an empty line nor one more to the
        // count of categories.
        if (vendus.reel("encaisse") != 0) rows.push_back(std::move(vendus));
    }
    for (Row& r : rows) {
        const double encaisse = r.reel("encaisse"), decaisse = r.reel("decaisse");
        // 500 in and 200 out gives "Mixte" and a balance of 300; two sums that are not above zero
        // give a dash. The order of the chain matters: "type" must copy the code before "nature"
        // is overwritten with the label.
        r.mettre("sens", encaisse > 0 && decaisse > 0 ? tr("Mixte")
                         : encaisse > 0               ? tr("Encaissement")
                         : decaisse > 0               ? tr("Décaissement")
                                                      : "—")
            .mettre("solde", encaisse - decaisse)
            .mettre("type", r["nature"])
            .mettre("nature", r.est_vide("nature")          ? "—"
                              : r["nature"].vue() == TICKET ? tr("Tickets de caisse")
                                                            : tr(reglements_model::libelle_type(r["nature"].vue())));
    }
    Reponse r = mettre_en_tableau(tr("BALANCE GÉNÉRALE"),
                                  {{"nature", a_traduire("Nature"), Donnee::TEXTE, 200},
                                   {"sens", a_traduire("Sens"), Donnee::TEXTE, 110},
                                   {"encaisse", a_traduire("Entrées (+)"), Donnee::MONTANT, 140},
                                   {"decaisse", a_traduire("Sorties (−)"), Donnee::MONTANT, 140},
                                   {"solde", a_traduire("Solde"), Donnee::MONTANT, 130}},
                                  rows);
    totaliser(r.tableau, {"encaisse", "decaisse", "solde"});
    // Links carry the raw code saved under "type"; it comes back as the `type` argument of
    // `reglements_de_la_nature`.
    ouvrir(r, rows, "", "type");
    const double encaisse = somme(rows, "encaisse"), decaisse = somme(rows, "decaisse");
    r.tableau.figures = {{tr("Entrées (+)"), encaisse, Donnee::MONTANT},
                         {tr("Sorties (−)"), decaisse, Donnee::MONTANT},
                         {tr("Solde général"), encaisse - decaisse, Donnee::MONTANT},
                         {tr("Natures mouvementées"), std::ssize(rows), Donnee::ENTIER}};
    r.tableau.remarque = tr("Tout l'argent reçu et versé, apports, retraits et virements compris.");
    return r;
}
// Opens a row of the balance as the cash journal of the same request, held to that category. The
// request is copied so that the caller's filters stay as they were.
Reponse reglements_de_la_nature(DatabaseWorker& db, const Demande& d, const Value& type) {
    Demande une = d;
    une.choix["type"] = type.texte();
    // `caisse` searches party names only, so a text that matched the category code would find
    // nothing there. It is trimmed and upper-cased, then dropped if the code contains it;
    // otherwise it stays and narrows the list by party.
    if (type.vue().find(majuscules(rogner(d.recherche))) != std::string_view::npos) une.recherche.clear();  // it found the kind
    return caisse(db, une);
}

// Entries --------------------------------------------------------------------------------------------------------------

std::vector<Entree> journaux_utilises(DatabaseWorker& db) {
    return valeurs_utilisees(db, "ecritures_comptables", "journal_code", tel_quel);
}

// Filters the entries, reads them with their SQL totals, passes them through `salaires::taire`,
// then rewrites the labels and builds the table.
Reponse ecritures(DatabaseWorker& db, const Demande& d) {
    Condition c;
    if (const auto journal = d.choisi("journal"); !journal.empty()) c.et("x.journal_code = ?", {journal});
    // An empty choice keeps both kinds. "1" asks for validated entries and any other value for
    // those that are not.
    if (const auto validees = d.choisi("validees"); !validees.empty()) c.et("x.est_validee = ?", {validees == "1" ? 1 : 0});
    c.dans("x.date_ecriture", d.periode).cherche(db, d.recherche, {"x.compte_numero", "x.libelle"});
    if (!d.recherche.empty()) c.et(salaires::ecritures_lisibles("x"));
    Premieres lues;
    // `tiers_id` points to a client or a supplier depending on `tiers_type`: id 7 with FOURNISSEUR
    // must not pick up client 7. The test sits in the join and not in WHERE, so entries without a
    // party are kept and show a dash.
    lues.lire(
        db, d,
        "x.date_ecriture, x.numero_piece, x.exercice_code, x.journal_code, x.compte_numero, x.libelle,"
        " x.document_type, COALESCE(c.raison_sociale, f.raison_sociale) AS tiers, x.debit, x.credit",
        "SUM(x.debit) AS debit, SUM(x.credit) AS credit",
        "ecritures_comptables x LEFT JOIN clients c ON x.tiers_type = 'CLIENT' AND c.id = x.tiers_id LEFT JOIN fournisseurs f"
        " ON x.tiers_type = 'FOURNISSEUR' AND f.id = x.tiers_id WHERE " +
            c.sql,
        c.valeurs, "x.date_ecriture DESC, x.numero_piece, x.id");
    // Same correction as in `caisse`: the count follows the rows handed back by `taire`, while the
    // debit and credit sums remain those of the query.
    const auto lues_une_a_une = std::ssize(lues.rows);
    lues.rows = salaires::taire(db, std::move(lues.rows));
    lues.nombre -= lues_une_a_une - std::ssize(lues.rows);
    for (Row& x : lues.rows) x.mettre("libelle", compta_model::libelle_sans_numero(x));
    Reponse r = mettre_en_tableau(tr("JOURNAL DES ÉCRITURES COMPTABLES"),
                                  {{"date_ecriture", a_traduire("Date"), Donnee::DATE, 90},
                                   {"numero_piece", a_traduire("N° Pièce"), Donnee::TEXTE, 130},
                                   {"journal_code", a_traduire("Journal"), Donnee::TEXTE, 75},
                                   {"compte_numero", a_traduire("Compte"), Donnee::TEXTE, 85},
                                   {"libelle", a_traduire("Libellé"), Donnee::TEXTE, 220},
                                   {"tiers", a_traduire("Tiers"), Donnee::TEXTE, 140, "—"},
                                   {"debit", a_traduire("Débit"), Donnee::MONTANT, 110, " "},
                                   {"credit", a_traduire("Crédit"), Donnee::MONTANT, 110, " "}},
                                  lues.rows);
    lues.conclure(r.tableau, {"debit", "credit"});
    // The balance is debits minus credits. In double-entry books the two sides of a whole entry
    // cancel out, so a difference is expected mainly when a filter, such as one account, keeps
    // part of the entries.
    r.tableau.figures = {{tr("Total débits"), lues.sommes["debit"], Donnee::MONTANT},
                         {tr("Total crédits"), lues.sommes["credit"], Donnee::MONTANT},
                         {tr("Solde"), lues.sommes["debit"] - lues.sommes["credit"], Donnee::MONTANT},
                         {tr("Nb écritures"), lues.nombre, Donnee::ENTIER}};
    return r;
}

}  // namespace

// The filter values are compared directly with the document type, apart from `TICKET`, which
// `journal` handles itself. There is one colour for each of the four figures.
const Rapport JOURNAL_VENTES = {
    .id = "journal_ventes",
    .onglet = a_traduire("Ventes"),
    .filtres = {type_de_document(a_traduire("Tous types"), {{a_traduire("Factures"), "FACTURE_VENTE"},
                                                            {a_traduire("Retours client"), "RETOUR_VENTE"},
                                                            {a_traduire("Avoirs"), "AVOIR_FINANCIER"},
                                                            {a_traduire("Tickets de caisse"), TICKET}}),
                {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Client…")},
                PERIODE},
    .lire = ventes_par_ligne,
    .puces = {BLUE, DANGER, BLUE_LIGHT, SUCCESS},
    .premiere_page = true};

const Rapport JOURNAL_ACHATS = {
    .id = "journal_achats",
    .onglet = a_traduire("Achats"),
    .filtres = {type_de_document(a_traduire("Tous types"), {{a_traduire("Factures"), "FACTURE_ACHAT"},
                                                            {a_traduire("Retours fournisseur"), "RETOUR_ACHAT"}}),
                {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Fournisseur…")},
                PERIODE},
    .lire = achats_par_ligne,
    .puces = {BLUE, DANGER, BLUE_LIGHT, SUCCESS},
    .premiere_page = true};

// The three choices are the same types as in the condition `journal` uses when nothing is chosen,
// so "Tous retours" is the three put together.
const Rapport JOURNAL_RETOURS = {
    .id = "journal_retours",
    .onglet = a_traduire("Retours"),
    .filtres = {type_de_document(a_traduire("Tous retours"), {{a_traduire("Retours client"), "RETOUR_VENTE"},
                                                              {a_traduire("Retours fournisseur"), "RETOUR_ACHAT"},
                                                              {a_traduire("Avoirs"), "AVOIR_FINANCIER"}}),
                {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Tiers…")},
                PERIODE},
    .lire = retours_par_ligne,
    .puces = {DANGER, BLUE, BLUE_LIGHT, SUCCESS},
    .premiere_page = true};

// Filter names must match those `caisse` passes to `choisi`. For category and mode, the fixed
// entry with an empty value means no filter, and `lire` supplies the others from the database.
const Rapport JOURNAL_CAISSE = {.id = "journal_caisse",
                                .onglet = a_traduire("Caisse"),
                                .filtres = {{.genre = Filtre::CHOIX,
                                             .libelle = a_traduire("Sens"),
                                             .nom = "sens",
                                             .entrees = {{a_traduire("Tous mouvements"), ""},
                                                         {a_traduire("Encaissements"), reglements_model::SENS_ENTREE},
                                                         {a_traduire("Décaissements"), reglements_model::SENS_SORTIE}},
                                             .largeur = 145},
                                            {.genre = Filtre::CHOIX,
                                             .libelle = a_traduire("Catégorie"),
                                             .nom = "type",
                                             .entrees = {{a_traduire("Toutes catégories"), ""}},
                                             .lire = types_de_reglement,
                                             .largeur = 165},
                                            {.genre = Filtre::CHOIX,
                                             .libelle = a_traduire("Mode"),
                                             .nom = "mode",
                                             .entrees = {{a_traduire("Tous modes"), ""}},
                                             .lire = modes_de_paiement,
                                             .largeur = 120},
                                            {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Tiers…")},
                                            PERIODE},
                                .lire = caisse,
                                .puces = {SUCCESS, DANGER, BLUE, BLUE_LIGHT},
                                .premiere_page = true};

// The "1" and "0" of the validation filter are the texts `ecritures` turns into numbers; the empty
// value leaves the condition out.
const Rapport JOURNAL_ECRITURES = {
    .id = "journal_ecritures",
    .onglet = a_traduire("Écritures"),
    .filtres = {{.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Journal"),
                 .nom = "journal",
                 .entrees = {{a_traduire("Tous journaux"), ""}},
                 .lire = journaux_utilises,
                 .largeur = 130},
                {.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Validation"),
                 .nom = "validees",
                 .entrees = {{a_traduire("Toutes"), ""}, {a_traduire("Validées"), "1"}, {a_traduire("Non validées"), "0"}},
                 .largeur = 125},
                PERIODE,
                {.genre = Filtre::RECHERCHE, .libelle = a_traduire("Compte / libellé…"), .largeur = 155}},
    .lire = ecritures,
    .puces = {BLUE, DANGER, SUCCESS, BLUE_LIGHT},
    .premiere_page = true};

// Has no `premiere_page`, unlike the journals above: its function reads all its rows in one go,
// one per category. `pieces` opens a category as a cash journal, under the right named in
// `droit_pieces`.
const Rapport BALANCE_GENERALE = {.id = "balance_generale",
                                  .onglet = a_traduire("Balance générale"),
                                  .filtres = {{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Nature / Tiers…")}, PERIODE},
                                  .lire = balance_generale,
                                  .puces = {SUCCESS, DANGER, BLUE, BLUE_LIGHT},
                                  .pieces = reglements_de_la_nature,
                                  .droit_pieces = "reglements"};

}  // namespace rapports

/*
 * Reads expenses, supplier purchases, stock, cash drawers and payslips from the database and
 * returns them as rows ready to show. A filter becomes a Condition, which carries SQL text
 * together with its bound values; the text is pasted into a query, and the rows that come back are
 * completed, merged or re-sorted here. Values are matched to question marks by position, so
 * wherever conditions are nested, the values must be lined up in the order their text appears. Two
 * functions never touch the database: the stock summary and the monthly payroll add up rows that
 * the caller fetched before, so they cover just what that list holds, filters and limit included.
 */
#include "services/rapports/indicateurs_gestion.h"
#include "services/droits/rbac.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lecteurs.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/pos_model.h"
#include "services/caisse/sessions_caisse.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace indicateurs {

using namespace documents_comptes;

// Carries the filters' convention that 0 means all rows: 50 gives a Page of 50, while 0 or a
// negative number gives the default Page.
static Page premiers(std::int64_t limite) {
    return limite > 0 ? Page{limite, {}} : Page{};
}

// Expenses -----------------------------------------------------------------------------------------------------------------

std::vector<Row> depenses(DatabaseWorker& db, const FiltreDepenses& filtre) {
    Condition c;
    // Narrows the list in addition to the status test below, not in its place.
    if (filtre.comptees) c.et(DEPENSE_COMPTE);
    // Cancelled expenses are left out just when no status is asked for; asking for 'ANNULE' by
    // name does list them.
    filtre.statut.empty() ? c.et("d.statut <> 'ANNULE'") : c.et("d.statut = ?", {filtre.statut});
    if (!filtre.categorie.empty()) c.et("d.categorie_code = ?", {filtre.categorie});
    c.dans("d.date_depense", filtre.periode).cherche(db, filtre.recherche, {"d.libelle", "d.beneficiaire"});
    // Both joins are LEFT so that an expense without a known category or payment mode stays in the
    // list. The mode then shows its bare code.
    return db.fetch_all(
        "SELECT d.id, d.numero, d.date_depense, d.libelle, d.beneficiaire, d.categorie_code,"
        " k.libelle AS categorie_libelle, COALESCE(m.libelle, d.mode_paiement_code) AS mode, d.montant_ht, d.montant_ttc,"
        " d.statut, d.est_rembourse FROM depenses d LEFT JOIN categories_depenses k ON k.code = d.categorie_code"
        " LEFT JOIN modes_paiement m ON m.code = d.mode_paiement_code WHERE " +
            c.sql + " ORDER BY d.date_depense DESC, d.numero",
        c.valeurs);
}

// Groups by code in the inner query and fetches the label afterwards. COALESCE puts expenses with
// a null code and those with an empty one into the same group: two of the first and one of the
// second give a single row with `nb` 3.
std::vector<Row> depenses_par_categorie(DatabaseWorker& db, const Periode& periode) {
    const Condition c = Condition{DEPENSE_COMPTE}.dans("d.date_depense", periode);
    auto rows = db.fetch_all(
        "SELECT v.categorie_code, k.libelle AS categorie_libelle, v.nb, v.total_ht, v.total_ttc FROM (SELECT"
        " COALESCE(d.categorie_code, '') AS categorie_code, COUNT(*) AS nb, SUM(d.montant_ht) AS total_ht,"
        " SUM(d.montant_ttc) AS total_ttc FROM depenses d WHERE " +
            c.sql +
            " GROUP BY COALESCE(d.categorie_code, '')) v LEFT JOIN categories_depenses k"
            " ON k.code = v.categorie_code ORDER BY v.total_ttc DESC, v.categorie_code",
        c.valeurs);
    // A code that matches no category comes out of the LEFT JOIN with a null label, and so gets
    // the dash too.
    for (Row& r : rows)
        if (r.est_null("categorie_libelle")) r.mettre("categorie_libelle", "—");
    return rows;
}

// Purchases ----------------------------------------------------------------------------------------------------------------

std::vector<Row> achats_par_fournisseur(DatabaseWorker& db, const FiltreAchats& filtre) {
    // Each total passes its column through montant() before summing, so the four amounts and the
    // sort on `achats_ht` follow one rule for returns.
    const auto somme = [](const char* colonne, const char* nom) { return "SUM(" + montant(colonne) + ") AS " + nom; };
    Condition c = documents(Sens::ACHAT, filtre.periode);
    if (filtre.fournisseur_id) c.et("e.tiers_id = ?", {filtre.fournisseur_id});
    // The text of `c` sits in the inner query, ahead of the search on the supplier, so its values
    // must come first. If `c` holds A and B and the search adds S, the list has to be A, B, S.
    // Searching outside the grouping also means that the supplier's table is joined once per
    // supplier, not once per document.
    Condition gardes{.valeurs = c.valeurs};
    gardes.cherche(db, filtre.recherche, {"t.code", "t.raison_sociale"});
    // The plain JOIN drops documents whose `tiers_id` matches no supplier. The number of documents
    // is a sum of FACTURE, not a count of rows, so that expression decides what counts as one.
    return db.fetch_all(
        "SELECT v.tiers_id, t.code, t.raison_sociale AS nom, v.nb_documents, v.achats_ht, v.achats_ttc,"
        " v.montant_regle, v.montant_restant, v.derniere FROM (SELECT e.tiers_id, SUM(" +
            FACTURE + ") AS nb_documents, " + somme("e.total_net_ht", "achats_ht") + ", " + somme("e.total_ttc", "achats_ttc") +
            ", " + somme("e.montant_regle", "montant_regle") + ", " + somme("e.montant_restant", "montant_restant") + ", MAX(" +
            JOUR_FACTURE + ") AS derniere FROM entetes_documents e WHERE " + c.sql +
            " GROUP BY e.tiers_id) v JOIN fournisseurs t ON t.id = v.tiers_id WHERE " + gardes.sql +
            " ORDER BY v.achats_ht DESC, t.code",
        gardes.valeurs, premiers(filtre.limite));
}

// The query gives one row per supplier and month, which the loop folds into one Mensuel per
// supplier. Months without purchases give no row and so add no entry.
std::vector<Mensuel> achats_fournisseurs_par_mois(DatabaseWorker& db, const FiltreAchats& filtre) {
    Periode periode = filtre.periode;
    // The days are compared as text, which works for dates that begin with the year. An empty last
    // day would sort before the first and change places with it, hence the need for both.
    if (periode.fin < periode.debut) std::swap(periode.debut, periode.fin);
    Condition c = documents(Sens::ACHAT, periode);
    const std::string mois = db.date_key_expr("e.date_document");
    Condition gardes{.valeurs = c.valeurs};
    gardes.cherche(db, filtre.recherche, {"t.code", "t.raison_sociale"});
    // Keyed by id, so that two suppliers with the same name stay apart.
    std::map<std::int64_t, Mensuel> parts;
    for (const Row& r : db.fetch_all("SELECT v.tiers_id, t.code, t.raison_sociale, v.mois, v.nombre, v.montant FROM (SELECT"
                                     " e.tiers_id, " +
                                         mois + " AS mois, SUM(" + FACTURE + ") AS nombre, SUM(" + montant("e.total_net_ht") +
                                         ") AS montant FROM entetes_documents e WHERE " + c.sql + " GROUP BY e.tiers_id, " +
                                         mois + ") v JOIN fournisseurs t ON t.id = v.tiers_id WHERE " + gardes.sql,
                                     gardes.valeurs)) {
        Mensuel& m = parts[r.entier("tiers_id")];
        m.id = r.entier("tiers_id");
        m.code = r.texte("code");
        m.libelle = r.texte("raison_sociale");
        // Set, not added, because the grouping yields each supplier and month once. The total is
        // what accumulates: 2 invoices for 300 in March and 1 for 50 in April make 3 and 350.
        m.mois[r.texte("mois")] = {r.reel("nombre"), r.reel("montant")};
        m.total.nombre += r.reel("nombre");
        m.total.montant += r.reel("montant");
    }
    std::vector<Mensuel> liste;
    for (auto& [_, m] : parts) liste.push_back(std::move(m));
    // The map handed the suppliers over by id, and a stable sort keeps that order between equal
    // names, so the list doesn't vary from one call to the next.
    std::ranges::stable_sort(liste, [](const Mensuel& a, const Mensuel& b) { return comparer(a.libelle, b.libelle) < 0; });
    return liste;
}

// Stock --------------------------------------------------------------------------------------------------------------------

/// The rows of `view_stock_articles` for many articles at once; `parmi`: " AND …" on their stocks. The view looks up what each
/// one has, and SQLite does so again wherever the view names it.
static std::string stock_ensemble(const std::string& parmi) {
    // The innermost query sums the stocks once per article, the middle one attaches them to the
    // articles, the outer one derives the rest. With 10 in stock, 3 reserved and 1 unsellable, 6
    // are available; a value of 45 makes the average price 4.5. The order of the states matters: a
    // stock of 0 with a minimum of 5 is RUPTURE, not CRITIQUE, while exactly 5 is CRITIQUE. A
    // maximum of 20 is passed at 21, and a threshold of 0 switches its test off. Column names must
    // match those of the view, which the caller uses in its place.
    return "(SELECT x.*, ROUND(x.stock_reel_total - x.reserve - x.invendable, 6) AS stock_disponible, CASE WHEN"
           " x.stock_reel_total > 0 AND x.valeur_stock_total > 0 THEN ROUND(x.valeur_stock_total / x.stock_reel_total, 4) ELSE"
           " x.moyen END AS prix_moyen_pondere, CASE WHEN x.suivi_stock = 0 OR x.type_article IN ('SERVICE', 'COMPOSE') THEN"
           " 'NORMAL' WHEN x.stock_reel_total <= 0 THEN 'RUPTURE' WHEN x.stock_mini > 0 AND x.stock_reel_total <= x.stock_mini"
           " THEN 'CRITIQUE' WHEN x.stock_maxi > 0 AND x.stock_reel_total > x.stock_maxi THEN 'SURSTOCKE' ELSE 'NORMAL' END AS"
           " statut_stock FROM (SELECT a.id, a.code AS code_article, a.designation, a.type_article, a.suivi_stock, a.est_actif,"
           " a.famille_code, f.libelle AS famille_libelle, a.stock_mini, a.stock_maxi, a.prix_vente_ht, COALESCE(s.quantite, 0) "
           "AS"
           " stock_reel_total, COALESCE(s.reserve, 0) AS reserve, COALESCE(s.commande, 0) AS quantite_commandee_fournisseur,"
           " COALESCE(s.valeur, 0) AS valeur_stock_total, COALESCE(s.moyen, 0) AS moyen, CASE WHEN a.gere_lots = 1 THEN (SELECT"
           " ROUND(COALESCE(SUM(i.quantite), 0), 6) FROM view_lots_invendables i WHERE i.article_code = a.code) ELSE 0 END AS"
           " invendable FROM articles a LEFT JOIN familles_articles f ON f.code = a.famille_code LEFT JOIN (SELECT article_code,"
           " ROUND(SUM(quantite_reelle), 6) AS quantite, ROUND(SUM(quantite_reservee), 6) AS reserve,"
           " ROUND(SUM(quantite_commandee), 6) AS commande, SUM(valeur_stock) AS valeur, MAX(prix_moyen_pondere) AS moyen FROM"
           " stocks WHERE 1 = 1" +
           parmi + " GROUP BY article_code) s ON s.article_code = a.code WHERE " + articles_model::hors_abonnement("a") + ") x)";
}

// Cuts the articles into slices by code, reads each slice with its own query and merges the sorted
// results.
std::vector<Row> etat_stock(DatabaseWorker& db, const FiltreStock& filtre) {
    Condition c{"v.suivi_stock = 1 AND v.est_actif = 1"};
    // The states are stored in capitals, so "rupture" finds RUPTURE.
    if (!filtre.statut.empty()) c.et("v.statut_stock = ?", {majuscules(filtre.statut)});
    if (!filtre.famille.empty()) c.et("v.famille_libelle = ?", {filtre.famille});
    // A row in the depot is enough, even with a quantity of zero.
    if (!filtre.depot_code.empty())
        c.et("EXISTS (SELECT 1 FROM stocks s WHERE s.article_code = v.code_article AND s.depot_code = ?)", {filtre.depot_code});
    c.cherche(db, filtre.recherche, {"v.code_article", "v.designation"});
    const auto articles = lecteurs::trancher(db, "articles", "code", 8);
    // Sized before the parts run: each part writes to its own element, so the vector never grows
    // under them and they need no lock.
    std::vector<std::vector<Row>> lus(articles.size());
    std::vector<std::function<void(DatabaseWorker&)>> parts;
    // The parts hold references to `c`, `articles`, `filtre` and `lus`, which must outlive them;
    // `i` is copied because it changes with the loop. Each part queries through the worker it is
    // handed, not through `db`.
    for (std::size_t i = 0; i < articles.size(); ++i)
        parts.emplace_back([&, i](DatabaseWorker& autre) {
            // The order of these steps is the order of the question marks. On SQLite that is the
            // slice inside the stock query, then the filters, then the slice again; with the view,
            // the filters and then the slice.
            Params valeurs;
            const std::string source =
                autre.est_sqlite() ? stock_ensemble(articles[i].condition("article_code", valeurs)) : "view_stock_articles";
            valeurs.insert(valeurs.end(), c.valeurs.begin(), c.valeurs.end());
            // Needed even when the stocks were already narrowed above: an article outside the
            // slice would still come out of that query, with a stock of 0, and so once more from
            // each of the other slices.
            const std::string tranche = articles[i].condition("v.code_article", valeurs);
            // Each slice may stop at the limit, since the first rows overall are among the first
            // of their slices. With a limit of 10, three slices give up to 30 rows, of which the
            // cut after the merge keeps 10.
            lus[i] = autre.fetch_all(
                "SELECT v.id, v.code_article, v.designation, v.famille_code, v.famille_libelle, v.stock_reel_total,"
                " v.stock_disponible, v.stock_mini, v.stock_maxi, v.quantite_commandee_fournisseur, v.prix_moyen_pondere,"
                " v.prix_vente_ht, v.valeur_stock_total, v.statut_stock FROM " +
                    source + " v WHERE " + c.sql + tranche +
                    " ORDER BY v.statut_stock, v.valeur_stock_total DESC, v.code_article",
                valeurs, premiers(filtre.limite));
        });
    lecteurs::repartir(db, parts);
    // Must repeat the ORDER BY of the slices, or the merge would mix up lists that are each in
    // order. States sort by their letters, not by urgency: CRITIQUE, NORMAL, RUPTURE, SURSTOCKE.
    auto rows = lecteurs::fusionner(lus, [](const Row& a, const Row& b) {
        const auto statut = a["statut_stock"].vue() <=> b["statut_stock"].vue();
        const double x = a.reel("valeur_stock_total"), y = b.reel("valeur_stock_total");
        return statut != 0 ? statut < 0 : x != y ? x > y : a["code_article"].vue() < b["code_article"].vue();
    });
    if (filtre.limite && std::ssize(rows) > filtre.limite) rows.resize(static_cast<std::size_t>(filtre.limite));
    return rows;
}

// Articles in the NORMAL state have no counter; they are what remains. Of 10 articles with 2 out
// of stock, 1 critical and 1 overstocked, 6 are normal.
SyntheseStock synthese_stock(const std::vector<Row>& etat) {
    SyntheseStock s{.nb_articles = std::ssize(etat)};
    for (const Row& r : etat) {
        const auto statut = r["statut_stock"].vue();
        s.nb_rupture += statut == "RUPTURE";
        s.nb_critique += statut == "CRITIQUE";
        s.nb_surstocke += statut == "SURSTOCKE";
        s.valeur += r.reel("valeur_stock_total");
    }
    return s;
}

// Inactive articles count here too.
bool minimum_donne(DatabaseWorker& db) {
    return db.table("articles").where("stock_mini", ">", 0).exists();
}

// An empty list of alerts means two things: the stock suffices, or nobody set a minimum to compare
// it with. The flag picks the sentence.
std::string rien_ne_manque(bool minimum_donne) {
    return minimum_donne ? tr("Aucun article n'est sous son stock minimum.")
                         : tr("Aucun article n'a de stock minimum (sa fiche, page Stock & Dépôt).");
}

// Articles are chosen, ordered and marked as run out by their stock in all depots. A user limited
// to some depots then sees the quantity of his own in its place.
std::vector<Row> alertes_stock(DatabaseWorker& db, std::int64_t limite, bool epuises) {
    // With `epuises`, an article without a minimum passes when its stock is 0 or less, as its
    // minimum is 0. It must have a row in the stocks, otherwise articles that were never stocked
    // would all show up as run out.
    const std::string controles =
        epuises ? "(a.stock_mini > 0 OR EXISTS (SELECT 1 FROM stocks z WHERE z.article_code = a.code))" : "a.stock_mini > 0";
    // Article by article, from the index of stocks: to add up the stock of all first takes longer.
    auto rows = db.fetch_all(
        "SELECT x.code, x.designation, x.stock, x.stock_mini, 0 AS rupture FROM (SELECT a.code, a.designation, a.stock_mini,"
        " COALESCE((SELECT SUM(s.quantite_reelle) FROM stocks s WHERE s.article_code = a.code), 0) AS stock FROM articles a"
        " WHERE a.suivi_stock = 1 AND a.est_actif = 1 AND a.type_article NOT IN ('SERVICE', 'COMPOSE') AND " +
            controles + " AND " + articles_model::hors_abonnement("a") +
            ") x WHERE x.stock <= x.stock_mini ORDER BY x.stock, x.code",
        {}, premiers(limite));
    // Has to come before `stock` is replaced below, because it speaks of the total. With 4 in all
    // depots and none in the user's, the row ends with `stock` 0 and `rupture` 0.
    for (Row& r : rows) r.mettre("rupture", r.reel("stock") <= 0 ? 1 : 0);
    const auto permis = depots_autorises(db);
    // No set of depots means no restriction, so the totals stand.
    if (!permis) return rows;
    Params codes;  // the sum of all depots would tell him the others
    for (const Row& r : rows) codes.push_back(r["code"]);
    std::map<std::string, double> siens;
    for (const Row& s : db.find_in("stocks", "article_code", codes))
        if (permis->contains(s.texte("depot_code"))) siens[s.texte("article_code")] += s.reel("quantite_reelle");
    // An article with nothing in the permitted depots isn't in the map yet; the lookup creates it
    // with 0, which is the quantity to show.
    for (Row& r : rows) r.mettre("stock", siens[r.texte("code")]);
    return rows;
}

std::vector<Row> lots_a_perimer(DatabaseWorker& db, int horizon_jours, std::int64_t limite, std::string_view jour) {
    const Date date = date_reference(db, jour);
    // The bound is the day after the last one wanted, compared with "<". From 1 March with a
    // horizon of 30 it is 1 April, so a lot that expires on 31 March is included. There is no
    // lower bound, which keeps expired lots in.
    auto rows = db.fetch_all(
        "SELECT v.article_code, v.article_designation, v.numero_lot, v.date_peremption, v.quantite_en_stock,"
        " 0 AS jours_restants FROM view_lots_peremption v JOIN articles a ON a.code = v.article_code"
        " WHERE a.gere_lots = 1 AND v.quantite_en_stock > 0 AND v.date_peremption <> '' AND"
        " v.date_peremption < ? AND v.statut NOT IN ('BLOQUE', 'RETIRE') AND " +
            articles_model::hors_abonnement("a") + " ORDER BY v.date_peremption, v.article_code, v.numero_lot",
        {date.plus_jours(horizon_jours + 1).texte()}, premiers(limite));
    // The query returns 0 as a placeholder and the days are counted here. On 12 March, a lot that
    // expired on 10 March gets -2. A date that can't be read keeps its text and gets a null number
    // of days.
    for (Row& r : rows) {
        const auto fin = Date::lire(r.texte("date_peremption"));
        r.mettre("jours_restants", fin ? Value(*fin - date) : Value());
        if (fin) r.mettre("date_peremption", fin->texte());
    }
    return rows;
}

// Cash registers -----------------------------------------------------------------------------------------------------------

std::vector<Row> soldes_caisses(DatabaseWorker& db, const std::optional<std::vector<std::int64_t>>& caisses) {
    std::vector<Row> rows;
    for (const Row& caisse : db.table("caisses").where("est_actif", "=", 1).order_by("libelle").get()) {
        const auto id = caisse.entier("id");
        // Not giving a list and giving an empty one differ: the first returns all active drawers,
        // the second none.
        if (caisses && std::ranges::find(*caisses, id) == caisses->end()) continue;
        auto session = pos_model::session_active(db, id);
        const bool active = session.has_value();
        // Without an open session, the last closed one tells the state and whether the content is
        // known.
        if (!session) session = pos_model::derniere_cloturee(db, id);
        // What nobody counted nor carried on isn't known.
        const bool connu = active || !session || !session->est_null("solde_reporte");
        // A null `solde` says that the content is unknown, which differs from an empty drawer at
        // 0. A drawer that never had a session counts as known.
        rows.push_back({{"caisse_id", id},
                        {"caisse", caisse.est_vide("libelle") ? tr("(sans libellé)") : caisse.texte("libelle")},
                        {"session", session ? session->texte("statut") : ""},
                        {"solde", connu ? Value(sessions_caisse::contenu(db, id)) : Value()}});
    }
    return rows;
}

// Payroll ------------------------------------------------------------------------------------------------------------------

std::vector<Row> bulletins_paie(DatabaseWorker& db, const FiltrePaie& filtre) {
    Condition c;
    if (!filtre.statut.empty()) c.et("b.statut = ?", {filtre.statut});
    c.dans("b.periode_debut", filtre.periode).cherche(db, filtre.employe, {"b.employe_code", "e.nom_complet"});
    // The LEFT JOIN keeps payslips whose employee isn't in the view; the code then stands in for
    // the name. Payslips of the same period are ordered by creation, then by id.
    return db.fetch_all(
        "SELECT b.id, b.numero, b.employe_code, COALESCE(e.nom_complet, b.employe_code) AS employe, b.periode_debut,"
        " b.periode_fin, b.salaire_brut, b.cotisations_salariales, b.cotisations_patronales, b.impot_revenu, b.total_retenues,"
        " b.salaire_net, b.statut FROM bulletins_paie b LEFT JOIN view_employes e ON e.code = b.employe_code WHERE " +
            c.sql + " ORDER BY b.periode_debut DESC, b.date_creation DESC, b.id DESC",
        c.valeurs);
}

// Adds up whatever list it gets: cancelled payslips count as well unless the caller filtered them
// out.
std::vector<Row> paie_par_mois(const std::vector<Row>& bulletins) {
    struct Somme {
        std::int64_t nb = 0;
        double brut = 0, net = 0, salariales = 0, patronales = 0, impot = 0;
    };
    // Keys start with the year, so descending text order puts the latest month first.
    std::map<std::string, Somme, std::greater<>> mois;
    for (const Row& b : bulletins) {
        // A payslip without a start belongs to no month, so the months can add up to less than the
        // list.
        if (b.est_vide("periode_debut")) continue;
        // The first seven characters are the year and month: "2024-03-15" goes to "2024-03".
        Somme& s = mois[b.texte("periode_debut").substr(0, 7)];
        ++s.nb;
        s.brut += b.reel("salaire_brut");
        s.net += b.reel("salaire_net");
        s.salariales += b.reel("cotisations_salariales");
        s.patronales += b.reel("cotisations_patronales");
        s.impot += b.reel("impot_revenu");
    }
    std::vector<Row> rows;
    // The total cost is the gross pay plus the employer's share: 2000 and 800 give 2800. The
    // employee's contributions and the income tax are reported but not added on top.
    for (const auto& [m, s] : mois)
        rows.push_back({{"mois", m},
                        {"nb", s.nb},
                        {"brut", s.brut},
                        {"net", s.net},
                        {"cotisations_salariales", s.salariales},
                        {"cotisations_patronales", s.patronales},
                        {"impot_revenu", s.impot},
                        {"cout_total", s.brut + s.patronales}});
    return rows;
}

}  // namespace indicateurs

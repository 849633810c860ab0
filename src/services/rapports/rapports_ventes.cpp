// What was sold and bought, month by month, by article and by family.

#include "base/nombres.h"
#include "base/textes.h"
#include "db/lecteurs.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/droits/couts.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/rapports/pieces_rapports.h"
#include "utils/affichage.h"
#include "utils/mois.h"

#include <algorithm>

namespace rapports {

namespace {

using namespace vn_theme;
using indicateurs::FiltreVentes;
using indicateurs::Mensuel;
using indicateurs::Tri;

// Each family name serves both as the label shown and as the value chosen, so the text the user
// picks is the text that filtre hands to the queries.
std::vector<Entree> familles(DatabaseWorker& db) {
    std::vector<Entree> entrees;
    for (auto& f : indicateurs::familles_articles(db)) entrees.push_back({f, f});
    return entrees;
}
// The name "famille" is the key that filtre and invendus read back with choisi. Renaming it here
// alone would cut the filter off from them. The entry "Toutes familles" carries an empty value.
const Filtre FAMILLE{.genre = Filtre::CHOIX,
                     .libelle = a_traduire("Famille"),
                     .nom = "famille",
                     .entrees = {{a_traduire("Toutes familles"), ""}},
                     .lire = familles,
                     .largeur = 170};
// Search filters have no nom: what is typed is read from d.recherche. ca uses it to find a third
// party, the article reports to find an article.
const Filtre ARTICLE{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Article…")};
const Filtre TIERS{.genre = Filtre::RECHERCHE, .libelle = a_traduire("Tiers…")};

// This is the common base of the sales reports. Limits, sort order and montants_seuls are set
// afterwards by the report that needs them, and par_famille also shifts the period of its copy.
FiltreVentes filtre(const Demande& d) {
    return {.periode = d.periode, .perimetre = d.perimetre, .recherche = d.recherche, .famille = d.choisi("famille")};
}

// Month by month ---------------------------------------------------------------------------------------------------------

Sens sens(const Demande& d) {
    // Anything other than "ACHAT" counts as sales, even no choice at all. The two values must stay
    // the same as those of the entries in rapport_ca.
    return d.choisi("sens") == "ACHAT" ? Sens::ACHAT : Sens::VENTE;
}

// Both tabs are answered here. The direction chosen in the request, not the tab it came from,
// decides the query and the labels, while the column keys are the same for both.
Reponse ca(DatabaseWorker& db, const Demande& d) {
    const bool ventes = sens(d) == Sens::VENTE;
    auto rows = indicateurs::ca_par_mois(db, sens(d), d.periode, d.recherche);
    // The rate is written into the rows before mettre_en_tableau reads them.
    for (Row& r : rows) r.mettre("taux", en_taux(indicateurs::taux(r.reel("encaisse"), r.reel("ca_ttc"))));
    Reponse r = mettre_en_tableau(ventes ? tr("RAPPORT CHIFFRE D'AFFAIRES — VENTES") : tr("RAPPORT DES ACHATS"),
                                  {{"mois", a_traduire("Mois"), Donnee::MOIS, 90},
                                   {"ca_ht", ventes ? a_traduire("CA HT") : a_traduire("Achats HT"), Donnee::MONTANT, 140},
                                   {"ca_ttc", ventes ? a_traduire("CA TTC") : a_traduire("Achats TTC"), Donnee::MONTANT, 140},
                                   {"nb", ventes ? a_traduire("Nb ventes") : a_traduire("Nb factures"), Donnee::ENTIER, 80},
                                   {"encaisse", ventes ? a_traduire("Réglé TTC") : a_traduire("Payé TTC"), Donnee::MONTANT, 140},
                                   {"restant", a_traduire("Restant TTC"), Donnee::MONTANT, 130},
                                   {"taux", a_traduire("Taux"), Donnee::TAUX, 70}},
                                  rows);
    // The rate is not totalled, because rates do not add up. The overall one is worked out below
    // from the sums: with 100 paid of 100 in one month and 0 of 300 in the next, it is a quarter,
    // where the mean of the two rates would say half.
    totaliser(r.tableau, {"ca_ht", "ca_ttc", "nb", "encaisse", "restant"});
    // The month is the key each row opens on, and it comes back to pieces_du_mois as its last
    // argument.
    ouvrir(r, rows, "", "mois");
    const double ttc = somme(rows, "ca_ttc");
    r.tableau.figures = {{ventes ? tr("CA HT total") : tr("Achats HT total"), somme(rows, "ca_ht"), Donnee::MONTANT},
                         {ventes ? tr("CA TTC total") : tr("Achats TTC total"), ttc, Donnee::MONTANT},
                         {ventes ? tr("Nombre de ventes") : tr("Factures reçues"), somme(rows, "nb"), Donnee::ENTIER},
                         {ventes ? tr("Taux de règlement") : tr("Taux de paiement"),
                          en_taux(indicateurs::taux(somme(rows, "encaisse"), ttc)), Donnee::TAUX}};
    return r;
}

// Direction, period and third party come from the same request as in ca, so what opens answers to
// the same filters as the row, narrowed to its month.
Reponse pieces_du_mois(DatabaseWorker& db, const Demande& d, const Value& mois) {
    return documents(db, {.sens = sens(d), .periode = du_mois(d.periode, mois.texte()), .tiers = d.recherche});
}

// The two tabs differ in id, title and the order of the two directions. Since ca looks only at the
// choice, switching the type in one tab gives the figures of the other. The purchases tab lists
// "ACHAT" first, and it needs that value to be passed, for sens takes no choice as sales.
Rapport rapport_ca(bool ventes) {
    const Entree v{a_traduire("Ventes"), "VENTE"}, a{a_traduire("Achats"), "ACHAT"};
    return {.id = ventes ? "rapport_ca" : "rapport_achats",
            .onglet = ventes ? a_traduire("Chiffre d'affaires") : a_traduire("Achats"),
            .filtres = {{.genre = Filtre::CHOIX,
                         .libelle = a_traduire("Type"),
                         .nom = "sens",
                         .entrees = ventes ? std::vector{v, a} : std::vector{a, v},
                         .largeur = 100},
                        PERIODE,
                        TIERS},
            .lire = ca,
            .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
            .pieces = pieces_du_mois};
}

// By article ---------------------------------------------------------------------------------------------------------------

/// A line without article stands for its own text, after a mark that no code has.
constexpr char LIBRE = '\n';

// The key is built by hand because a line without code has none to open on. An article "A12" gives
// "A12", a free line "Livraison" gives the mark followed by "Livraison". Targets are added in the
// order of the rows, so this must run after any sorting or cutting.
void ouvrir_articles(Reponse& r, const std::vector<Row>& rows) {
    for (const Row& a : rows) r.cibles.push_back({"", a.est_vide("code") ? Value(LIBRE + a.texte("designation")) : a["code"]});
}
// This undoes what ouvrir_articles did. "A12" is looked up by code, with the search of the
// request. The mark followed by "Livraison" is looked up by its text, with an empty code and no
// search. articles_par_mois opens here too, but with plain codes, so a row of its own without code
// passes neither text nor code.
Reponse pieces_de_l_article(DatabaseWorker& db, const Demande& d, const Value& cle) {
    const std::string code = cle.texte();
    // The mark must be tested before the key is used as a code, and substr(1) then drops exactly
    // that one character. A longer mark would need both this and ouvrir_articles changed.
    const bool libre = code.starts_with(LIBRE);
    return lignes(db,
                  {.periode = d.periode,
                   .perimetre = d.perimetre,
                   .texte = libre ? code.substr(1) : "",
                   .recherche = libre ? "" : d.recherche},
                  "l.article_code", libre ? "" : code);
}
/// Where lists do not show the articles of subscriptions, neither do sales by article.
void dire_ce_qui_manque(DatabaseWorker& db, const Demande& d, Tableau& tableau) {
    // The scope is tested first, so the query runs only when all sales were asked for. The remark
    // is then written only if at least one family falls outside the condition of articles_model;
    // otherwise the table stays as it was.
    if (d.perimetre != PerimetreVentes::TOUT ||
        !db.table("familles_articles").where_raw("NOT " + articles_model::familles_hors_abonnement()).exists())
        return;
    tableau.remarque = tr("Hors articles d'abonnement.");
}

// This answers two kinds of request: a quick one for the first rows, when d.premieres is not zero,
// and the full one with totals, figures and remark.
Reponse articles(DatabaseWorker& db, const Demande& d) {
    FiltreVentes f = filtre(d);
    f.montants_seuls = true;
    f.limite = d.premieres;
    auto rows = indicateurs::ventes_par_article(db, f);
    for (Row& r : rows) r.mettre("taux_marge", en_taux(r["taux_marge"]));
    Reponse r = mettre_en_tableau(tr("RAPPORT VENTES PAR ARTICLE"),
                                  {{"code", a_traduire("Code"), Donnee::TEXTE, 80},
                                   {"designation", a_traduire("Désignation"), Donnee::TEXTE, 220},
                                   {"famille", a_traduire("Famille"), Donnee::TEXTE, 120},
                                   {"qte", a_traduire("Qté vendue"), Donnee::QUANTITE, 90},
                                   {"prix_vente_moy", a_traduire("Prix vente moy."), Donnee::MONTANT, 110},
                                   {"ca_ht", a_traduire("CA HT"), Donnee::MONTANT, 120},
                                   {"marge_ht", a_traduire("Marge HT"), Donnee::COUT, 110},
                                   {"taux_marge", a_traduire("Taux marge"), Donnee::MARGE, 95}},
                                  rows);
    ouvrir_articles(r, rows);
    // Sums over the first rows alone would read as totals of the whole report, so a quick answer
    // stops at the table and its targets.
    if (d.premieres) return r;
    // The average price and the margin rate are left out, as neither can be added from row to row.
    totaliser(r.tableau, {"qte", "ca_ht", "marge_ht"});
    // Free lines count in the quantity and the amounts but not as articles: two rows with a code
    // and one without show 2 articles sold, with sums over all three. The margin goes through
    // cout_lisible here because the figure is typed as MONTANT, where its column is a COUT.
    r.tableau.figures = {
        {tr("Articles vendus"), std::ranges::count_if(rows, [](const Row& a) { return !a.est_vide("code"); }), Donnee::ENTIER},
        {tr("Qté totale"), somme(rows, "qte"), Donnee::QUANTITE},
        {tr("CA HT total"), somme(rows, "ca_ht"), Donnee::MONTANT},
        {tr("Marge HT totale"), cout_lisible(somme(rows, "marge_ht")), Donnee::MONTANT}};
    dire_ce_qui_manque(db, d, r.tableau);
    return r;
}

/// A column that tells the place of each row, from 1 on.
void numeroter(std::vector<Row>& rows) {
    // The rank is raised before it is written, so the first row gets 1. It follows the present
    // order of the rows, which must therefore be final.
    std::int64_t rang = 0;
    for (Row& r : rows) r.mettre("rang", ++rang);
}

Reponse meilleures(DatabaseWorker& db, const Demande& d) {
    // Without the right to see costs, a sort by margin falls back to turnover, since the order
    // alone would tell which articles earn the most. The title and the figures take their wording
    // from this corrected value, so they name the sort really applied.
    const std::string tri = d.choisi("tri") == "MARGE" && !peut_voir_couts() ? "CA" : d.choisi("tri"), nombre = d.choisi("top");
    FiltreVentes f = filtre(d);
    // Turnover is the default: any value other than "QTE" or "MARGE", even an empty one, ends
    // there.
    f.tri = tri == "QTE" ? Tri::QTE : tri == "MARGE" ? Tri::MARGE : Tri::CA;
    // A number that cannot be read gives a top 10.
    f.limite = lire_entier(nombre).value_or(10);
    f.montants_seuls = true;
    auto rows = indicateurs::ventes_par_article(db, f, true);
    for (Row& r : rows) r.mettre("taux_marge", en_taux(r["taux_marge"]));
    numeroter(rows);
    const std::string critere = tri == "QTE" ? tr("Quantité") : tri == "MARGE" ? tr("Marge") : tr("CA");
    Reponse r =
        mettre_en_tableau(tr("TOP {n} ARTICLES PLUS VENDUS (PAR {critere})", {{"n", f.limite}, {"critere", majuscules(critere)}}),
                          {{"rang", a_traduire("Rang"), Donnee::ENTIER, 50},
                           {"code", a_traduire("Code"), Donnee::TEXTE, 80},
                           {"designation", a_traduire("Désignation"), Donnee::TEXTE, 220},
                           {"qte", a_traduire("Qté vendue"), Donnee::QUANTITE, 90},
                           {"ca_ht", a_traduire("CA HT"), Donnee::MONTANT, 120},
                           {"marge_ht", a_traduire("Marge HT"), Donnee::COUT, 120},
                           {"taux_marge", a_traduire("Taux marge"), Donnee::MARGE, 95}},
                          rows);
    ouvrir_articles(r, rows);
    // The label gives the number asked for, the value the number found: a top 50 in a period where
    // 32 articles were sold shows 32. The sums beside it cover these rows only, hence their
    // wording as cumulated rather than total.
    r.tableau.figures = {{tr("Top {top_n} — plus vendus", {{"top_n", f.limite}}), std::ssize(rows), Donnee::ENTIER},
                         {tr("Qté cumulée"), somme(rows, "qte"), Donnee::QUANTITE},
                         {tr("CA HT cumulé"), somme(rows, "ca_ht"), Donnee::MONTANT},
                         {tr("Critère de tri"), critere}};
    dire_ce_qui_manque(db, d, r.tableau);
    return r;
}

// No period is used: an article is listed by its days without a sale, or because it never had one.
// The ranks follow the order in which the query returns the rows.
Reponse invendus(DatabaseWorker& db, const Demande& d) {
    // A shop with fewer articles than that would find its best one here, without the days.
    auto rows = indicateurs::articles_invendus(db, {.famille = d.choisi("famille"),
                                                    .recherche = d.recherche,
                                                    .depuis_jours = indicateurs::JOURS_INVENDU,
                                                    .jamais_vendus = true});
    numeroter(rows);
    std::int64_t jamais = 0;
    double total = 0, maximum = 0;
    // One pass gathers the days for every row and, past the test, handles the articles never sold.
    // The days are added before that test, so these articles weigh in the mean and the maximum
    // too: rows of 200 and 400 days, the second never sold, give one never sold, a mean of 300 and
    // a maximum of 400.
    for (Row& r : rows) {
        total += r.reel("jours_sans_vente");
        maximum = std::max(maximum, r.reel("jours_sans_vente"));
        if (!r.est_null("derniere_vente")) continue;
        ++jamais;
        // The text takes the place of a null date, and must do so before the table is built from
        // the rows. The count relies on the null, so it cannot be made after this.
        r.mettre("derniere_vente", tr("Jamais vendu"));
    }
    Reponse r = mettre_en_tableau(tr("TOP {n} ARTICLES INVENDUS", {{"n", 100}}),
                                  {{"rang", a_traduire("Rang"), Donnee::ENTIER, 50},
                                   {"code", a_traduire("Référence¦article"), Donnee::TEXTE, 100},
                                   {"designation", a_traduire("Désignation"), Donnee::TEXTE, 220},
                                   {"famille", a_traduire("Famille"), Donnee::TEXTE, 130},
                                   {"derniere_vente", a_traduire("Dernière vente"), Donnee::DATE, 100},
                                   {"jours_sans_vente", a_traduire("Jours sans vente"), Donnee::ENTIER, 110}},
                                  rows);
    ouvrir(r, rows, "", "code");
    // These two figures are finished text with their unit, which is why they are given no type
    // below.
    const auto jours = [](double n) { return tr("{n} j", {{"n", affichage::entier(n)}}); };
    // With no rows the mean is set to 0, as dividing by their number would give no usable value.
    r.tableau.figures = {{tr("Top {n} — invendus", {{"n", 100}}), std::ssize(rows), Donnee::ENTIER},
                         {tr("Jamais vendus"), jamais, Donnee::ENTIER},
                         {tr("Jours sans vente moy."), jours(rows.empty() ? 0 : total / double(rows.size()))},
                         {tr("Jours sans vente max."), jours(maximum)}};
    r.tableau.remarque =
        tr("Articles jamais vendus, ou sans vente depuis {jours} jours ou plus.", {{"jours", indicateurs::JOURS_INVENDU}});
    return r;
}
// The request is left aside on purpose of the list: its articles have no recent sale or none at
// all, so every line of the article is asked for, with no period, scope or search.
Reponse toutes_les_ventes(DatabaseWorker& db, const Demande&, const Value& code) {
    return lignes(db, {}, "l.article_code", code.texte());
}

// By family ------------------------------------------------------------------------------------------------------------------

/// What each sold, in a quarter of the time that all its figures take.
std::vector<Row> ca_des_familles(DatabaseWorker& db, const FiltreVentes& f) {
    // Only the code, the name and the turnover are filled here. That is enough for the first page
    // of par_famille, which can sort by turnover and give shares but no margin.
    auto familles = db.fetch_all("SELECT code AS famille_code, libelle AS famille FROM familles_articles");
    // Articles without family get a row with an empty code, the key under which their turnover is
    // looked up just below.
    familles.push_back({{"famille_code", ""}, {"famille", indicateurs::SANS_FAMILLE}});
    const auto ca = indicateurs::ca_par_famille(db, f);
    // Families absent from the turnover map are dropped first. The loop after it relies on this,
    // because at would throw for a missing code.
    std::erase_if(familles, [&](const Row& r) { return !ca.contains(r.texte("famille_code")); });
    for (Row& r : familles) r.mettre("ca_ht", ca.at(r.texte("famille_code")));
    return familles;
}

Reponse par_famille(DatabaseWorker& db, const Demande& d) {
    // Both bounds move back twelve months, so January to March 2024 is compared with January to
    // March 2023. A bound that is no readable date becomes empty.
    const auto un_an_avant = [](const std::string& jour) {
        const auto date = Date::lire(jour);
        return date ? date->plus_mois(-12).texte() : "";
    };
    // The choice is used directly as the name of the row field to sort on, so the entries of the
    // filter must be fields of the rows. As in meilleures, margin gives way to turnover for those
    // who may not see costs.
    const std::string tri = d.choisi("tri") == "marge_ht" && !peut_voir_couts() ? "ca_ht" : d.choisi("tri");
    // The quick rows hold no margin or quantity, so their first ones could not be told in another
    // order. An empty answer is given instead.
    if (d.premieres && tri != "ca_ht") return {};
    FiltreVentes f = filtre(d);
    // Only the period of this copy is shifted. The current year calls filtre again, so scope and
    // search are the same on both sides of the comparison.
    f.periode = {un_an_avant(d.periode.debut), un_an_avant(d.periode.fin)};
    std::vector<Row> rows;
    std::map<std::string, double> avant;
    // The quick way leaves avant empty and needs one turnover query. The full way hands two tasks
    // to repartir, each with its own worker and its own variable to fill. The code below reads
    // both, so they must be done when repartir returns.
    if (d.premieres)
        rows = ca_des_familles(db, filtre(d));
    else
        lecteurs::repartir(db, {[&](DatabaseWorker& autre) { avant = indicateurs::ca_par_famille(autre, f); },
                                [&](DatabaseWorker& autre) {
                                    // A ticked box gives a value that is not empty, and asks for
                                    // the families without sales as well.
                                    rows = indicateurs::ventes_par_famille(autre, filtre(d), !d.choisi("inactives").empty());
                                }});

    // The largest value comes first and equal ones follow by name. This must precede the cut to
    // the first rows, or the wrong families would be kept.
    std::ranges::stable_sort(rows, [&](const Row& a, const Row& b) {
        const double x = a.reel(tri), y = b.reel(tri);
        return x != y ? x > y : comparer(a.texte("famille"), b.texte("famille")) < 0;
    });
    // The sums are taken before the cut, so that shares refer to all families. One that sold 200
    // out of 1000 shows a fifth, even if only ten rows remain.
    const double ca = somme(rows, "ca_ht"), marge = somme(rows, "marge_ht");
    if (d.premieres && std::ssize(rows) > d.premieres) rows.resize(static_cast<std::size_t>(d.premieres));
    double total_avant = 0;
    // The whole map is added up, not just the families in the table, so one that sold last year
    // and nothing since still counts in the overall change.
    for (const auto& [_, montant] : avant) total_avant += montant;
    const auto signe = [](double x, double reference) {
        const auto e = indicateurs::evolution(x, reference);
        return e ? affichage::evolution(*e) : "—";
    };
    std::int64_t vendues = 0;
    // This points into rows, so they must not be sorted, resized or copied elsewhere between the
    // loop and the figures that read it.
    const Row* premiere = nullptr;
    for (Row& r : rows) {
        r.mettre("part_ca", en_taux(indicateurs::taux(r.reel("ca_ht"), ca)));
        if (d.premieres) continue;  // the others follow
        r.mettre("taux_marge", en_taux(r["taux_marge"]));
        // A family with no turnover a year earlier counts as 0, and signe shows a dash if no
        // change can be given from that.
        const double n1 = avant.contains(r.texte("famille_code")) ? avant.at(r.texte("famille_code")) : 0;
        r.mettre("ca_n1", n1).mettre("evol_n1", signe(r.reel("ca_ht"), n1));
        // A row counts as sold if either value differs from zero, so an amount without quantity is
        // kept. Families listed only because the box was ticked stop here.
        if (r.reel("qte") == 0 && r.reel("ca_ht") == 0) continue;
        ++vendues;
        // The best family is searched for because the table may be sorted otherwise: by quantity,
        // a family with 300 may stand above one with 500. On equal turnover the one higher in the
        // table stays.
        if (!premiere || r.reel("ca_ht") > premiere->reel("ca_ht")) premiere = &r;
    }
    Reponse r = mettre_en_tableau(tr("RAPPORT VENTES PAR FAMILLE"),
                                  {{"famille", a_traduire("Famille"), Donnee::TEXTE, 200},
                                   {"nb_articles", a_traduire("Articles"), Donnee::ENTIER, 70},
                                   {"qte", a_traduire("Qté vendue"), Donnee::QUANTITE, 90},
                                   {"ca_ht", a_traduire("CA HT"), Donnee::MONTANT, 120},
                                   {"part_ca", a_traduire("Part du CA"), Donnee::TAUX, 90},
                                   {"marge_ht", a_traduire("Marge HT"), Donnee::COUT, 120},
                                   {"taux_marge", a_traduire("Taux marge"), Donnee::MARGE, 90},
                                   {"nb_clients", a_traduire("Clients"), Donnee::ENTIER, 70},
                                   {"nb_documents", a_traduire("Documents"), Donnee::ENTIER, 80},
                                   {"derniere_vente", a_traduire("Dernière vente"), Donnee::DATE, 95, "—"},
                                   {"ca_n1", a_traduire("CA N-1"), Donnee::MONTANT, 120},
                                   {"evol_n1", a_traduire("Évol. N-1"), Donnee::TAUX, 90}},
                                  rows);
    if (d.premieres) return r;
    totaliser(r.tableau, {"qte", "ca_ht", "marge_ht"});
    ouvrir(r, rows, "", "famille_code");
    r.tableau.figures = {
        {tr("Familles vendues"), vendues, Donnee::ENTIER},
        {tr("CA HT total"), ca, Donnee::MONTANT},
        {tr("Marge HT totale"), cout_lisible(marge), Donnee::MONTANT},
        {tr("Taux de marge"), cout_lisible(en_taux(indicateurs::taux(marge, ca))), Donnee::TAUX},
        {tr("1re famille"),
         premiere ? premiere->texte("famille") + " (" + affichage::valeur((*premiere)["part_ca"], Donnee::TAUX) + ")" : "—"},
        {tr("Évolution N-1"), signe(ca, total_avant)}};
    dire_ce_qui_manque(db, d, r.tableau);
    return r;
}
// No search is passed on, as this report has no search filter. The code may be empty, for the row
// of articles without family.
Reponse pieces_de_la_famille(DatabaseWorker& db, const Demande& d, const Value& code) {
    return lignes(db, {.periode = d.periode, .perimetre = d.perimetre}, "a.famille_code", code.texte());
}

// One column a month -----------------------------------------------------------------------------------------------------------

Reponse articles_par_mois(DatabaseWorker& db, const Demande& d) {
    const auto mois = indicateurs::mois_entre(d.periode.debut, d.periode.fin);
    // Without a month there are no columns to build, so the answer is empty.
    if (mois.empty()) return {};
    Reponse r{.tableau = {.titre = tr("RAPPORT ARTICLES PAR MOIS"),
                          .colonnes = {{"code", a_traduire("Référence¦article"), Donnee::TEXTE, 120},
                                       {"designation", a_traduire("Désignation"), Donnee::TEXTE, 160}}}};
    // The columns depend on where the table goes. Three months give 2 + 6 + 2 = 10 columns in a
    // spreadsheet, with quantity and amount apart as numbers, and 2 + 3 + 2 = 7 on screen, where
    // one text holds both. The loop over the months further down must add its values in the same
    // order and number.
    for (const auto& m : mois) {
        const std::string libelle = libelle_mois_court(m, true);
        if (d.tableur) {
            r.tableau.colonnes.emplace_back(m + "-qte", tr("{mois} Qté", {{"mois", libelle}}), Donnee::QUANTITE, 80);
            r.tableau.colonnes.emplace_back(m + "-ca", tr("{mois} CA HT", {{"mois", libelle}}), Donnee::MONTANT, 115);
        } else {
            r.tableau.colonnes.emplace_back(libelle, 115, Alignement::DROITE);
        }
    }
    r.tableau.colonnes.emplace_back("qte", a_traduire("Total Qté"), Donnee::QUANTITE, 95);
    r.tableau.colonnes.emplace_back("ca", a_traduire("Total CA HT"), Donnee::MONTANT, 125);
    double quantite = 0, montant = 0;
    std::int64_t vendus = 0;
    // Each article is turned into a row as it is handed over, and the totals are kept along the
    // way, so no list of articles is held besides the table.
    indicateurs::parcourir_articles_par_mois(db, filtre(d), [&](const Mensuel& e) {
        std::vector<Value> valeurs;
        valeurs.reserve(r.tableau.colonnes.size());
        valeurs.assign({e.code, e.libelle});
        for (const auto& m : mois) {
            // A month without sales is missing from the map and takes an empty cell. Skipping it
            // would shift the later values under the wrong months.
            const auto vendu = e.mois.find(m);
            const Mensuel::Cellule c = vendu == e.mois.end() ? Mensuel::Cellule() : vendu->second;
            // The spreadsheet gets its zeros as numbers. On screen a dash appears only if both are
            // zero, so a quantity of 0 with an amount still shows.
            if (d.tableur)
                valeurs.insert(valeurs.end(), {c.nombre, c.montant});
            else
                valeurs.emplace_back(c.nombre == 0 && c.montant == 0
                                         ? "—"
                                         : affichage::quantite(c.nombre) + " / " + affichage::montant(c.montant));
        }
        valeurs.emplace_back(e.total.nombre);
        valeurs.emplace_back(e.total.montant);
        r.tableau.lignes.emplace_back(std::move(valeurs));
        // The target is added together with its row, which keeps the two lists in step.
        r.cibles.push_back({"", e.code});
        quantite += e.total.nombre;
        montant += e.total.montant;
        // The test adds 1 for a row with a code and 0 for one without, so the latter counts in the
        // sums but not as an article.
        vendus += !e.code.empty();
    });
    totaliser(r.tableau, {"qte", "ca"});
    r.tableau.figures = {{tr("Articles vendus"), vendus, Donnee::ENTIER},
                         {tr("Mois couverts"), std::ssize(mois), Donnee::ENTIER},
                         {tr("Qté totale"), quantite, Donnee::QUANTITE},
                         {tr("CA HT total"), montant, Donnee::MONTANT}};
    dire_ce_qui_manque(db, d, r.tableau);
    return r;
}

}  // namespace

const Rapport CHIFFRE_D_AFFAIRES = rapport_ca(true), ACHATS = rapport_ca(false);

// A report with premiere_page needs a lire that heeds d.premieres, as articles and par_famille do.
const Rapport ARTICLES = {.id = "rapport_articles_ventes",
                          .onglet = a_traduire("Articles"),
                          .filtres = {PERIODE, FAMILLE, ARTICLE, PERIMETRE},
                          .lire = articles,
                          .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
                          .premiere_page = true,
                          .pieces = pieces_de_l_article};

// autre_tableur goes with the two layouts of articles_par_mois: the rows on screen hold joined
// text, so a spreadsheet needs an answer of its own, read with d.tableur set.
const Rapport ARTICLES_PAR_MOIS = {.id = "rapport_articles_mois",
                                   .onglet = a_traduire("Articles/mois"),
                                   .filtres = {PERIODE, ARTICLE, PERIMETRE},
                                   .lire = articles_par_mois,
                                   .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
                                   .autre_tableur = true,
                                   .pieces = pieces_de_l_article};

// The sort values are names of row fields, since par_famille sorts on them directly. The six
// colours match its six figures, in the same order.
const Rapport FAMILLES = {
    .id = "rapport_ventes_familles",
    .onglet = a_traduire("Familles"),
    .filtres = {PERIODE,
                {.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Trier par"),
                 .nom = "tri",
                 .entrees = {{a_traduire("CA"), "ca_ht"}, {a_traduire("Marge"), "marge_ht"}, {a_traduire("Quantité"), "qte"}},
                 .largeur = 110},
                {.genre = Filtre::CASE, .libelle = a_traduire("Familles sans vente"), .nom = "inactives"},
                PERIMETRE},
    .lire = par_famille,
    .puces = {BLUE, SUCCESS, WARNING, BLUE_LIGHT, BLUE, BLUE_LIGHT},
    .premiere_page = true,
    .graphique = Graphique{a_traduire("CA et marge HT par famille (10 premières)"), "famille", {"ca_ht", "marge_ht"}, 10},
    .pieces = pieces_de_la_famille};

// These sort values are codes that meilleures compares one by one, unlike the field names used by
// FAMILLES. The values of "top" must be whole numbers, or the report falls back to 10.
const Rapport MEILLEURES_VENTES = {
    .id = "top_articles_plus_vendus",
    .onglet = a_traduire("Meilleures ventes"),
    .filtres = {{.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Top"),
                 .nom = "top",
                 .entrees = {{"10", "10"}, {"50", "50"}, {"100", "100"}, {"200", "200"}, {"500", "500"}},
                 .largeur = 80},
                PERIODE,
                {.genre = Filtre::CHOIX,
                 .libelle = a_traduire("Trier par"),
                 .nom = "tri",
                 .entrees = {{a_traduire("CA"), "CA"}, {a_traduire("Quantité"), "QTE"}, {a_traduire("Marge"), "MARGE"}},
                 .largeur = 110},
                PERIMETRE},
    .lire = meilleures,
    .puces = {BLUE, BLUE_LIGHT, SUCCESS, WARNING},
    .pieces = pieces_de_l_article};

// The family filter keeps the key "famille" but fills its list from another source than FAMILLE.
// There is no period, because invendus counts in days without sale.
const Rapport INVENDUS = {.id = "top_100_articles_invendus",
                          .onglet = a_traduire("Top 100 invendus"),
                          .filtres = {{.genre = Filtre::CHOIX,
                                       .libelle = a_traduire("Famille"),
                                       .nom = "famille",
                                       .entrees = {{a_traduire("Toutes familles"), ""}},
                                       .lire = familles_en_stock,
                                       .largeur = 170},
                                      ARTICLE},
                          .lire = invendus,
                          .puces = {BLUE, DANGER, WARNING, BLUE_LIGHT},
                          .pieces = toutes_les_ventes};

}  // namespace rapports

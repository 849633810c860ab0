// What has to be bought, and what will have to be thrown away.

#include "services/assistant/outils_communs.h"

#include "db/marques.h"
#include "modules/modeles.h"
#include "services/assistant/ecrans.h"
#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/stock/flux_stock.h"
#include "services/stock/grand_livre_stock.h"
#include "utils/affichage.h"

namespace assistant::outils {

/// Their figures are those of all depots.
static bool depots_restreints(const Appel& a, Reponse& refus) {
    // An empty result means no restriction. Otherwise the refusal is put into the second argument
    // and true tells the caller to return it at once.
    if (!depots_autorises(a.db)) return false;
    refus = refuser(tr("Cette consultation du stock global n'est pas disponible avec des dépôts restreints."));
    return true;
}

// Gives the article codes whose family code equals the given one. It serves the two lists below
// that are fetched for all families and then narrowed by code.
static std::set<std::string> codes_de_la_famille(const Appel& a, const Entite& famille) {
    std::set<std::string> codes;
    for (const Row& row : a.db.fetch_all("SELECT code FROM articles WHERE famille_code = ?", {famille.code}))
        codes.insert(row.texte("code"));
    return codes;
}

// Fetches the alerts of all articles, narrows them to the family if one is named, and only then
// counts, so that the sentence, the table and the list agree.
Reponse alertes_stock(const Appel& a) {
    Reponse r;
    if (depots_restreints(a, r)) return r;
    auto rows = indicateurs::alertes_stock(a.db, 0, true);
    const Entite* famille = a.demande.nom(Entite::FAMILLE);
    // The set is built once in the capture, so the family is queried once and not for each row.
    if (famille)
        std::erase_if(rows,
                      [siens = codes_de_la_famille(a, *famille)](const Row& row) { return !siens.contains(row.texte("code")); });
    const auto ruptures = std::ranges::count_if(rows, [](const Row& row) { return row.vrai("rupture"); });
    // This assignment replaces the whole reply, so source, period, text and actions can only be
    // set after it.
    r = en_tableau(a, a_traduire("Alertes stock"), {"code", "designation", "stock", "stock_mini"}, rows);
    r.source = tr("Tableau de bord — Alertes stock");
    r.periode = a.situation();
    const ChampsTr champs = {{"n", affichage::entier(double(rows.size()))}, {"ruptures", affichage::entier(double(ruptures))}};
    // The wording goes by the number of rows: with one, the sentence leaves open whether the
    // article is out of stock or just low; from two on, it tells how many are out.
    r.texte = rows.empty()
                  ? tr("Aucun article en rupture ni sous son stock minimum.")
                  : tr(selon(std::ssize(rows), a_traduire("1 article est en rupture ou à son stock minimum."),
                             a_traduire("{n} articles sont en rupture ou à leur stock minimum, dont {ruptures} en rupture.")),
                       champs);
    if (famille) {
        r.texte = famille->libelle + " — " + r.texte;
        r.perimetre = famille->libelle;
    }
    dire_les_premiers(r, rows, "designation", [](const Row& row) { return affichage::quantite(row.reel("stock")); });
    // The purchase proposal is offered only if there is something to order and the screen can be
    // opened; an empty optional adds no action.
    if (const auto commander = rows.empty() ? std::nullopt : ecrans::ouvrir(a.db, "proposition_commandes"))
        r.actions.push_back(*commander);
    return r;
}

// Answers two questions. An article named without a horizon asks when it next expires; anything
// else asks which lots expire within a number of days, 30 unless told otherwise.
Reponse lots_peremption(const Appel& a) {
    Reponse r;
    if (depots_restreints(a, r)) return r;
    const Entite* article = a.demande.nom(Entite::ARTICLE);
    const auto codes = article ? codes_de(*article) : std::vector<std::string>();
    // A hundred years of 365 days, standing for no limit. It also serves as the mark, tested
    // below, that selects the answer about the next expiry.
    constexpr int TOUS = 36500;
    // A named article asked for 60 days gets 60 and the list answer; without a number it gets the
    // no-limit value; no article and no number gives 30.
    const int horizon = a.demande.horizon_jours.value_or(article ? TOUS : 30);
    auto rows = indicateurs::lots_a_perimer(a.db, horizon, 0, a.jour.texte());
    // Both filters run before anything is counted, since the counts, the table and the sums of
    // quantities all read these rows.
    if (article) std::erase_if(rows, [&](const Row& row) { return std::ranges::count(codes, row.texte("article_code")) == 0; });
    const Entite* famille = a.demande.nom(Entite::FAMILLE);
    if (famille) {
        const auto siens = codes_de_la_famille(a, *famille);
        std::erase_if(rows, [&](const Row& row) { return !siens.contains(row.texte("article_code")); });
    }
    // Negative days left mean expired. A lot that expires today has 0 and still counts as to come.
    const auto perimes = std::ranges::count_if(rows, [](const Row& row) { return row.entier("jours_restants") < 0; });
    r = en_tableau(
        a, a_traduire("Lots qui périment"),
        {"article_code", "article_designation", "numero_lot", "date_peremption", "jours_restants", "quantite_en_stock"}, rows);
    r.source = tr("Suivi des lots — péremption");
    // The two counts add up to the number of rows: 5 lots with 2 expired leave 3 to come. The date
    // is today plus the horizon.
    const ChampsTr champs = {{"n", affichage::entier(double(rows.size()))},
                             {"perimes", affichage::entier(double(perimes))},
                             {"a_venir", affichage::entier(double(std::ssize(rows) - perimes))},
                             {"date", fmt_date(a.jour.plus_jours(horizon).texte())},
                             {"jours", horizon}};
    // The article has to be tested too: a request without one that asks for the same huge horizon
    // must get the list answer.
    if (article && horizon == TOUS) {  // « le lait périme quand »
        // Takes the first lot that has not expired, so it relies on the rows coming in order of
        // expiry. If all have expired, the text says that none is to come.
        const auto prochain = std::ranges::find_if(rows, [](const Row& row) { return row.entier("jours_restants") >= 0; });
        r.periode = a.situation();
        r.perimetre = article->libelle;
        r.texte = nommer(*article) + " — " +
                  (prochain == rows.end() ? tr("aucun lot en stock n'a de péremption à venir.")
                                          : tr("prochaine péremption le {date}, lot {lot}.",
                                               {{"date", fmt_date(prochain->texte("date_peremption").substr(0, 10))},
                                                {"lot", (*prochain)["numero_lot"]}}));
        if (perimes) {
            double gate = 0;
            // Only expired lots add to the quantity here; the lots to come are left to the table.
            for (const Row& row : rows) gate += row.entier("jours_restants") < 0 ? row.reel("quantite_en_stock") : 0;
            r.texte += "\n" +
                       tr(selon(perimes, a_traduire("1 lot en stock est déjà périmé."),
                                a_traduire("{n} lots en stock sont déjà périmés.")),
                          {{"n", affichage::entier(double(perimes))}}) +
                       " " + tr_valeur(tr("Quantité"), affichage::quantite(gate)) + ".";
        }
        return r;
    }
    r.periode = tr("Péremption au plus tard le {date} ({jours} jours), périmés compris", champs);
    // Three cases: no lot, all expired, or a mix. In the last one a single row cannot be expired,
    // or the second case would have taken it, so the singular sentence may say that it expires by
    // the date.
    r.texte = rows.empty() ? tr("Aucun lot en stock ne périme dans ce délai.")
              : perimes == std::ssize(rows)
                  ? tr(selon(perimes, a_traduire("1 lot en stock est déjà périmé."),
                             a_traduire("{n} lots en stock sont déjà périmés.")),
                       champs)
                  : tr(selon(std::ssize(rows), a_traduire("1 lot en stock périme d'ici le {date}."),
                             a_traduire("Lots en stock : {perimes} déjà périmés, {a_venir} de plus d'ici le {date}.")),
                       champs);
    if (!rows.empty()) {
        double tout = 0, gate = 0;
        // One pass makes both sums. Lots of 10 and 5, with the second expired, give 15 in all, of
        // which 5 have expired.
        for (const Row& row : rows) {
            tout += row.reel("quantite_en_stock");
            if (row.entier("jours_restants") < 0) gate += row.reel("quantite_en_stock");
        }
        r.texte += "\n" + tr("Quantité : {tout}, dont {gate} déjà périmés.",
                             {{"tout", affichage::quantite(tout)}, {"gate", affichage::quantite(gate)}});
    }
    // With both named, the article gives the name and the scope, though the rows were narrowed by
    // both.
    if (const Entite* eux = article ? article : famille) {
        r.perimetre = eux->libelle;
        r.texte = nommer(*eux) + " — " + r.texte;
    }
    dire_les_premiers(r, rows, "article_designation",
                      [](const Row& row) { return fmt_date(row.texte("date_peremption").substr(0, 10)); });
    return r;
}

/// The same of each depot or family, the largest first.
static Reponse valeurs_du_stock(const Appel& a) {
    const bool depots = a.demande.champ == "depots";
    std::vector<Row> rows;
    if (depots) {
        // The order goes by column position: value first, the largest on top, then the depot's
        // name. Moving a column in the SELECT changes the sort.
        rows = a.db.fetch_all(
            "SELECT depot_libelle AS depot, SUM(stock_reel) AS stock_reel, SUM(valeur_stock) AS valeur_stock FROM"
            " view_stock_par_depot GROUP BY depot_libelle ORDER BY 3 DESC, 1");
    } else {
        // The report gives rows by article, so the families are added up here. Articles without a
        // family label are gathered under one common name.
        std::map<std::string, double> familles;
        for (const Row& row : indicateurs::etat_stock(a.db))
            familles[row.texte("famille_libelle", indicateurs::SANS_FAMILLE)] += row.reel("valeur_stock_total");
        for (const auto& [famille, valeur] : familles) rows.push_back({{"famille", famille}, {"valeur_stock", valeur}});
        // The map hands the families over by name, and the stable sort keeps that order between
        // equal values.
        std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("valeur_stock"); });
    }
    // The same key names the column of the table and the label of the list, and must match the one
    // used in the rows above.
    const char* nom = depots ? "depot" : "famille";
    Reponse r = en_tableau(a, a_traduire("Valeur du stock"),
                           depots ? std::vector<std::string_view>{nom, "stock_reel", "valeur_stock"}
                                  : std::vector<std::string_view>{nom, "valeur_stock"},
                           rows);
    double total = 0;
    for (const Row& row : rows) total += row.reel("valeur_stock");
    r.texte = tr("Valeur du stock : {montant} HT, au coût moyen.", {{"montant", affichage::argent(total)}});
    r.source = tr("Rapports — Situation de stock");
    r.periode = a.situation();
    // Only the depot rows carry a quantity, so the family lines show the value alone.
    dire_les_premiers(r, rows, nom, [&](const Row& row) {
        return (depots ? affichage::quantite(row.reel("stock_reel")) + " — " : "") + affichage::argent(row.reel("valeur_stock"));
    });
    return r;
}

/// In the evening of the last day asked, as the ledger has it.
static Reponse valeur_passee(const Appel& a, const Entite* article, const Entite* famille) {
    double valeur = 0, quantite = 0;
    // Start and end are the same day, so the balance read is that of the evening of the last day.
    // An article with a single code is filtered by the ledger. One with several codes, such as A1
    // and A2, leaves that filter empty, and the accounts are picked by code in the loop.
    for (const auto& compte :
         grand_livre_stock::comptes(a.db, {.debut = a.periode.fin,
                                           .fin = a.periode.fin,
                                           .article_code = article && article->codes.empty() ? article->code : "",
                                           .famille_code = famille ? famille->code : ""}))
        if (!article || article->codes.empty() || std::ranges::count(article->codes, compte.article_code))
            valeur += compte.solde.valeur, quantite += compte.solde.quantite;
    const Entite* lui = article ? article : famille;
    Reponse r = repondre((lui ? nommer(*lui) + " — " : "") +
                         tr("Valeur du stock le {date} au soir : {montant} HT.",
                            {{"date", fmt_date(a.periode.fin)}, {"montant", affichage::argent(valeur)}}));
    // The quantity is told for a named article or family, not for the whole stock.
    if (lui) r.texte += "\n" + tr_valeur(tr("Quantité"), affichage::quantite(quantite));
    r.source = tr("Grand livre des stocks");
    r.periode = tr("Situation au {date}", {{"date", fmt_date(a.periode.fin)}});
    if (lui) r.perimetre = lui->libelle;
    return r;
}

/// What the goods cost that lie there: of all, of a family or of one article.
Reponse valeur_stock(const Appel& a) {
    Reponse r;
    // The right to see costs comes first, as each answer below shows a value.
    if (!peut_voir_couts()) return refuser();
    if (depots_restreints(a, r)) return r;
    const Entite *article = a.demande.nom(Entite::ARTICLE), *famille = a.demande.nom(Entite::FAMILLE),
                 *depot = a.demande.nom(Entite::DEPOT);
    if (depot) {
        // Read from the same view that gives the values by depot, so one depot's figure agrees
        // with its line in that list.
        const double valeur =
            a.db.fetch_scalar("SELECT SUM(valeur_stock) FROM view_stock_par_depot WHERE code_depot = ?", {depot->code}).reel();
        r = repondre(depot->libelle + " — " +
                     tr("Valeur du stock : {montant} HT, au coût moyen.", {{"montant", affichage::argent(valeur)}}));
        r.source = tr("Articles & Stock");
        r.periode = a.situation();
        r.perimetre = depot->libelle;
        return r;
    }
    // A breakdown by depot or family is handed over before the single total is worked out.
    if (a.demande.champ == "depots" || a.demande.champ == "familles") return valeurs_du_stock(a);
    // Looks at the period in the request itself: only when one was asked for is the ledger read.
    // Otherwise the present stock is valued.
    if (a.demande.periode) return valeur_passee(a, article, famille);
    // The family is filtered by its label here, while the ledger takes its code. The article is
    // filtered afterwards by its codes, as it may have several.
    auto rows = indicateurs::etat_stock(a.db, {.famille = famille ? famille->libelle : ""});
    if (article)
        std::erase_if(rows, [codes = codes_de(*article)](const Row& row) {
            return std::ranges::count(codes, row.texte("code_article")) == 0;
        });
    const Entite* lui = article ? article : famille;
    // The total is made from the rows that are left, so the filters above have to run first.
    r.texte = (lui ? nommer(*lui) + " — " : "") + tr("Valeur du stock : {montant} HT, au coût moyen.",
                                                     {{"montant", affichage::argent(indicateurs::synthese_stock(rows).valeur)}});
    r.source = tr("Rapports — Situation de stock");
    r.periode = a.situation();
    if (lui) r.perimetre = lui->libelle;
    return r;
}

/// All that there is, or of what there is most.
Reponse etat_stock(const Appel& a) {
    Reponse r;
    if (depots_restreints(a, r)) return r;
    // Asking for the value without the right to costs is refused. Any other question is still
    // answered, with the value left out of the columns and the text.
    const bool valeur = a.demande.champ == "valeur", couts = peut_voir_couts();
    if (valeur && !couts) return refuser();
    std::vector<Row> rows;
    double quantite = 0, vaut = 0;
    for (const Row& s : indicateurs::etat_stock(a.db)) {
        // Empty and negative stocks enter neither the count nor the sums: stocks of 5, 0 and -2
        // are told as 1 article and a quantity of 5.
        if (s.reel("stock_reel_total") <= 0) continue;
        quantite += s.reel("stock_reel_total"), vaut += s.reel("valeur_stock_total");
        rows.push_back({{"code", s["code_article"]},
                        {"designation", s["designation"]},
                        {"stock_reel", s["stock_reel_total"]},
                        {"valeur_stock", s["valeur_stock_total"]}});
    }
    // The one measure drives both the sort and the figure in the list, so the ranking shows what
    // it was ranked by.
    const char* mesure = valeur ? "valeur_stock" : "stock_reel";
    std::ranges::stable_sort(rows, std::greater(), [&](const Row& row) { return row.reel(mesure); });
    // The rows hold the value for every user. This list of columns decides whether the table is
    // asked to show it, so the check on costs must stay here.
    std::vector<std::string_view> colonnes{"code", "designation", "stock_reel"};
    if (couts) colonnes.push_back("valeur_stock");
    r = en_tableau(a, a_traduire("Stock"), colonnes, rows);
    r.source = tr("Rapports — Situation de stock");
    r.periode = a.situation();
    r.texte = tr("En stock : {n} articles, pour une quantité de {quantite}.",
                 {{"n", affichage::entier(double(rows.size()))}, {"quantite", affichage::quantite(quantite)}});
    if (couts) r.texte += "\n" + tr("Valeur du stock : {montant} HT, au coût moyen.", {{"montant", affichage::argent(vaut)}});
    // With no field asked, the totals are the answer. Otherwise the ranking text below replaces
    // them, while the table stays.
    if (a.demande.champ.empty()) return r;
    r.texte = valeur ? tr("Les plus grosses valeurs en stock :") : tr("Les plus gros stocks :");
    dire_les_premiers(r, rows, "designation", [&](const Row& row) {
        return valeur ? affichage::argent(row.reel(mesure)) : affichage::quantite(row.reel(mesure));
    });
    return r;
}

// Gives the quantity moved between depots as a line ready to append, with its own leading line
// break, or an empty string if it comes to zero. An empty list of codes means all articles.
std::string dire_les_transferts(const Appel& a, const std::vector<std::string>& codes) {
    auto recherche = stock_model::recherche(stock_model::FiltreMouvements{
        .date_debut = a.periode.debut, .date_fin = a.periode.fin, .depots_permis = flux_stock::depots_permis(a.db)});
    recherche.et("type_mouvement LIKE '%TRANSFERT'");
    // The number of marks must equal the number of values bound, so both are made from the same
    // list.
    if (!codes.empty()) recherche.et("article_code IN (" + marques(codes.size()) + ")", Params(codes.begin(), codes.end()));
    const auto total = modeles::calculer(a.db, MOUVEMENTS_STOCK, recherche,
                                         std::string("SUM(") + stock_model::QUANTITE_DE_BASE + ") AS quantite", "");
    // A result without rows is read as zero, which then gives no line at all.
    const double quantite = total.empty() ? 0 : total[0].reel("quantite");
    return quantite == 0 ? "" : "\n" + tr("Et d'un dépôt à l'autre : {quantite}.", {{"quantite", affichage::quantite(quantite)}});
}

/// What was moved, lost, or came in and went out: how many times, and which articles most.
Reponse mouvements_stock(const Appel& a) {
    const std::string& champ = a.demande.champ;
    const Entite* article = a.demande.nom(Entite::ARTICLE);
    // Period and permitted depots are put into the search itself. That is why this answer works
    // with restricted depots, where the figures for the whole stock are refused.
    const auto siens = stock_model::recherche(stock_model::FiltreMouvements{
        .date_debut = a.periode.debut, .date_fin = a.periode.fin, .depots_permis = flux_stock::depots_permis(a.db)});
    // Adds the period, the depots and the named article to any search. It takes its argument by
    // value, so the main search and the one for other exits below are each narrowed in the same
    // way without touching the other.
    const auto parmi = [&](modeles::Recherche recherche) {
        recherche.criteres.mettre(siens.criteres);
        if (!siens.condition.empty()) recherche.et(siens.condition, siens.valeurs);
        if (!article) return recherche;
        const auto codes = codes_de(*article);
        return recherche.et("article_code IN (" + marques(codes.size()) + ")", Params(codes.begin(), codes.end()));
    };
    // No field means the general journal, PERTE the losses, and anything else the transfers. The
    // text further down follows the same three cases.
    const modeles::Recherche recherche = parmi(champ.empty()      ? flux_stock::journal()
                                               : champ == "PERTE" ? modeles::Recherche().et(stock_model::PERTES)
                                                                  : modeles::Recherche().et("type_mouvement LIKE '%TRANSFERT'"));
    std::map<std::string, double> par_article;
    std::int64_t n = 0;
    double entre = 0, sorti = 0;
    // Grouped by article and direction. An article with 3 entries for 10 and 2 exits for 4 adds 5
    // to the count, 10 to what came in, 4 to what went out, and 14 to its own line.
    for (const Row& m : modeles::calculer(
             a.db, MOUVEMENTS_STOCK, recherche,
             std::string("article_code, sens, COUNT(*) AS n, SUM(") + stock_model::QUANTITE_DE_BASE + ") AS quantite",
             "article_code, sens")) {
        n += m.entier("n");
        par_article[m.texte("article_code")] += m.reel("quantite");
        (m.texte("sens") == "ENTREE" ? entre : sorti) += m.reel("quantite");
    }
    std::vector<Row> rows;
    // Walking the article table supplies the names and leaves equal quantities in order of name
    // after the sort. A code without an article record counts in the totals but gets no row.
    // Inside this loop the name article means the row, not the entity asked about.
    for (const Row& article : a.db.fetch_all("SELECT code, designation FROM articles ORDER BY designation, code"))
        if (const auto lui = par_article.find(article.texte("code")); lui != par_article.end())
            rows.push_back({{"code", article["code"]}, {"designation", article["designation"]}, {"qte", lui->second}});
    std::ranges::stable_sort(rows, std::greater(), [](const Row& row) { return row.reel("qte"); });
    Reponse r = en_tableau(a, a_traduire("Mouvements de stock"), {"code", "designation", "qte"}, rows);
    const ChampsTr champs = {{"periode", a.de_periode()},
                             {"n", affichage::entier(double(n))},
                             {"quantite", affichage::quantite(entre + sorti)},
                             {"entre", affichage::quantite(entre)},
                             {"sorti", affichage::quantite(sorti)}};
    r.texte = champ == "TRANSFERT" ? tr("Transferts entre dépôts {periode} : {n}, pour une quantité de {quantite}.", champs)
              : champ == "PERTE"   ? tr("Pertes de stock {periode} : {n}, pour une quantité de {quantite}.", champs)
                                   : tr("Mouvements de stock {periode} : {n}. Entrés : {entre}, sortis : {sorti}.", champs);
    if (article) {
        r.texte = nommer(*article) + " — " + r.texte;
        r.perimetre = article->libelle;
    }
    // Costs are told for losses only, and only to those who may see them.
    if (champ == "PERTE" && peut_voir_couts()) {
        // The monthly flows are used just for their exit values, added over all months. It is
        // called for the losses and for the other exits, so the two amounts are worked out alike.
        const auto cout = [&](const modeles::Recherche& sorties) {
            double vaut = 0;
            for (const auto& mois : flux_stock::par_mois(a.db, sorties)) vaut += mois.flux.valeur_sortie;
            return vaut;
        };
        // Without losses this sentence is left out, but other exits are still looked for, and told
        // if their value is not zero.
        if (n) r.texte += "\n" + tr("Elles ont coûté {montant} HT.", {{"montant", affichage::argent(cout(recherche))}});
        // Some write them down as these.
        if (const double autres =
                cout(parmi(modeles::Recherche().et("type_mouvement = 'MVT_SORTIE' AND NOT " + stock_model::PERTES))))
            r.texte += "\n" + tr("Autres sorties sans vente : {montant} HT.", {{"montant", affichage::argent(autres)}});
    }
    // Transfers get a line of their own in the general answer alone. When they are the question,
    // the main sentence already has them.
    if (champ.empty()) r.texte += dire_les_transferts(a, article ? codes_de(*article) : std::vector<std::string>());
    dire_les_premiers(r, rows, "designation", [](const Row& row) { return affichage::quantite(row.reel("qte")); });
    r.texte += de_ses_depots(a.db);
    r.source = tr("Journal de stock");
    // Goes by the number of movements and not by the rows, which leave out codes without an
    // article record.
    r.rien = n == 0;
    return r;
}

/// How many records of a kind are in use.
Reponse effectif(const Appel& a) {
    // What differs between the kinds: the right to check, the singular and plural sentences, and
    // the screen offered, which need not bear the name of the kind, as articles open the stock
    // screen.
    struct Genre {
        Ressource droit;
        const char *un, *plusieurs, *ecran;
    };
    // Built once and kept, so it holds the untranslated texts; they are translated each time they
    // are used. The keys double as table names in the count below, so a new one needs a table of
    // that name with an est_actif column.
    static const std::map<std::string, Genre> GENRES = {
        {"clients", {"clients", a_traduire("1 client."), a_traduire("{n} clients."), "clients"}},
        {"fournisseurs", {"fournisseurs", a_traduire("1 fournisseur."), a_traduire("{n} fournisseurs."), "fournisseurs"}},
        {"articles", {"articles", a_traduire("1 article."), a_traduire("{n} articles."), "stock"}},
        {"employes", {"employes", a_traduire("1 employé."), a_traduire("{n} employés."), "employes"}}};
    const bool acheteurs = a.demande.champ == "acheteurs";
    // Buyers share the entry and the right of clients. Any other field must be a key of the map,
    // since at() throws on an unknown one. This also limits what can reach the SQL below as a
    // table name.
    const Genre& genre = GENRES.at(acheteurs ? "clients" : a.demande.champ);
    if (!rbac().can(genre.droit, "LIST")) return refuser();
    if (acheteurs) {
        if (const std::string motif = refus(a.db, "top_clients"); !motif.empty()) return refuser(motif);
        // Counts the rows of the sales report by client, so only those with sales in the period
        // are included. The number of active client records follows, to compare it with.
        const auto n = std::ssize(indicateurs::ventes_par_client(a.db, {.periode = a.periode, .montants_seuls = true}));
        Reponse r = repondre(
            tr(selon(n, a_traduire("Ventes {periode} : 1 client."), a_traduire("Ventes {periode} : {n} clients.")),
               {{"periode", a.de_periode()}, {"n", affichage::entier(double(n))}}) +
            "\n" +
            tr("Fiches de clients en tout : {n}.",
               {{"n", affichage::entier(a.db.fetch_scalar("SELECT COUNT(*) FROM clients WHERE est_actif = 1").reel())}}));
        r.source = tr("Rapports — Meilleurs clients");
        r.periode = a.bornes();
        return r;
    }
    const Entite* famille = a.demande.nom(Entite::FAMILLE);
    // The condition on the family and its bound value hang on the same test, which keeps marks and
    // values equal in number.
    const auto n = a.db.fetch_scalar("SELECT COUNT(*) FROM " + a.demande.champ + " WHERE est_actif = 1" +
                                         (famille ? " AND famille_code = ?" : ""),
                                     famille ? Params{famille->code} : Params())
                       .entier();
    Reponse r = repondre((famille ? famille->libelle + " — " : "") +
                         tr(selon(n, genre.un, genre.plusieurs), {{"n", affichage::entier(double(n))}}));
    r.periode = a.situation();
    if (famille) r.perimetre = famille->libelle;
    if (const auto ecran = ecrans::ouvrir(a.db, genre.ecran)) r.actions.push_back(*ecran);
    return r;
}

/// What there is in a depot, of a family, or of all articles that bear one name.
Reponse articles_en_stock(const Appel& a) {
    const Entite *depot = a.demande.nom(Entite::DEPOT), *famille = a.demande.nom(Entite::FAMILLE),
                 *articles = a.demande.nom(Entite::ARTICLE);
    const auto permis = depots_autorises(a.db);
    // A named depot outside the permitted ones is refused outright. With no depot named, rows of
    // other depots are skipped in the loop instead.
    if (depot && permis && !permis->contains(depot->code)) return refuser();
    const bool epuises = a.demande.champ == "epuises";
    // The test applies to each depot's line, not to the article's total. Negative stock passes
    // both forms, as it is below zero and also not zero.
    std::string sql =
        "SELECT a.code, a.designation, s.code_depot, s.stock_reel, s.stock_disponible FROM view_stock_par_depot s"
        " JOIN articles a ON a.code = s.code_article WHERE " +
        std::string(epuises ? "s.stock_reel <= 0" : "s.stock_reel <> 0");
    Params valeurs;
    // Values are bound by position, so each one has to be added in the same order as its mark.
    if (depot) sql += " AND s.code_depot = ?", valeurs.push_back(depot->code);
    if (famille) sql += " AND a.famille_code = ?", valeurs.push_back(famille->code);
    std::vector<Row> rows;
    std::map<std::string, double> par_depot;
    // Sorting by code within the name brings the lines of one article next to each other, which
    // the merge below depends on, since it compares with the last row only.
    for (Row& row : a.db.fetch_all(sql + " ORDER BY a.designation, a.code", valeurs)) {
        if (permis && !permis->contains(row.texte("code_depot"))) continue;
        if (articles && std::ranges::count(articles->codes, row.texte("code")) == 0) continue;
        // Summed before the row is moved away, and after the filters, so the breakdown by depot
        // covers just what the table shows.
        par_depot[row.texte("code_depot")] += row.reel("stock_reel");
        // The first line of an article becomes its row and later ones are added to it: 4 in one
        // depot and 6 in another give a single row of 10.
        if (rows.empty() || rows.back().texte("code") != row.texte("code")) {
            rows.push_back(std::move(row));
            continue;
        }
        for (const char* colonne : {"stock_reel", "stock_disponible"})
            rows.back().mettre(colonne, rows.back().reel(colonne) + row.reel(colonne));
    }
    Reponse r = en_tableau(a, a_traduire("Stock"), {"code", "designation", "stock_reel", "stock_disponible"}, rows);
    r.source = tr("Articles & Stock");
    r.periode = a.situation();
    const Entite* quoi = articles ? articles : famille;
    // The request has to name a depot, a family or an article, as one of the two pointers is
    // followed here. An article goes before a family.
    r.perimetre = depot && quoi ? quoi->libelle + " — " + depot->libelle : (depot ? depot : quoi)->libelle;
    double total = 0, disponible = 0;
    for (const Row& row : rows) total += row.reel("stock_reel"), disponible += row.reel("stock_disponible");
    // Said only if the two sums differ: 100 in stock with 80 available adds the line, 100 with 100
    // leaves it empty.
    const std::string dont = disponible == total
                                 ? ""
                                 : "\n" + tr("Dont {disponible} disponibles, le reste étant réservé, périmé ou bloqué.",
                                             {{"disponible", affichage::quantite(disponible)}});
    if (articles) {
        r.texte = r.perimetre + " — " +
                  tr("{quantite} en stock, sur {n} articles.",
                     {{"quantite", affichage::quantite(total)}, {"n", affichage::entier(double(rows.size()))}});
        r.texte += dont;
        if (!depot) r.texte += de_ses_depots(a.db);
        // The depots are told in order of their labels, and one without a kept line for these
        // articles is passed over.
        if (a.demande.champ == "depots")
            for (const Row& d : a.db.fetch_all("SELECT code, libelle FROM depots ORDER BY libelle"))
                if (const auto la = par_depot.find(d.texte("code")); la != par_depot.end())
                    r.texte += "\n• " + d.texte("libelle") + " — " + affichage::quantite(la->second);
        return r;
    }
    // Exhausted articles are only counted, with their own wording for none; for articles in stock,
    // an empty result says that there is nothing.
    r.texte =
        r.perimetre + " — " +
        (epuises
             ? tr(rows.empty() ? a_traduire("aucun article épuisé.")
                               : selon(std::ssize(rows), a_traduire("1 article épuisé."), a_traduire("{n} articles épuisés.")),
                  {{"n", affichage::entier(double(rows.size()))}})
         : rows.empty() ? tr("rien en stock.")
                        : tr(selon(std::ssize(rows), a_traduire("1 article en stock."), a_traduire("{n} articles en stock.")),
                             {{"n", affichage::entier(double(rows.size()))}}));
    // With a single article the sum would only repeat its own quantity, so it is told from two on.
    if (!epuises && rows.size() > 1)
        r.texte += " " + tr("Quantités ajoutées : {quantite}.", {{"quantite", affichage::quantite(total)}});
    if (!epuises) r.texte += dont;
    dire_les_premiers(r, rows, "designation", [](const Row& row) { return affichage::quantite(row.reel("stock_reel")); });
    return r;
}

}  // namespace assistant::outils

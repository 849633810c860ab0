/*
 * Answers a question that is already understood: takes a `Demande`, finds the tool for its subject
 * and gives back a `Reponse` with text, table and context. `executer` starts it and treats apart
 * an article name that several share; `interroger` then checks rights, module and costs, settles
 * the period and calls the tool. Where a supposed period holds nothing, `remonter` asks the same
 * tool about older days. The functions in between are pieces for building answers: tables, ends of
 * sentences, and names kept in the context. Nothing stays between calls but constant tables.
 */
#include "services/assistant/listes.h"
#include "services/assistant/noms.h"
#include "services/assistant/outils_communs.h"

#include "services/droits/couts.h"
#include "services/droits/rbac.h"
#include "services/rapports/mise_en_tableau.h"
#include "services/societe/modules_optionnels.h"
#include "utils/affichage.h"
#include "utils/mois.h"

namespace assistant::outils {

namespace {

// What `refus` has to check before `repondre` may run. `id` is compared with the intention of the
// request.
struct Outil {
    std::string_view id;
    std::vector<Ressource> droits;  // to list all of these
    std::optional<Module> module;   // without one, the tool asks for more itself
    // Several ids may share one function, as six do with `echeances`. It is not told which entry
    // led to it, so it has to read the intention in the request that `Appel` carries.
    Reponse (*repondre)(const Appel&);
};

// Gives a pointer into a static table, valid as long as the program runs, or null for an unknown
// id.
const Outil* trouver(std::string_view id) {
    using M = Module;
    // An empty list of rights lets the loop of `refus` pass: `fiche_tiers` has one because either
    // of two rights is enough, which is tested there by name. An empty module likewise skips the
    // module test; `depenses` has its own.
    static const Outil OUTILS[] = {
        {"top_articles", {"rapports_ventes", "articles"}, M::FACTURATION, top_articles},
        {"articles_invendus", {"rapports_ventes", "articles"}, M::FACTURATION, articles_invendus},
        {"ca_par_famille", {"rapports_ventes", "familles_articles"}, M::FACTURATION, ca_par_famille},
        {"top_clients", {"rapports_clients", "clients"}, M::FACTURATION, top_clients},
        {"clients_inactifs", {"rapports_clients", "clients"}, M::FACTURATION, clients_inactifs},
        {"clients_limites", {"clients", "entetes_documents"}, M::FACTURATION, clients_limites},
        {"ventes_par_mois", {"rapports_ventes", "articles"}, M::FACTURATION, ventes_par_mois},
        {"nouveaux_clients", {"rapports_clients", "clients"}, M::FACTURATION, nouveaux_clients},
        {"vendeurs", {"rapports_ventes", "entetes_documents"}, M::FACTURATION, vendeurs},
        {"parts", {"rapports_ventes"}, M::FACTURATION, parts},
        {"delais", {"rapports_clients", "clients", "entetes_documents"}, M::FACTURATION, delais},
        {"etat_stock", {"articles"}, M::STOCK, etat_stock},
        {"creances", {"rapports_clients", "clients", "entetes_documents"}, M::FACTURATION, echeances},
        {"creances_echues", {"rapports_clients", "clients", "entetes_documents"}, M::FACTURATION, echeances},
        {"creances_a_venir", {"rapports_clients", "clients", "entetes_documents"}, M::FACTURATION, echeances},
        {"dettes", {"rapports_fournisseurs", "fournisseurs", "entetes_documents"}, M::FACTURATION, echeances},
        {"dettes_echues", {"rapports_fournisseurs", "fournisseurs", "entetes_documents"}, M::FACTURATION, echeances},
        {"dettes_a_venir", {"rapports_fournisseurs", "fournisseurs", "entetes_documents"}, M::FACTURATION, echeances},
        {"ca_periode", {"rapports_finances"}, M::FACTURATION, ca_periode},
        {"resultat", {"rapports_finances", "depenses"}, M::FACTURATION, resultat},
        {"depenses", {"depenses"}, {}, depenses},
        {"alertes_stock", {"articles"}, M::STOCK, alertes_stock},
        {"lots_peremption", {"lots_articles", "articles"}, M::STOCK, lots_peremption},
        {"solde_caisse", {"sessions_caisse"}, M::CAISSE, solde_caisse},
        {"portefeuilles", {"reglements"}, {}, portefeuilles},
        {"payeurs", {"reglements", "clients"}, M::FACTURATION, payeurs},
        {"salaires", {"bulletins_paie"}, M::PAIE_RH, salaires},
        {"tickets", {"tickets_pos"}, M::POS, tickets},
        {"top_fournisseurs", {"rapports_fournisseurs", "fournisseurs", "entetes_documents"}, M::FACTURATION, top_fournisseurs},
        {"articles_achetes", {"rapports_fournisseurs", "articles", "entetes_documents"}, M::FACTURATION, articles_achetes},
        {"fournisseurs_article",
         {"rapports_fournisseurs", "articles", "entetes_documents"},
         M::FACTURATION,
         fournisseurs_article},
        {"avances", {"reglements"}, M::FACTURATION, avances},
        {"paiements_emis", {"reglements"}, {}, paiements_emis},
        {"fiche_tiers", {}, {}, fiche_tiers},
        {"fiche_article", {"articles"}, {}, fiche_article},
        {"articles_en_stock", {"articles"}, M::STOCK, articles_en_stock},
        {"valeur_stock", {"articles"}, M::STOCK, valeur_stock},
        {"mouvements_stock", {"mouvements_stock", "articles"}, M::STOCK, mouvements_stock},
        {"effectif", {}, {}, effectif},
        {"piece", {"entetes_documents"}, M::FACTURATION, piece},
        {"factures", {"entetes_documents"}, M::FACTURATION, factures},
        {"liste", {}, {}, liste},
    };
    // The first match wins, so an id has to stand once in the table.
    const auto trouve = std::ranges::find(OUTILS, id, &Outil::id);
    return trouve == std::end(OUTILS) ? nullptr : trouve;
}

// Columns ------------------------------------------------------------------------------------------------------------------

/// All that tables may show, by the names that indicators give them.
const std::vector<ColonneTableau>& connues() {
    // The position counts: `en_tableau` reads the first `DEMANDABLES` entries as those a question
    // may add, and adds them in this order. The order of the others has no effect, since they are
    // found by name.
    static const std::vector<ColonneTableau> COLONNES = {
        // What a question may ask for, in the order in which it is added
        {"famille", a_traduire("Famille"), Donnee::TEXTE, 150, "—"},
        {"qte", a_traduire("Quantité"), Donnee::QUANTITE, 90},
        {"marge_ht", a_traduire("Marge HT"), Donnee::COUT, 120},
        {"taux_marge", a_traduire("Taux de marge"), Donnee::MARGE, 110},
        {"prix_vente_moy", a_traduire("Prix moyen HT"), Donnee::MONTANT, 120},
        {"ca_ttc", a_traduire("CA TTC"), Donnee::MONTANT, 120},
        {"nb_articles", a_traduire("Articles"), Donnee::ENTIER, 80},
        {"nb_clients", a_traduire("Clients"), Donnee::ENTIER, 80},
        {"nb_documents", a_traduire("Factures"), Donnee::ENTIER, 80},
        {"montant_restant", a_traduire("Reste à payer"), Donnee::MONTANT, 120},
        {"stock_reel", a_traduire("Stock"), Donnee::QUANTITE, 90},
        {"valeur_stock", a_traduire("Valeur du stock"), Donnee::COUT, 120},
        {"jours_sans_vente", a_traduire("Jours sans vente"), Donnee::ENTIER, 120},
        // The others
        {"code", a_traduire("Code"), Donnee::TEXTE, 100},
        {"designation", a_traduire("Article"), Donnee::TEXTE, 240},
        {"nom", a_traduire("Client"), Donnee::TEXTE, 240},
        {"ca_ht", a_traduire("CA HT"), Donnee::MONTANT, 120},
        {"derniere_vente", a_traduire("Dernière vente"), Donnee::DATE, 110, "—"},
        {"premiere_vente", a_traduire("Première vente"), Donnee::DATE, 110, "—"},
        {"mois", a_traduire("Mois"), Donnee::TEXTE, 90},
        {"ventes", a_traduire("Ventes TTC"), Donnee::MONTANT, 130},
        {"achats", a_traduire("Achats TTC"), Donnee::MONTANT, 130},
        {"depenses", a_traduire("Dépenses TTC"), Donnee::MONTANT, 130},
        {"resultat", a_traduire("Résultat TTC"), Donnee::MONTANT, 130},
        {"encaisse", a_traduire("Encaissements"), Donnee::MONTANT, 130},
        {"decaisse", a_traduire("Décaissements"), Donnee::MONTANT, 130},
        {"tva_coll", a_traduire("TVA collectée"), Donnee::MONTANT, 130},
        {"tva_ded", a_traduire("TVA déductible"), Donnee::MONTANT, 130},
        {"net", a_traduire("Solde net"), Donnee::ECART, 130},
        {"categorie_libelle", a_traduire("Catégorie"), Donnee::TEXTE, 240},
        {"salaire_net", a_traduire("Salaire net"), Donnee::MONTANT, 130},
        {"total_ht", a_traduire("Total HT"), Donnee::MONTANT, 130},
        {"total_ttc", a_traduire("Total TTC"), Donnee::MONTANT, 130},
        {"numero", a_traduire("Facture"), Donnee::TEXTE, 150},
        {"tiers_nom", a_traduire("Tiers"), Donnee::TEXTE, 220},
        {"echeance", a_traduire("Échéance"), Donnee::DATE, 100},
        {"du", a_traduire("Reste à payer"), Donnee::MONTANT, 130},
        {"stock", a_traduire("Stock"), Donnee::QUANTITE, 90},
        {"stock_mini", a_traduire("Stock minimum"), Donnee::QUANTITE, 120},
        {"article_code", a_traduire("Code"), Donnee::TEXTE, 100},
        {"article_designation", a_traduire("Article"), Donnee::TEXTE, 220},
        {"numero_lot", a_traduire("Lot"), Donnee::TEXTE, 110},
        {"date_peremption", a_traduire("Péremption"), Donnee::DATE, 100},
        {"jours_restants", a_traduire("Jours restants"), Donnee::ENTIER, 110},
        {"quantite_en_stock", a_traduire("Stock"), Donnee::QUANTITE, 90},
        {"depuis", a_traduire("Depuis"), Donnee::DATE, 100},
        {"caisse", a_traduire("Caisse"), Donnee::TEXTE, 200},
        {"session", a_traduire("Session"), Donnee::TEXTE, 130},
        {"solde", a_traduire("Solde théorique"), Donnee::MONTANT, 130},
        {"portefeuille", a_traduire("Portefeuille"), Donnee::TEXTE, 200},
        {"contenu", a_traduire("Contient"), Donnee::MONTANT, 130},
        {"plafond", a_traduire("Plafond de crédit"), Donnee::MONTANT, 130},
        {"credit", a_traduire("Avances et avoirs"), Donnee::MONTANT, 130},
        {"prix_ttc", a_traduire("Prix TTC"), Donnee::MONTANT, 110},
        {"prix_ht", a_traduire("Prix HT"), Donnee::MONTANT, 110},
        {"date_document", a_traduire("Date"), Donnee::DATE, 100},
        {"depot", a_traduire("Dépôt"), Donnee::TEXTE, 200},
        {"stock_disponible", a_traduire("Disponible"), Donnee::QUANTITE, 100},
    };
    return COLONNES;
}
// `DEMANDABLES` has to be the size of the first group above, 13 from `famille` to
// `jours_sans_vente`. One more column there without raising it would push the last one out of
// reach. `MONTREES` is also written out in the remark of `en_tableau`, to be changed with it.
constexpr std::size_t DEMANDABLES = 13, MONTREES = 100;

// Columns of which a sum means something. Rates and average prices stay out: margins of 20 % and
// 30 % do not make 50 %. `nb_clients` stays out too, as one client may be counted in two rows.
const std::vector<std::string_view> ADDITIVES = {
    "qte",      "ca_ht",        "ca_ttc",   "marge_ht", "ventes",    "achats",  "depenses",
    "resultat", "encaisse",     "decaisse", "total_ht", "total_ttc", "du",      "montant_restant",
    "solde",    "valeur_stock", "contenu",  "credit",   "tva_coll",  "tva_ded", "net"};

}  // namespace

// `noms` are the columns that the tool wants, in their order; those asked for in the question come
// behind. `titre` is translated here, so it is passed untranslated.
Reponse en_tableau(const Appel& a, const char* titre, std::vector<std::string_view> noms, const std::vector<Row>& rows) {
    // Set before the test for no rows, so that an empty answer still tells its dates, though it
    // has no table.
    Reponse r{.periode = a.bornes()};
    if (rows.empty()) return r;
    // A column is added when the question asks for it, the rows have it and it is not there yet.
    // With `code`, `ca_ht` wanted and `marge_ht`, `qte` asked for, the table has `code`, `ca_ht`,
    // `qte`, `marge_ht`: the order is that of `connues()`, not of the question. The first row
    // alone is looked at, so rows have to share the same columns. The views pushed into `noms`
    // stay valid because `connues()` is static.
    for (std::size_t i = 0; i < DEMANDABLES; ++i)
        if (const std::string& nom = connues()[i].nom; std::ranges::find(a.demande.colonnes, nom) != a.demande.colonnes.end() &&
                                                       rows.front().contient(nom) && std::ranges::find(noms, nom) == noms.end())
            noms.push_back(nom);
    std::vector<ColonneTableau> colonnes;
    // Each name has to be in `connues()`: the result of the search is dereferenced at once, so a
    // tool that shows a new column needs an entry there first.
    for (const auto nom : noms) colonnes.push_back(*std::ranges::find(connues(), nom, &ColonneTableau::nom));
    Tableau t = rapports::mettre_en_tableau(tr(titre), std::move(colonnes), rows).tableau;
    // Totals are made before the cut below, while the table still has its full rows. A table
    // without an additive column gets no line of totals.
    if (std::ranges::any_of(noms, [](auto nom) { return std::ranges::find(ADDITIVES, nom) != ADDITIVES.end(); }))
        rapports::totaliser(t, ADDITIVES);
    // Counts the rows found, not those shown: of 250 rows, `total` says 250 and `lignes` keeps
    // 100.
    t.total = std::ssize(rows);
    if (t.lignes.size() > MONTREES) {
        t.lignes.resize(MONTREES);
        t.remarque = tr("Résultat limité aux 100 premières lignes.");
    }
    r.tableau = std::move(t);
    return r;
}

// Starts with a line break and is empty when there are no drafts, so that a caller can append it
// without a test. The functions below that end a text work the same way.
std::string dire_les_brouillons(std::int64_t n) {
    return n > 0 ? "\n" + tr("Brouillons non comptés : {n}.", {{"n", affichage::entier(double(n))}}) : "";
}

// With 5 told of 12 it says 7 others, 12 in all; with 5 of 6 it takes the singular.
std::string dire_les_autres(std::int64_t dits, std::int64_t en_tout) {
    // `dits` may be larger than `en_tout`: `dire_les_premiers` passes its limit, not the number
    // that it wrote.
    if (dits >= en_tout) return {};
    return "\n… " +
           tr(selon(en_tout - dits, a_traduire("et 1 autre, {tout} en tout."), a_traduire("et {n} autres, {tout} en tout.")),
              {{"n", affichage::entier(double(en_tout - dits))}, {"tout", affichage::entier(double(en_tout))}});
}

// Returns are told when they exceed a tenth of the sales: for 1000 sold, 100 returned says nothing
// and 101 does. With no sales, any positive return is told; with neither, nothing is.
std::string dire_les_retours(double vendu, double rendu) {
    constexpr double BEAUCOUP = 0.1;
    if (rendu <= vendu * BEAUCOUP) return {};
    return "\n" + tr("Vendu : {vendu} TTC, moins {rendu} TTC de retours et d'avoirs.",
                     {{"vendu", affichage::argent(vendu)}, {"rendu", affichage::argent(rendu)}});
}

// Appends up to five lines to the text, name and figure, then how many are left. The caller's
// `chiffre` writes the figure, since its unit depends on the question.
void dire_les_premiers(Reponse& r, const std::vector<Row>& rows, const char* nom,
                       const std::function<std::string(const Row&)>& chiffre) {
    constexpr std::size_t DITS = 5;
    for (std::size_t i = 0; i < std::min(rows.size(), DITS); ++i)
        r.texte += "\n• " + rows[i].texte(nom) + " — " + chiffre(rows[i]);
    r.texte += dire_les_autres(DITS, std::ssize(rows));
}

// Keeps in the context, in the order of the rows, the entities that the answer named. `nom` is the
// column that holds their label.
void citer(const Appel& a, Reponse& r, Entite::Type type, const std::vector<Row>& rows, const char* nom) {
    constexpr int DITS = 5, RETENUS = 10;
    if (a.demande.cumul) return;  // nobody saw them
    for (const Row& row : rows) {
        // The number asked for, or 5, and 10 at most: asking for 3 keeps 3, asking for 20 keeps
        // 10. What `cites` already holds counts too.
        if (std::ssize(r.contexte.cites) == std::min(a.demande.n.value_or(DITS), RETENUS)) return;
        std::string code = row.contient("code") ? row.texte("code") : "";
        // Rows that have the identifier of a third party but not its code cost one query each. Any
        // type but `CLIENT` is looked up among suppliers, so a new kind of third party would need
        // its own table here.
        if (code.empty() && !row.est_vide("tiers_id"))
            code = a.db.fetch_scalar("SELECT code FROM " + std::string(type == Entite::CLIENT ? "clients" : "fournisseurs") +
                                         " WHERE id = ?",
                                     {row["tiers_id"]})
                       .texte();
        // A client or supplier row without an identifier names nobody who can be found again: it
        // is left out and does not count towards the limit.
        if (type == Entite::ARTICLE || !row.est_vide("tiers_id"))
            r.contexte.cites.push_back({type, row.entier("tiers_id"), code, row.texte(nom)});
    }
}

// A group shows its size, « Savon (12 articles) »; a single article, client or other entity has no
// `codes` and shows its label alone.
std::string nommer(const Entite& lui) {
    return lui.codes.empty() ? lui.libelle : tr("{nom} ({n} articles)", {{"nom", lui.libelle}, {"n", lui.codes.size()}});
}

// Meant to stand right behind a quantity: the space comes with the unit, "12" + " kg". Pieces are
// left out by the query, so that 12 of them are simply "12".
std::string unite(DatabaseWorker& db, const Entite& article) {
    const std::string unite =
        db.fetch_scalar(
              "SELECT u.libelle_court FROM articles a JOIN unites_mesure u ON u.code = a.unite_vente_code WHERE"
              " a.code = ? AND u.code <> 'PCS'",
              {article.code})
            .texte();
    return unite.empty() ? "" : " " + unite;
}

// Tells the reader that the figure does not cover the whole company when `depots_autorises` gives
// a restriction.
std::string de_ses_depots(DatabaseWorker& db) {
    return depots_autorises(db) ? "\n" + tr("Dans vos dépôts seulement.") : "";
}

// Lets a tool treat one article and a group alike, as a list that has at least one element.
std::vector<std::string> codes_de(const Entite& article) {
    return article.codes.empty() ? std::vector{article.code} : article.codes;
}

// Periods ------------------------------------------------------------------------------------------------------------------

std::string Appel::de_periode() const {
    // The month comes with its preposition, since « d'avril » and « de mars » differ. The tests
    // below go from the narrowest to the widest and the first that fits wins: no readable dates,
    // one day, one month, one year, then plain bounds.
    static constexpr const char* DE_MOIS[] = {a_traduire("de janvier"), a_traduire("de février"),  a_traduire("de mars"),
                                              a_traduire("d'avril"),    a_traduire("de mai"),      a_traduire("de juin"),
                                              a_traduire("de juillet"), a_traduire("d'août"),      a_traduire("de septembre"),
                                              a_traduire("d'octobre"),  a_traduire("de novembre"), a_traduire("de décembre")};
    const auto debut = Date::lire(periode.debut), fin = Date::lire(periode.fin);
    // A period without bounds, as `periode_usuelle` gives for lists, ends here.
    if (!debut || !fin) return tr("depuis le début");
    // On the first day of a month, "ce mois" is that day too.
    if (*debut == *fin && demande.periode) {
        // On 1 March, a question about that very day fails this test and is told by its date
        // below. One that named no period skips this block, and its period of 1 March to 1 March
        // reads « de mars ».
        if (*debut == jour && jour.jour > 1) return tr("d'aujourd'hui");
        if (*debut == jour.plus_jours(-1)) return tr("d'hier");
        return tr("du {date}", {{"date", fmt_date(periode.debut)}});
    }
    // The present month and year run to this day.
    if (*debut == Date{fin->annee, fin->mois} && (*fin == fin->fin_de_mois() || *fin == jour)) {
        const std::string mois = tr(DE_MOIS[fin->mois - 1]);
        const bool sans_doute = fin->annee == jour.annee && jour.mois > 1;  // in January, « janvier » may be the last one
        // On 10 May 2025, March 2025 is « de mars » and March 2024 is « de mars 2024 ».
        return sans_doute ? mois : mois + " " + std::to_string(fin->annee);
    }
    // Comes after the month on purpose: on 15 January, a period since 1 January fits both and is
    // told as the month.
    if (*debut == Date{fin->annee} && (*fin == Date{fin->annee, 12, 31} || *fin == jour))
        return tr("de l'année {annee}", {{"annee", std::to_string(fin->annee)}});
    return tr("du {debut} au {fin}", {{"debut", fmt_date(periode.debut)}, {"fin", fmt_date(periode.fin)}});
}

// The exact dates, where `de_periode` gives words that fit into a sentence. A period open on
// either side gives an empty text.
std::string Appel::bornes() const {
    if (periode.debut.empty() || periode.fin.empty()) return {};
    if (periode.debut == periode.fin) return tr("Le {date}", {{"date", fmt_date(periode.debut)}});
    return tr("Du {debut} au {fin}", {{"debut", fmt_date(periode.debut)}, {"fin", fmt_date(periode.fin)}});
}

// For figures that hold at one moment: it takes the present day and ignores the period.
std::string Appel::situation() const {
    return tr("Situation au {date}", {{"date", fmt_date(jour.texte())}});
}

// What the assistant calls -------------------------------------------------------------------------------------------------

std::string refus(DatabaseWorker& db, std::string_view intention) {
    // An empty result means no objection, and an unknown intention gives one as well. `interroger`
    // therefore looks for the tool itself before it trusts this answer.
    const Outil* outil = trouver(intention);
    if (!outil) return {};
    // One missing right is enough to refuse. Rights come before modules, so that a user without
    // them is told of that and not of a closed module.
    for (const Ressource droit : outil->droits)
        if (!rbac().can(droit, "LIST")) return tr(SANS_DROIT);
    // Either right will do here, which the list of the table cannot say, as it asks for all of its
    // rights.
    if (intention == "fiche_tiers" && !rbac().can("clients", "LIST") && !rbac().can("fournisseurs", "LIST"))
        return tr(SANS_DROIT);
    if (intention == "depenses" && !modules_optionnels::depenses_ouvertes(db))
        return tr("Le module permettant de consulter les dépenses est fermé.");
    if (outil->module && !modules_optionnels::module_ouvert(db, *outil->module))
        return modules_optionnels::motif_module_ferme(db, *outil->module);
    return {};
}

/// Who names no period means this month; early in it, or of somebody who comes rarely, it holds nothing yet. The last period that
/// does is told too.
static void remonter(DatabaseWorker& db, const Outil& outil, Demande demande, const Date& jour, Reponse& r) {
    // `demande` is a copy, so the periods tried here do not reach the caller's request.
    const Date ce_mois{jour.annee, jour.mois};
    // First the whole month before, then twelve months up to today. On 3 March 2025: 1 to 28
    // February 2025, then 3 March 2024 to 3 March 2025.
    for (const auto& [debut, fin] : {std::pair{ce_mois.plus_mois(-1), ce_mois.plus_jours(-1)}, {jour.plus_mois(-12), jour}}) {
        demande.periode = {debut.texte(), fin.texte()};
        demande.periode_supposee = true;
        // Calls the tool directly: rights were checked by `interroger`, and going through it again
        // would start another search backwards.
        Reponse avant = outil.repondre({db, demande, jour, *demande.periode});
        // A refusal or a question back is no better than the empty answer, so `r` stays as it was.
        if (avant.statut != Statut::OK) return;
        if (avant.rien) continue;
        avant.texte = tr("{mois} : rien pour l'instant.", {{"mois", libelle_mois(jour.annee, jour.mois)}}) + "\n" + avant.texte;
        r = std::move(avant);
        // Has to follow the line above, which replaces the whole answer and its context.
        // `executer` reads this request to ask about the same days.
        r.contexte.derniere = std::move(demande);  // « et le mois d'avant » is the one before those
        return;
    }
    // Reached when both periods were empty; the first answer is kept and completed.
    r.texte += "\n" + tr("Rien non plus depuis un an.");
}

/// Who names no period means this month. What a client took of one thing, and who buys or supplies it, is told since the first
/// day; who is the best, of a year; and the VAT and contributions that have to be paid are those of the month that is over.
static bool se_declare_ensuite(const Demande& d) {
    // `periode_usuelle` uses it for the default, and `interroger` to correct a stated period.
    return d.champ == "tva_due" || d.champ == "cotisations_dues";
}
// Rules in order, the first that fits wins, so moving one changes the answers of those below.
// Empty bounds mean since the first day.
static indicateurs::Periode periode_usuelle(const Demande& d, const Date& jour) {
    const Date ce_mois{jour.annee, jour.mois};
    // On 15 May this gives 1 to 30 April.
    if (se_declare_ensuite(d)) return {ce_mois.plus_mois(-1).texte(), ce_mois.plus_jours(-1).texte()};
    const bool article = d.nom(Entite::ARTICLE), client = d.nom(Entite::CLIENT);
    const bool habitude =
        (d.intention == "fiche_tiers" && d.champ == "articles") || d.champ == "mouvements" || d.champ.ends_with("_mois");
    // Has to precede the rule for `habitude`, which also takes fields in `_mois`. It starts on the
    // first of a month so that the oldest month is whole: on 15 May 2025, from 1 May 2024, where
    // the next rule starts on 15 May 2024.
    if (d.intention == "resultat" && (d.champ.ends_with("_mois") || d.champ == "moyen"))
        return {ce_mois.plus_mois(-12).texte(), jour.texte()};
    if (habitude || d.intention == "ventes_par_mois" || d.intention == "parts" || d.intention == "delais")
        return {jour.plus_mois(-12).texte(), jour.texte()};
    if (d.intention == "liste" || (d.intention == "fiche_tiers" && d.champ == "paiements")) return {};
    const bool marge_d_un_article = article && d.mesure == indicateurs::Tri::MARGE;  // of one ticket it would say nothing
    // Stands before the next rule, so the margin of an article in `top_clients` covers a year and
    // not its whole history.
    if (marge_d_un_article && !client) return {jour.plus_mois(-12).texte(), jour.texte()};
    if (article && (client || d.intention == "top_clients" || d.intention == "fournisseurs_article")) return {};
    const bool classement = d.intention == "top_articles" || d.intention == "top_clients" || d.intention == "ca_par_famille" ||
                            d.intention == "top_fournisseurs" || d.champ == "meilleurs_jours" || d.champ == "jours_semaine" ||
                            d.champ == "trimestres" || d.champ.ends_with("semaines");
    // True as well when no name is given. A family keeps the ranking a general one; a client, an
    // article or a depot does not.
    const bool de_tous = std::ranges::all_of(d.noms, [](const Entite& e) { return e.type == Entite::FAMILLE; });
    // On 15 May 2025, `top_articles` without names covers 15 May 2024 to 15 May 2025; for one
    // client it covers 1 to 15 May. A bare total also falls back to the month, unless a number of
    // rows is asked for.
    const bool d_un_an = classement && (!d.cumul || d.n) && de_tous;
    return {(d_un_an ? jour.plus_mois(-12) : ce_mois).texte(), jour.texte()};
}

// Tells whether one answer can cover a group of articles. When it cannot, `interroger` asks which
// one is meant, and `executer` answers for the one that bears the name exactly.
bool se_dit_de_plusieurs(const Demande& d) {
    constexpr std::size_t TROP = 1000;  // Firebird takes no longer list than 1500
    if (const Entite* articles = d.nom(Entite::ARTICLE); articles && articles->codes.size() > TROP) return false;
    if (d.intention != "fiche_article") return true;
    // A group of 200 still gets its prices, one of 201 does not.
    constexpr std::size_t PRIX_LUS = 200;  // one by one
    if (const Entite* articles = d.nom(Entite::ARTICLE); articles && articles->codes.size() > PRIX_LUS && d.champ == "prix")
        return false;
    // Fields that belong to a single article. For a group, `interroger` turns `code` and `minimum`
    // into a list before it asks this function, so the refusal matters there for `tarifs`.
    return d.champ != "code" && d.champ != "tarifs" && d.champ != "minimum";
}

/// `remonte`: where these days hold nothing, it is told of the last ones that do.
static Reponse interroger(DatabaseWorker& db, const Demande& demande, const Date& jour, bool remonte = true) {
    const modules_optionnels::LectureGroupee options(db);
    const Outil* outil = trouver(demande.intention);
    if (!outil) return repondre(tr("Cette demande n'est pas encore disponible."), Statut::INDISPONIBLE);
    // Stands before the tool and the other queries on the data, so a refused user learns nothing
    // from them.
    if (const std::string motif = refus(db, demande.intention); !motif.empty()) return refuser(motif);
    // A request for margins, or for a column hidden from this user, is refused as a whole instead
    // of being answered without that column.
    if ((demande.mesure == indicateurs::Tri::MARGE && !peut_voir_couts()) ||
        std::ranges::any_of(
            connues(), [&](const ColonneTableau& c) { return est_cachee(c) && std::ranges::count(demande.colonnes, c.nom); }))
        return refuser(tr(SANS_DROIT));
    const Entite* tous = demande.nom(Entite::ARTICLE);
    // Fields of one article that make sense for a group once they are asked as a list, with the
    // words that such a list request carries.
    static const std::map<std::string, std::vector<std::string>> DE_CHACUN = {
        {"code", {"CODE"}}, {"minimum", {"STOCK", "MINIMUM"}}, {"epuise", {"COMBIEN", "ARTICLE", "EPUISE"}}};
    const auto de_chacun = DE_CHACUN.find(demande.champ);
    if (tous && tous->est_plusieurs() && demande.intention == "fiche_article" && de_chacun != DE_CHACUN.end()) {
        Demande d{.intention = "liste", .champ = "articles", .noms = {*tous}, .mots = de_chacun->second};
        // The call goes one level deeper and no further here: the new intention is `liste`, which
        // this branch does not take. Its own rights are checked on the way.
        Reponse r = interroger(db, d, jour);
        // The count of those under their minimum goes in front of the list.
        if (demande.champ == "minimum" && r.statut == Statut::OK) {  // « les disjoncteurs sont sous le minimum ? »
            d.mots = {"COMBIEN", "ARTICLE", "SOUS_MINIMUM"};
            r.texte = interroger(db, d, jour).texte + "\n" + r.texte;
        }
        // Behind the count of those that ran out comes the first line of the stock answer, so that
        // what is left is told too.
        if (demande.champ == "epuise" && r.statut == Statut::OK) {  // « il n'y a plus de savon »: there is
            Demande stock = demande;
            stock.champ = "stock";
            r.texte += "\n" + decouper(interroger(db, stock, jour).texte, "\n").front();
        }
        return r;
    }
    // Reached after the fields that can be listed, so the question back is kept for what has no
    // answer for several.
    if (tous && !tous->codes.empty() && !se_dit_de_plusieurs(demande))
        return repondre(tr("{n} articles s'appellent « {nom} » : dites lequel, ou son code.",
                           {{"n", affichage::entier(double(tous->codes.size()))}, {"nom", tous->libelle}}),
                        Statut::CLARIFICATION);
    auto periode = demande.periode.value_or(periode_usuelle(demande, jour));
    // The dates are compared as text. A period that starts within this month and ends today counts
    // as the present month, even a single day.
    const bool ce_mois = periode.debut >= Date{jour.annee, jour.mois}.texte() && periode.fin == jour.texte();
    // On 15 May, a stated 1 to 15 May becomes 1 to 30 April, as if no period had been given.
    if (se_declare_ensuite(demande) && ce_mois) periode = periode_usuelle(demande, jour);  // « à payer en ce moment »
    // The earliest day among documents, expenses and payments, or an empty text when nothing is
    // recorded. It is a function so that the query runs just for the two cases below.
    const auto premier_jour = [&] {
        return db
            .fetch_scalar(
                "SELECT MIN(t.jour) FROM (SELECT MIN(date_document) AS jour FROM entetes_documents UNION ALL SELECT "
                "MIN(date_depense)"
                " FROM depenses UNION ALL SELECT MIN(date_reglement) FROM reglements) t WHERE t.jour <> ''")
            .texte()
            .substr(0, 10);
    };
    // A start that lies far back is replaced by the first recorded day, so that the answer shows a
    // real date. The minimum keeps the start from passing the end: with records from 2 April 2021
    // and an end on 31 December 2019, both bounds become that last day.
    if (demande.periode && periode.debut <= periodes::D_AVANT.texte())
        if (const std::string debut = premier_jour(); !debut.empty()) periode.debut = std::min(debut, periode.fin);
    Reponse r = outil->repondre({db, demande, jour, periode});
    // A period that the user chose is not replaced by another, and one without a start has already
    // covered everything.
    if (remonte && r.rien && !demande.periode && !periode.debut.empty()) remonter(db, *outil, demande, jour, r);
    if (r.rien && demande.periode)  // no sales of 0, where nobody wrote them down
        if (const std::string debut = premier_jour(); !debut.empty() && periode.fin < debut)
            r.texte = tr("Rien n'est enregistré avant le {date}.", {{"date", fmt_date(debut)}}) + "\n" + r.texte;
    // After the search backwards, since that may have brought a new table or chart. A request for
    // a total keeps its text alone.
    if (demande.cumul) {
        r.tableau.reset();
        r.graphique.reset();
    }
    return r;
}

/// What is told of fifty articles of one name, and of the one that bears no more than that: his price stands first, any other
/// figure of his behind theirs. What only one can have is told of him.
Reponse executer(DatabaseWorker& db, const Demande& demande, const Date& jour) {
    const Entite* tous = demande.nom(Entite::ARTICLE);
    // A group that also has a `code` holds an article whose own name is the words typed. His
    // record is read again and may be gone or closed to this user; then the group is treated like
    // any other.
    const auto lui =
        tous && tous->est_plusieurs() && !tous->code.empty() ? entite(db, Entite::ARTICLE, tous->code) : std::nullopt;
    if (!lui) return interroger(db, demande, jour);
    // Replaces the articles of a request and leaves its other names, such as a client, in place.
    const auto de = [](Demande d, const Entite& article) {
        std::ranges::replace_if(d.noms, [](const Entite& e) { return e.type == Entite::ARTICLE; }, article);
        return d;
    };
    if (!se_dit_de_plusieurs(demande)) {
        Reponse r = interroger(db, de(demande, *lui), jour);
        // `codes` counts him too: 20 codes make 19 others.
        const auto autres = std::ssize(tous->codes) - 1;
        r.texte += "\n" + tr(selon(autres, a_traduire("Un autre article commence par ce nom."),
                                   a_traduire("{n} autres articles commencent par ce nom.")),
                             {{"n", affichage::entier(double(autres))}});
        return r;
    }
    Entite eux = *tous;
    // Without his code, the request is about the group and no longer points at one article.
    eux.code.clear();
    Reponse r = interroger(db, de(demande, eux), jour);
    // A refusal or a question back is given as it is, without asking a second time for him.
    if (r.statut != Statut::OK) return r;
    auto& montree = r.contexte.derniere;  // of another period, where this one held nothing
    // Takes the period that `remonter` found, if it did, so that his figure and theirs are of the
    // same days.
    const Demande seule = de(montree.value_or(demande), *lui);
    // « Lesquels sont à moins de 50 » is asked of several alone.
    if (seule.intention == "liste" && !listes::planifier(*listes::trouver(seule.champ), seule)) return r;
    // Without the search backwards: if he has nothing in these days, older days of his would not
    // compare with theirs.
    const Reponse sienne = interroger(db, seule, jour, false);
    // Puts back the group with his code, so that a follow-up question passes through this function
    // in the same way. `montree` is a reference, so this changes the answer itself.
    if (montree) montree = de(*montree, *tous);
    const bool prix = demande.champ == "prix" || demande.champ == "les_deux_prix";
    const auto lignes = decouper(sienne.texte, "\n");
    // His figure is taken from the first line that holds his label, so the tools have to write
    // that label unchanged in their sentence.
    const auto phrase = std::ranges::find_if(lignes, [&](const std::string& l) { return l.find(lui->libelle) != l.npos; });
    // A ranking has no figure, and that he is one article is known.
    if (sienne.statut != Statut::OK || phrase == lignes.end() || phrase->ends_with(':') ||
        phrase->ends_with(lui->libelle + " : 1"))
        return r;
    // Cuts from the last place of his label: « Stock de Savon : 40 kg » gives « Savon : 40 kg »,
    // told as « Dont Savon : 40 kg ». A price is kept with its whole text.
    r.dont = prix ? sienne.texte : phrase->substr(phrase->rfind(lui->libelle));
    r.texte = prix ? r.dont + "\n" + r.texte : r.texte + "\n" + tr("Dont {article}", {{"article", r.dont}});
    return r;
}

}  // namespace assistant::outils

/*
 * Finds articles in two ways: one article meant by an exact text, or a list for a text found
 * within its columns. The first way tries each column in turn, as written and then in another
 * case, and falls back on the barcode of a packaging. The second reads a page by code, adds the
 * stock that the user may see, and sorts by how well code and designation fit. Both build their
 * SQL from the same column list and turn rows into an `Article` through `remplir`, so a new field
 * has to be added in both places.
 */
#include "services/articles/recherche_articles.h"

#include "base/rang_nomme.h"
#include "base/textes.h"
#include "db/marques.h"
#include "modules/articles_model.h"
#include "services/articles/conditionnements_service.h"
#include "services/droits/rbac.h"

namespace recherche_articles {

namespace {

// These expressions count on `articles`, or a page of it, being called `a` in the query.
const std::string COLONNES =
    "a.code, a.designation, a.prix_vente_ht, a.prix_achat_ht, a.coefficient_conversion, a.conditionnement_vente_defaut,"
    " a.conditionnement_achat_defaut, a.est_actif,"
    " (SELECT u.libelle FROM unites_mesure u WHERE u.code = a.unite_achat_code) AS unite_achat,"
    " (SELECT u.libelle FROM unites_mesure u WHERE u.code = a.unite_vente_code) AS unite, " +
    articles_model::expr_vente_negative("a") + " AS vendre_en_negatif";
constexpr const char* STOCK =
    "(SELECT v.stock_disponible FROM view_stock_articles v WHERE v.code_article = a.code) AS stock_disponible";

/// Of one depot, or of all that the user at work may know. `depots` are the values that it asks for.
std::string colonne_stock(DatabaseWorker& db, const std::string& depot_code, Params& depots) {
    if (!depot_code.empty()) {
        depots = {depot_code};
    } else {
        // No set at all means no restriction, hence the stock over all depots. Otherwise the
        // depots allowed for sales are added to the others, each counted once.
        auto siens = depots_autorises(db);
        if (!siens) return STOCK;
        siens->merge(depots_autorises(db, "VENTE").value_or(std::set<std::string>()));
        // An `IN ()` without values is not valid SQL everywhere, so a user without depots gets a
        // constant 0, and `depots` stays empty to match.
        if (siens->empty()) return "0 AS stock_disponible";
        depots.assign(siens->begin(), siens->end());
    }
    return "(SELECT SUM(v.stock_disponible) FROM view_stock_par_depot v WHERE v.code_article = a.code AND v.code_depot IN (" +
           marques(depots.size()) + ")) AS stock_disponible";
}

Article remplir(const Row& a) {
    // A coefficient that is missing, zero or negative becomes 1: one purchase unit then counts as
    // one base unit.
    const double coefficient = a.reel("coefficient_conversion");
    return {.code = a.texte("code"),
            .designation = a.texte("designation"),
            .prix_vente_ht = a.reel("prix_vente_ht"),
            .prix_achat_ht = a.reel("prix_achat_ht"),
            .unite = a.texte("unite"),
            .coefficient_conversion = coefficient > 0 ? coefficient : 1,
            .unite_achat = a.texte("unite_achat"),
            .conditionnement_vente_defaut = a.texte("conditionnement_vente_defaut"),
            .conditionnement_achat_defaut = a.texte("conditionnement_achat_defaut"),
            .vendre_en_negatif = a.vrai("vendre_en_negatif"),
            .est_actif = a.vrai("est_actif"),
            .stock_disponible = a.reel("stock_disponible")};
}

// The `question` functions and `trouver` share this, so what is announced to `prevoir` is the same
// SQL that is asked afterwards. Fields or conditions changed on one side must change on the other.
Question exacte(const std::string& champs, const std::string& colonne, std::string_view valeur, const std::string& conditions) {
    return {"SELECT " + champs + ", " + colonne + " AS cherche FROM articles a WHERE " + colonne + " = ?" + conditions, {valeur}};
}

/// The article whose `colonne` is this text: as written, which an index answers at once, else in another case.
std::optional<Article> trouver(DatabaseWorker& db, const std::string& champs, const std::string& colonne, std::string_view valeur,
                               const std::string& conditions = {}) {
    if (const auto exact = db.fetch_one(exacte(champs, colonne, valeur, conditions))) return remplir(*exact);
    if (minuscules(valeur) == majuscules(valeur)) return {};  // digits have no case
    std::optional<Article> trouve;
    const std::string debut = "SELECT " + champs + ", " + colonne + " AS cherche FROM articles a WHERE ";
    // The text goes in as a pattern, so "a_1" also brings "AB1"; the comparison in lower case
    // drops that one and keeps "A_1". Returning false ends the reading at the first match.
    db.parcourir(debut + db.like_expr(colonne) + conditions, {valeur}, [&](const Row& row) {
        if (minuscules(row.texte("cherche")) == minuscules(valeur)) trouve = remplir(row);  // "%" is no pattern here
        return !trouve;
    });
    return trouve;
}

std::optional<Article> designer(DatabaseWorker& db, std::string_view valeur, std::initializer_list<const char*> colonnes,
                                const std::string& condition, const std::string& champs, Sens sens = Sens::VENTE) {
    valeur = rogner(valeur);
    if (valeur.empty()) return {};
    // A column is tried in both cases before the next one: "ab1" finds the article of code "AB1"
    // before another whose barcode is exactly "ab1".
    for (const char* colonne : colonnes)
        if (auto article = trouver(db, champs, colonne, valeur, " AND " + condition)) return article;
    const auto colis = conditionnements_service::par_code_barre(db, valeur, sens);
    if (!colis) return {};
    // The article of a packaging must meet the same condition, so a scanned box does not bring
    // back an article that the columns would have refused.
    auto article = trouver(db, champs, "a.code", colis->article_code, " AND " + condition);
    if (article) article->conditionnement_id = colis->id;
    return article;
}

const std::string ACTIF = "a.est_actif = 1 AND " + articles_model::hors_abonnement("a");

}  // namespace

Question question(std::string_view code) {
    return exacte(COLONNES, "a.code", code, {});
}

Question question_cherche(std::string_view valeur) {
    // Trimmed as `designer` does, or the value would differ from the one that the search asks for.
    return exacte(COLONNES + ", " + STOCK, "a.code", rogner(valeur), " AND " + ACTIF);
}

std::optional<Article> lire(DatabaseWorker& db, std::string_view code) {
    return trouver(db, COLONNES, "a.code", code);
}

std::optional<Article> chercher_article(DatabaseWorker& db, std::string_view valeur, Sens sens) {
    return designer(db, valeur, {"a.code", "a.code_barre"}, ACTIF, COLONNES + ", " + STOCK, sens);
}

std::optional<Article> designe_par(DatabaseWorker& db, std::string_view valeur, std::initializer_list<const char*> colonnes,
                                   const std::string& condition) {
    // Without a given direction, packagings are looked up as for a sale.
    return designer(db, valeur, colonnes, condition, COLONNES);
}

std::vector<Article> rechercher_articles(DatabaseWorker& db, const Filtre& filtre, std::int64_t limite) {
    std::string conditions = "a.est_actif = 1";
    Params valeurs;
    const std::string texte(rogner(filtre.texte));
    if (!texte.empty())
        conditions +=
            " AND " + db.contient_expr("articles", {"code", "code_barre", "designation"}, mots_cherches(texte), valeurs, "a");
    if (!filtre.famille_code.empty()) {
        conditions += " AND a.famille_code = ?";
        valeurs.emplace_back(filtre.famille_code);
    }
    if (filtre.abonnement) conditions += " AND " + articles_model::filtre(filtre.abonnement, "a");

    Params depots;
    const std::string stock = colonne_stock(db, filtre.depot_code, depots);
    // The marks of the stock stand in the SELECT, ahead of those of the page's WHERE, so the
    // depots must come before the other values.
    valeurs.insert(valeurs.begin(), depots.begin(), depots.end());
    std::vector<Article> articles;
    const auto lire = [&](const std::string& ou, std::int64_t n) {
        // The page first, then the stock of its rows alone.
        const std::string page = db.avec_page("SELECT a.* FROM articles a WHERE " + ou + " ORDER BY a.code", {n, {}});
        for (const Row& row :
             db.fetch_all("SELECT " + COLONNES + ", " + stock + " FROM (" + page + ") a ORDER BY a.code", valeurs))
            articles.push_back(remplir(row));
    };
    lire(conditions, limite);
    if (texte.empty()) return articles;
    const auto rang = [cherche = plier(texte)](const Article& a) {
        return rang_nomme(cherche, plier(a.code), plier(a.designation));
    };
    // A full page without an article of rank 0 may have cut off the one whose code is the text.
    if (std::ssize(articles) == limite && std::ranges::none_of(articles, [&](const Article& a) { return rang(a) == 0; })) {
        // Added at the end, since the two marks close the condition. "ab1" is looked for as "ab1"
        // and "AB1".
        valeurs.insert(valeurs.end(), {texte, majuscules(texte)});
        lire(conditions + " AND a.code IN (?, ?)", 1);  // which may stand on a later page
    }
    // Being stable, the sort keeps the order by code among equal ranks.
    std::ranges::stable_sort(articles, {}, rang);
    // At most one article was added: with a limit of 80, 81 are sorted and the last one goes.
    if (std::ssize(articles) > limite) articles.pop_back();
    return articles;
}

}  // namespace recherche_articles

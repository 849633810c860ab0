/*
 * Works out what a packaging means for an article: how much it holds, its price and its name. lire
 * goes from an article and a packaging to their terms, while par_code_barre goes from a scanned
 * code to the pair. The remaining functions serve lines without a packaging, and the naming of
 * stored lines.
 */
#include "services/articles/conditionnements_service.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "utils/affichage.h"
#include "utils/langues.h"

namespace conditionnements_service {

std::optional<Conditionnement> lire(DatabaseWorker& db, std::string_view article_code, std::int64_t id, Sens sens) {
    const auto global = db.table("conditionnements").where("id", "=", id).first();
    if (!global) return {};
    // Terms for this side alone come before those for both.
    const Row propre = db.fetch_one(
                             "SELECT * FROM conditionnements_articles WHERE article_code = ? AND conditionnement_code = ?"
                             " AND (est_actif IS NULL OR est_actif = 1) AND type_usage IN (?, 'TOUS')"
                             " ORDER BY CASE WHEN type_usage = 'TOUS' THEN 1 ELSE 0 END",
                             {article_code, (*global)["code"], nom_sens(sens)})
                           .value_or(Row());
    // The article's own content wins unless it is missing or 0: with 0 there and 12 in the general
    // record, the result is 12. Whatever comes out at 0 or below is replaced by 1 further down, so
    // the content is always positive.
    const double contenu =
        propre.reel("quantite_contenu") != 0 ? propre.reel("quantite_contenu") : global->reel("quantite_contenu", 1);
    // Only the article's own terms carry a price, one for each side. A missing or negative one
    // becomes 0, which stands for none.
    const double prix = propre.reel(sens == Sens::VENTE ? "prix_vente_ht" : "prix_achat_ht");
    return Conditionnement{.id = id,
                           .code = global->texte("code"),
                           .libelle = global->texte(global->est_vide("libelle") ? "code" : "libelle"),
                           .contenu = contenu > 0 ? contenu : 1,
                           .contenu_variable = global->vrai("contenu_variable"),
                           .prix_propre = prix > 0 ? prix : 0,
                           .code_barre = propre.texte("code_barre"),
                           .propre_a_l_article = !propre.empty()};
}

std::optional<Colis> par_code_barre(DatabaseWorker& db, std::string_view code_barre, Sens sens) {
    // An article's own barcode is looked for first, since it names the article by itself. Should
    // several rows share it, the one with the lowest id is taken.
    if (const auto propre = db.fetch_one("SELECT a.article_code, c.id FROM conditionnements_articles a JOIN conditionnements c "
                                         "ON c.code = a.conditionnement_code"
                                         " WHERE a.code_barre = ? AND (a.est_actif IS NULL OR a.est_actif = 1) AND c.est_actif = "
                                         "1 AND a.type_usage IN (?, 'TOUS')"
                                         " ORDER BY a.id",
                                         {code_barre, nom_sens(sens)}))
        return Colis{propre->texte("article_code"), propre->entier("id")};
    const auto commun =
        db.fetch_one("SELECT id, code FROM conditionnements WHERE code_barre = ? AND est_actif = 1", {code_barre});
    if (!commun) return {};
    // A column name cannot be bound as a parameter, so one of two constants is put into the text
    // of the query; the values themselves stay bound.
    const std::string defaut = sens == Sens::VENTE ? "conditionnement_vente_defaut" : "conditionnement_achat_defaut";
    const Value code = (*commun)["code"];
    // An article comes in this packaging if it is its default on this side, or if the article has
    // terms for it on this side or on both.
    const auto articles = db.fetch_all("SELECT code FROM articles WHERE est_actif = 1 AND (" + defaut +
                                           " = ? OR code IN (SELECT article_code FROM conditionnements_articles WHERE"
                                           " conditionnement_code = ? AND type_usage IN (?, 'TOUS')))",
                                       {code, code, nom_sens(sens)}, {2, {}});
    // A code printed on a common packaging tells nothing about its content. If three articles come
    // in the same box, no choice is possible and nothing is returned.
    if (articles.size() != 1) return {};
    return Colis{articles.front().texte("code"), commun->entier("id")};
}

double coefficient_par_defaut(DatabaseWorker& db, std::string_view article_code, Sens sens) {
    // A sale is counted in the base unit, so the article need not be read.
    if (sens == Sens::VENTE || article_code.empty()) return 1;
    const double coefficient =
        db.fetch_scalar("SELECT coefficient_conversion FROM articles WHERE code = ?", {article_code}).reel();
    return coefficient > 0 ? coefficient : 1;
}

std::string libelle_unite_achat(std::string_view unite, double coefficient) {
    return tr("{unite} de {n}",
              {{"unite", unite.empty() ? tr("Lot¦emballage") : std::string(unite)}, {"n", affichage::quantite(coefficient, 6)}});
}

// The query that takes these columns must call its line table `l`. As subqueries they give null
// where nothing matches, and the line itself is not lost. The purchase unit is looked up only if
// the coefficient is not 1.
const char* const COLONNES_LIBELLE =
    "(SELECT c.libelle FROM conditionnements c WHERE c.id = l.conditionnement_id) AS conditionnement,"
    " CASE WHEN l.coefficient_stock <> 1 THEN (SELECT u.libelle FROM articles a JOIN unites_mesure u ON u.code = "
    "a.unite_achat_code"
    " WHERE a.code = l.article_code) END AS unite_achat";

std::string libelle_de_ligne(const Row& ligne) {
    if (!ligne.est_vide("conditionnement")) return ligne.texte("conditionnement");
    const double coefficient = ligne.reel("coefficient_stock", 1);
    // A packaging id that is set but found no name, such as UNITE_DE_BASE, counts as the base
    // unit, and so does a coefficient of 0 or 1. With no id, a coefficient of 12 and the unit «
    // Carton », the line reads « Carton de 12 ».
    const bool de_base = !ligne.est_null("conditionnement_id") || coefficient == 0 || coefficient == 1;
    return de_base ? "" : libelle_unite_achat(ligne.texte("unite_achat"), coefficient);
}

}  // namespace conditionnements_service

/*
 * Reads, checks and writes two kinds of table with the same lines: the prices of an article by
 * duration, and the company's scale of discounts. Both go through the same conversion to and from
 * rows, where the name of the value column tells a price from a percentage. Durations are
 * normalized on reading and on writing, so a lookup can compare them for equality. A proposal
 * joins the two: it takes the scale and turns its discounts into prices, which the caller may then
 * save as a grid.
 */
#include "services/abonnements/abonnements_durees.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/abonnements/abonnements_calendrier.h"
#include "services/droits/acte.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>

namespace abonnements_durees {

using namespace abonnements_model;

namespace {

// The minimum is 1 for a period and 0 for a commitment, where 0 means none.
bool est_duree(const Duree& duree, std::int64_t minimum) {
    return std::ranges::count(std::initializer_list<std::string_view>{"JOUR", "SEMAINE", "MOIS", "ANNEE"}, duree.unite) &&
           duree.nombre >= minimum && duree.nombre <= 999;
}

// `colonne` is prix_ht for a grid and taux_reduction for the scale. The result is sorted here, so
// callers need not rely on the order of the rows.
Lignes lire(const std::vector<Row>& rows, const char* colonne) {
    Lignes lignes;
    for (const Row& r : rows)
        lignes.push_back({.duree = normaliser_duree({r.texte("unite_periode"), r.entier("intervalle", 1)}),
                          .valeur = r.reel(colonne),
                          .engagement = {r.texte("engagement_unite", "MOIS"), r.entier("engagement_nombre")}});
    ranger(lignes);
    return lignes;
}

/// As they are stored, or why they can't be.
Lignes verifier(const Lignes& saisies, bool bareme) {
    Lignes lignes;
    for (Ligne l : saisies) {
        // Checked as typed, before normalizing, so the bounds 1 to 999 apply to the number the
        // user sees.
        if (!est_duree(l.duree, 1)) throw AbonnementError(tr("Durée incorrecte : un nombre de 1 à 999 et une unité."));
        l.duree = normaliser_duree(l.duree);
        const std::string duree = libelle_duree(l.duree);
        // Without a commitment the unit means nothing. Setting it to months lets an empty unit
        // pass the check below and stores "none" in a single form.
        if (!l.engagement.nombre) l.engagement.unite = "MOIS";
        if (!est_duree(l.engagement, 0))
            throw AbonnementError(tr("Engagement incorrect pour la durée « {duree} ».", {{"duree", duree}}));
        if (!bareme && l.valeur < 0) throw AbonnementError(tr("Prix incorrect pour la durée « {duree} ».", {{"duree", duree}}));
        if (bareme && (l.valeur < 0 || l.valeur > 100))
            throw AbonnementError(tr("La réduction de la durée « {duree} » va de 0 à 100 %.", {{"duree", duree}}));
        // Compared once normalized, so the same duration written in two ways is caught as a
        // duplicate.
        if (std::ranges::count(lignes, l.duree, &Ligne::duree))
            throw AbonnementError(tr("La durée « {duree} » figure deux fois.", {{"duree", duree}}));
        lignes.push_back(std::move(l));
    }
    ranger(lignes);
    return lignes;
}

// The reverse of lire, to be kept in step with it: a column added to one is needed in the other.
// The article's code is not among the columns; the grid gives it apart when it is written.
std::vector<Row> en_rows(const Lignes& lignes, const char* colonne) {
    std::vector<Row> rows;
    for (const Ligne& l : lignes)
        rows.push_back({{"unite_periode", l.duree.unite},
                        {"intervalle", l.duree.nombre},
                        {colonne, l.valeur},
                        {"engagement_nombre", l.engagement.nombre},
                        {"engagement_unite", l.engagement.unite}});
    return rows;
}

}  // namespace

// A year counts 12 × 30.4375 = 365.25 days, and 12 months come to the same. A negative number
// counts as 0, and an unknown unit as months.
double jours(const Duree& duree) {
    constexpr double MOIS = 30.4375;
    const double n = static_cast<double>(std::max<std::int64_t>(duree.nombre, 0));
    return n * (duree.unite == "JOUR" ? 1 : duree.unite == "SEMAINE" ? 7 : duree.unite == "ANNEE" ? 12 * MOIS : MOIS);
}

// Durations of equal length, such as 7 days and 1 week, keep the order in which they came.
void ranger(Lignes& lignes) {
    std::ranges::stable_sort(lignes, {}, [](const Ligne& l) { return jours(l.duree); });
}

// Grids ------------------------------------------------------------------------------------------------------------

Lignes grille(DatabaseWorker& db, std::string_view article_code) {
    if (article_code.empty()) return {};
    return lire(modeles::for_parent(db, PRIX_DUREES_ABONNEMENTS, "article_code", article_code), "prix_ht");
}

// Only an exact duration is found: with prices for 1 and 6 months, asking for 3 gives nothing, and
// no price is worked out between them.
std::optional<Ligne> prix_duree(DatabaseWorker& db, std::string_view article_code, const Duree& periode) {
    const Lignes lignes = grille(db, article_code);
    const auto trouvee = std::ranges::find(lignes, normaliser_duree(periode), &Ligne::duree);
    return trouvee == lignes.end() ? std::nullopt : std::optional(*trouvee);
}

bool peut_modifier_grille() {
    return rbac().can("articles", "UPDATE");
}

// An empty list passes, unlike on the scale: an article without a grid is sold at any duration.
// The lines are checked before the block, so a wrong one costs no access to the tables.
void enregistrer_grille(DatabaseWorker& db, const std::string& article_code, const Lignes& lignes) {
    const Acte acte =
        abonnements_reglages::exiger(db, "UPDATE", tr("Vous n'avez pas le droit de modifier les articles."), "articles");
    const Lignes propres = verifier(lignes, false);
    db.bloc([&] {
        if (!db.table("articles").where("code", "=", article_code).exists())
            throw AbonnementError(tr("Article {v1} introuvable.", {{"v1", article_code}}));
        if (!articles_model::est_article_abonnement(db, article_code))
            throw AbonnementError(tr("Les durées et prix se règlent sur un article d'une famille d'abonnement."));
        modeles::reecrire(db, PRIX_DUREES_ABONNEMENTS, {{"article_code", article_code}}, en_rows(propres, "prix_ht"));
    });
    action("Article %s : %s durée(s) d'abonnement enregistrée(s)", {article_code, propres.size()});
}

std::optional<Engagement> engagement_minimum(DatabaseWorker& db, const std::vector<std::string>& article_codes,
                                             const Duree& periode) {
    std::optional<Engagement> plus_long;
    for (const std::string& code : article_codes) {
        const auto ligne = prix_duree(db, code, periode);
        // Strictly longer is required, so the first article wins a tie: 12 months, then 1 year,
        // are both 365.25 days and the first stays. A commitment of 0 does not beat the initial 0,
        // so articles that ask for none give an empty result.
        if (!ligne || jours(ligne->engagement) <= (plus_long ? jours(plus_long->duree) : 0)) continue;
        const std::string designation = db.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {code}).texte();
        plus_long = {ligne->engagement, code, designation.empty() ? code : designation};
    }
    return plus_long;
}

// The scale --------------------------------------------------------------------------------------------------------

Lignes bareme_origine() {
    Lignes lignes;
    for (const Duree& duree :
         std::initializer_list<Duree>{{"JOUR", 1}, {"SEMAINE", 1}, {"MOIS", 1}, {"MOIS", 3}, {"MOIS", 6}, {"ANNEE", 1}})
        lignes.push_back({duree, 0, {"MOIS", 0}});
    return lignes;
}

// An empty table means that the company has not written its scale. The order by id decides between
// durations of equal length, since the sort that follows is stable.
Lignes bareme(DatabaseWorker& db) {
    const auto rows = db.table("bareme_durees_abonnements").order_by("id").get();
    return rows.empty() ? bareme_origine() : lire(rows, "taux_reduction");
}

void enregistrer_bareme(DatabaseWorker& db, const Lignes& lignes) {
    const Acte acte = abonnements_reglages::exiger(
        db, "LIST", tr("Vous n'avez pas le droit de modifier les options des abonnements."), "abonnements_options");
    const Lignes propres = verifier(lignes, true);
    // Saving nothing would empty the table, and bareme would then answer with the six original
    // durations instead of an empty scale.
    if (propres.empty()) throw AbonnementError(tr("Le barème demande au moins une durée."));
    // The deletion and the insertions belong to one block, as a scale left half written would
    // still be read as a whole one.
    db.bloc([&] {
        db.delete_from("bareme_durees_abonnements", "1 = 1");
        for (const Row& ligne : en_rows(propres, "taux_reduction")) db.insert("bareme_durees_abonnements", ligne);
    });
    action("Barème des durées d'abonnement modifié (%s durée(s))", {propres.size()});
}

Lignes proposer(DatabaseWorker& db, std::string_view article_code) {
    using abonnements_calendrier::en_mois;
    const double prix = db.fetch_scalar("SELECT prix_vente_ht FROM articles WHERE code = ?", {article_code}).reel();
    const Row reglages = abonnements_reglages::reglages(db);
    // The article's price is for this duration, so it is first brought back to one month. With 30
    // for 1 month and a yearly line at 10 %, the price is 30 × 12 / 1 × 0.9 = 324.
    const double reference = en_mois({reglages.texte("prix_unite"), reglages.entier("prix_intervalle")});
    const auto decimales = std::clamp<std::int64_t>(societe_model::parametres(db)["nb_decimales_montant"].entier(), 0, 4);
    Lignes lignes = bareme(db);
    // The value changes its meaning in place, from a discount in percent to a price; the duration
    // and the commitment go over to the grid as they are.
    for (Ligne& l : lignes)
        l.valeur = arrondi(prix * en_mois(l.duree) / reference * (1 - l.valeur / 100), static_cast<int>(decimales));
    return lignes;
}

}  // namespace abonnements_durees

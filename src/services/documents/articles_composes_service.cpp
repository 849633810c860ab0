/*
 * Reads, checks and saves the composition of kits, and works out from it what they take out of the
 * stock. `composants` reads one level of `articles_composes`; `descendre` follows the levels down
 * to the articles that have no components, and `exploser` wraps it for the costs, the number of
 * kits that can be assembled and the needs of documents. A composition is written only after each
 * component has passed `valider_composant`, which refuses loops through `contient`. Nothing is
 * kept between calls: each one reads the database again, so a changed composition counts from the
 * next call on.
 */
#include "services/documents/articles_composes_service.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/documents/ligne_document.h"
#include "services/droits/acte.h"
#include "services/droits/fiches.h"
#include "services/droits/rbac.h"
#include "services/stock/effet_stock.h"
#include "services/tarification/taxes_service.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace articles_composes_service {

namespace {

// Bounds both recursions below: `contient` stops looking there, and `descendre` takes the article
// it has reached as a need of its own.
constexpr std::size_t PROFONDEUR_MAX = 10;  // compositions below one another

/// Is `cherche` in the composition of the article, or below?
bool contient(DatabaseWorker& db, std::string_view article_code, std::string_view cherche, std::size_t profondeur = 0) {
    // The depth is tested first, so the limit costs no further query and ends a loop in the stored
    // data. Optional components are searched too, since `composants` includes them unless told
    // otherwise.
    return profondeur < PROFONDEUR_MAX &&
           std::ranges::any_of(
               composants(db, article_code),
               [&](const Composant& c) { return c.code == cherche || contient(db, c.code, cherche, profondeur + 1); });
}

/// Adds what this quantity of an article takes out. `chemin` holds the kits above it: stored data may turn in circles.
void descendre(DatabaseWorker& db, const BesoinComposant& article, bool inclure_optionnels, std::vector<std::string>& chemin,
               std::vector<BesoinComposant>& besoins) {
    // An article that is already above itself, or too deep, is treated as one without content. If
    // A holds B and B holds A, the descent from A ends on A as a need instead of running forever.
    const bool au_bout = chemin.size() >= PROFONDEUR_MAX || std::ranges::count(chemin, article.code);
    const auto contenu = au_bout ? std::vector<Composant>() : composants(db, article.code, inclure_optionnels);
    if (contenu.empty()) {
        // One need per article, whichever branch it came by. For 2 kits that hold 3 screws and one
        // sub-kit of 4 screws, the entry becomes 2×3 + 2×1×4 = 14. The designation and unit of the
        // first one met are kept.
        const auto connu = std::ranges::find(besoins, article.code, &BesoinComposant::code);
        if (connu == besoins.end())
            besoins.push_back(article);
        else
            connu->quantite += article.quantite;
        return;
    }
    // The path holds ancestors only. Without the removal after the loop, a sub-kit used in two
    // branches would look like a circle the second time and would not be opened.
    chemin.push_back(article.code);
    // Quantities multiply on the way down. The designation falls back on the code, so that only
    // the article `exploser` started from can arrive there without one.
    for (const Composant& c : contenu)
        descendre(db,
                  {.code = c.code,
                   .designation = c.designation.empty() ? c.code : c.designation,
                   .unite_code = c.unite_code.empty() ? c.unite_stock : c.unite_code,
                   .quantite = c.quantite * article.quantite},
                  inclure_optionnels, chemin, besoins);
    chemin.pop_back();
}

}  // namespace

// The composition ---------------------------------------------------------------------------------------------

Question question_composants(std::string_view article_code) {
    // The left join keeps a component whose article has no record; its designation and prices are
    // then null. The code as second sort key keeps the order stable when several components share
    // the same `ordre`.
    return {
        "SELECT c.*, a.designation, a.type_article, a.prix_achat_ht, a.prix_revient, a.prix_vente_ht,"
        " a.unite_vente_code FROM articles_composes c LEFT JOIN articles a ON a.code = c.composant_code"
        " WHERE c.article_compose_code = ? ORDER BY c.ordre, c.composant_code",
        {article_code}};
}

std::vector<Composant> composants(DatabaseWorker& db, std::string_view article_code, bool inclure_optionnels) {
    std::vector<Composant> liste;
    for (const Row& c : db.fetch_all(question_composants(article_code)))
        if (inclure_optionnels || !c.vrai("est_optionnel"))
            liste.push_back({.code = c.texte("composant_code"),
                             .quantite = c.reel("quantite"),
                             .unite_code = c.texte("unite_code"),
                             .est_optionnel = c.vrai("est_optionnel"),
                             .ordre = static_cast<int>(c.entier("ordre")),
                             .notes = c.texte("notes"),
                             .designation = c.texte("designation"),
                             .type_article = c.texte("type_article"),
                             .unite_stock = c.texte("unite_vente_code"),
                             .prix_achat = c.reel("prix_achat_ht"),
                             .prix_revient = c.reel("prix_revient"),
                             .prix_vente = c.reel("prix_vente_ht")});
    return liste;
}

// The tests that need no query come first. The caller gets the first refusal only, as an
// exception.
void valider_composant(DatabaseWorker& db, std::string_view article_code, std::string_view composant_code, double quantite) {
    if (composant_code.empty()) throw CompositionInvalide(tr("Aucun composant sélectionné."));
    // Has to be asked apart: `contient` looks below an article and never compares the article with
    // itself.
    if (composant_code == article_code) throw CompositionInvalide(tr("Un article ne peut pas être son propre composant."));
    // NaN would pass a plain `<= 0`, hence the test for a finite number. The quantity is judged as
    // rounded to six places: 0.0000004 becomes 0 and is refused, 0.000001 is accepted.
    if (!std::isfinite(quantite) || arrondi(quantite, 6) <= 0)
        throw CompositionInvalide(tr("La quantité doit être strictement positive."));
    for (const auto code : {composant_code, article_code})
        if (articles_model::est_article_abonnement(db, code))
            throw CompositionInvalide(
                tr("« {code} » est un article d'abonnement : il n'entre dans aucune composition.", {{"code", code}}));
    // The search starts from the component, as that is where a loop would close. If K already
    // contains B, putting K into B asks whether K contains B, and is refused.
    if (contient(db, composant_code, article_code))
        throw CompositionInvalide(
            tr("Composition circulaire : « {composant_code} » contient déjà « {article_code} », directement ou indirectement.",
               {{"composant_code", composant_code}, {"article_code", article_code}}));
}

static bool est_renseignee(DatabaseWorker& db, std::string_view article_code) {
    return db.table("articles_composes").where("article_compose_code", "=", article_code).exists();
}

// An empty reason means that the composition may still change; any other text becomes the message
// of the refusal.
static void exiger_libre(DatabaseWorker& db, std::string_view article_code) {
    if (auto motif = articles_model::motif_nature_figee(db, article_code); !motif.empty()) throw CompositionInvalide(motif);
}

void enregistrer_composition(DatabaseWorker& db, const std::string& article_code, const std::vector<Composant>& composants) {
    // Whether a composition exists must be asked before the rows are rewritten, as the answer is
    // part of the question of rights. `acte` lives until the function returns, so the writing
    // takes place within it.
    const Acte acte = fiches::exiger_parts("articles", !est_renseignee(db, article_code));
    if (article_code.empty()) throw CompositionInvalide(tr("Article inconnu."));
    exiger_libre(db, article_code);
    std::vector<Row> lignes;
    for (const Composant& c : composants) {
        // `valider_composant` sees one component at a time and can't notice a duplicate, so each
        // code is compared with the rows gathered so far.
        if (std::ranges::count(lignes, Value(c.code), [](const Row& l) { return l["composant_code"]; }))
            throw CompositionInvalide(tr("« {code} » figure deux fois dans la composition.", {{"code", c.code}}));
        valider_composant(db, article_code, c.code, c.quantite);
        // An `ordre` of 0 means none was given: the component then takes its position, counted
        // from 0, since the size is read before the row is added. Three components without order
        // get 0, 1 and 2.
        lignes.push_back({{"composant_code", c.code},
                          {"quantite", c.quantite},
                          {"unite_code", c.unite_code},
                          {"est_optionnel", c.est_optionnel},
                          {"ordre", c.ordre ? Value(c.ordre) : Value(lignes.size())},
                          {"notes", c.notes}});
    }
    // Reached only once the whole list has passed, so a refusal in the loop leaves the stored rows
    // untouched.
    modeles::reecrire(db, ARTICLES_COMPOSES, {{"article_compose_code", article_code}}, lignes);
}

void supprimer_composition(DatabaseWorker& db, std::string_view article_code) {
    const Acte acte("articles", "UPDATE");
    exiger_libre(db, article_code);
    db.delete_from("articles_composes", "article_compose_code = ?", {article_code});
}

// Looks one level up only: a kit that holds the article through another kit is not listed.
std::vector<Kit> parents(DatabaseWorker& db, std::string_view composant_code) {
    std::vector<Kit> kits;
    for (const Row& k : db.fetch_all("SELECT c.article_compose_code, c.quantite, a.designation FROM articles_composes c"
                                     " LEFT JOIN articles a ON a.code = c.article_compose_code"
                                     " WHERE c.composant_code = ? ORDER BY c.article_compose_code",
                                     {composant_code}))
        kits.push_back({k.texte("article_compose_code"), k.texte("designation"), k.reel("quantite")});
    return kits;
}

// What a kit takes out of the stock ---------------------------------------------------------------------------

std::vector<BesoinComposant> exploser(DatabaseWorker& db, const std::string& article_code, double quantite,
                                      bool inclure_optionnels) {
    std::vector<std::string> chemin;
    std::vector<BesoinComposant> besoins;
    // The article itself goes in without a designation, which is how the loop below recognises it.
    descendre(db, {.code = article_code, .quantite = quantite}, inclure_optionnels, chemin, besoins);
    for (BesoinComposant& besoin : besoins) {
        // Rounded once, after the branches have been summed, so that rounding errors don't
        // multiply from level to level.
        besoin.quantite = arrondi(besoin.quantite, 6);
        if (!besoin.designation.empty()) continue;  // the article itself
        besoin.designation = db.fetch_scalar("SELECT designation FROM articles WHERE code = ?", {besoin.code}).texte(besoin.code);
    }
    return besoins;
}

std::vector<BesoinComposant> lignes_composants(DatabaseWorker& db, const std::string& kit_code, double quantite) {
    auto besoins = exploser(db, kit_code, quantite);
    // A single need that bears the kit's own code means that `exploser` found nothing below it.
    // Returning it would place the article as a component under its own line.
    if (besoins.size() == 1 && besoins.front().code == kit_code) besoins.clear();
    return besoins;
}

double cout_revient(DatabaseWorker& db, const std::string& article_code, bool inclure_optionnels) {
    double cout = 0;
    for (const BesoinComposant& besoin : exploser(db, article_code, 1, inclure_optionnels)) {
        // A kit without components comes back as its own need. It is skipped, so that a price on
        // its own record doesn't pass for the cost of its content.
        if (besoin.code == article_code && est_compose(db, article_code)) continue;
        const auto prix = db.fetch_one("SELECT prix_revient, prix_achat_ht FROM articles WHERE code = ?", {besoin.code});
        // The purchase price stands in when `prix_revient` is 0: a need of 3 at a purchase price
        // of 2.50 then adds 7.50. A component without a record adds nothing.
        if (prix) cout += besoin.quantite * prix->reel(prix->reel("prix_revient") != 0 ? "prix_revient" : "prix_achat_ht");
    }
    return arrondi(cout, 2);
}

double quantite_assemblable(DatabaseWorker& db, const std::string& article_code, std::string_view depot_code) {
    // Stays empty until a component that has a stock is met, which sets "no limit yet" apart from
    // a limit of 0.
    std::optional<double> possible;
    const auto siens = depots_autorises(db);
    for (const BesoinComposant& besoin : lignes_composants(db, article_code, 1)) {
        // A service never runs out.
        if (besoin.quantite <= 0 ||
            !db.table("articles a").where("a.code", "=", besoin.code).where_raw(lots_service::a_un_stock("a")).exists())
            continue;
        auto stocks = db.table("view_stock_par_depot").where("code_article", "=", besoin.code);
        if (!depot_code.empty()) stocks.where("code_depot", "=", depot_code);
        if (siens) stocks.where_in("code_depot", Params(siens->begin(), siens->end()));
        // Rounding comes before the floor because 0.3 / 0.1 gives 2.9999999999999996, which would
        // lose a whole kit. With 7 in stock and 2 per kit the result is 3; the scarcest component
        // decides.
        const double kits = std::floor(arrondi(stocks.sum("stock_disponible") / besoin.quantite, 6));
        possible = std::min(kits, possible.value_or(kits));
    }
    // A negative stock counts as 0, and so does a kit none of whose components has a stock, or an
    // article without composition.
    return std::max(0.0, possible.value_or(0));
}

// Kits on documents -------------------------------------------------------------------------------------------

Effet effet_stock(DatabaseWorker& db, std::string_view type_document, std::optional<bool> suivi) {
    const EffetStock effet = ::effet_stock::du_type(db, type_document, suivi);
    // A reservation or an order counts as an effect, even when the stock itself doesn't move.
    // After this test the sign alone decides.
    if ((!effet.impact_stock && !effet.impact_stock_reserve_ou_commande) || effet.sens_impact_stock == 0) return Effet::AUCUN;
    return effet.sens_impact_stock < 0 ? Effet::SORTIE : Effet::ENTREE;
}

std::string message_refus_entree(std::string_view article_code) {
    return tr(
        "« {article_code} » est un article composé : il ne peut pas figurer sur une pièce d'entrée de stock (achat, retour "
        "client, entrée).\n\nSes composants y entreraient à prix nul et fausseraient leur coût moyen pondéré. Saisissez "
        "directement les composants reçus.",
        {{"article_code", article_code}});
}

namespace {

double quantite_base(const Row& ligne) {
    return arrondi(ligne.reel("quantite_commandee") * coefficient_stocke(ligne), 6);
}

/// The lines that have components below them.
std::set<std::int64_t> kits_deployes(const std::vector<Row>& lignes) {
    // A kit is known as deployed by the lines that name it as parent, so the list passed in must
    // hold the whole document.
    std::set<std::int64_t> ids;
    for (const Row& ligne : lignes)
        if (!ligne.est_vide("ligne_parent_id")) ids.insert(ligne.entier("ligne_parent_id"));
    return ids;
}

}  // namespace

Besoins besoins_sortie(DatabaseWorker& db, const std::vector<Row>& lignes) {
    const auto deployes = kits_deployes(lignes);
    Besoins besoins;
    for (const Row& ligne : lignes) {
        const std::string article = ligne.texte("article_code");
        // A component's line counts as it stands, even if its article is a kit, because its
        // quantity was already worked out from the kit above.
        if (!ligne.est_vide("ligne_parent_id") || !est_compose(db, article)) {
            besoins.ajouter(article, quantite_base(ligne));
        } else if (!deployes.contains(ligne.entier("id"))) {
            // Only a kit without lines below it goes through its current composition. One that has
            // such lines adds nothing itself, or its components would be counted twice.
            for (const auto& c : lignes_composants(db, article, quantite_base(ligne))) besoins.ajouter(c.code, c.quantite);
        }
    }
    return besoins;
}

bool afficher_composants_par_defaut(DatabaseWorker& db) {
    const Value option = db.fetch_scalar("SELECT afficher_composants_saisie FROM options_logiciel");
    return option.est_vide() || option.vrai();
}

bool afficher_composants(DatabaseWorker& db, std::string_view kit_code) {
    const Value choix = db.fetch_scalar("SELECT afficher_composants FROM articles WHERE code = ?", {kit_code});
    // Only an empty choice on the article hands over to the general option, so a kit can say no
    // while the option says yes.
    return choix.est_vide() ? afficher_composants_par_defaut(db) : choix.vrai();
}

}  // namespace articles_composes_service

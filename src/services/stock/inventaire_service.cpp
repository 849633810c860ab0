/*
 * Picks out the articles of a depot that can be counted, and turns the gap between what was shown
 * and what was counted into stock movements. The reading side rests on one SQL condition,
 * `inventoriable`, so that the list, the search by code and the sum of what is left out agree on
 * what can be counted. On the writing side, `enregistrer` and `rattraper` work out corrections and
 * hand them to `ecrire`, while `compter_lots` writes entries and exits through
 * `mouvements_service`. Both `enregistrer` and `rattraper` call `lots_service::retenir` before
 * they read the figures that they correct, an order to keep.
 */
#include "services/stock/inventaire_service.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/articles_model.h"
#include "modules/compta_model.h"
#include "modules/modeles.h"
#include "services/articles/conditionnements_service.h"
#include "services/droits/acte.h"
#include "services/societe/numerotation.h"
#include "services/stock/depots.h"
#include "services/stock/lots_service.h"
#include "services/stock/mouvements_service.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <cmath>
#include <map>
#include <unordered_map>

namespace inventaire_service {

// The alias is pasted into the SQL as it stands, so it has to be a table alias chosen by the code.
// The parts are joined by AND without outer brackets: whoever negates the condition must add them,
// as `hors_inventaire` does.
std::string inventoriable(std::string_view alias, bool lots) {
    const std::string a(alias);
    return a + ".est_actif = 1 AND " + (lots ? "" : a + ".gere_lots = 0 AND ") + lots_service::a_un_stock(alias) + " AND " +
           articles_model::hors_abonnement(alias);
}

// One of the three rights is enough, and the search stops at the first that is granted.
bool peut_compter(DatabaseWorker& db, std::string_view depot_code) {
    for (const DroitDepot droit : {DroitDepot("ACHAT"), DroitDepot("VENTE"), DroitDepot("TRANSFERT")})
        if (peut_utiliser_depot(db, depot_code, droit)) return true;
    return false;
}

std::vector<modeles::Choix> lister_depots_a_compter(DatabaseWorker& db) {
    auto depots = depots::proposes(db, "CONSULTATION");
    // The list starts from the depots that may be consulted and loses those where nothing may be
    // moved, so it agrees with the check that `enregistrer` and `compter_lots` make again before
    // they write.
    std::erase_if(depots, [&](const modeles::Choix& depot) { return !peut_compter(db, depot.valeur.vue()); });
    return depots;
}

std::vector<modeles::Choix> lister_familles(DatabaseWorker& db) {
    // A family whose `est_actif` is NULL counts as active.
    return modeles::choix_parmi(db, FAMILLES_ARTICLES, "COALESCE(est_actif, 1) = 1");
}

namespace {

// The cost is an average weighted by quantity when the locations disagree: 10 units at 2 and 30 at
// 4 give a value of 140 over 40 units, so 3.5. With a stock of zero or less there is nothing sound
// to divide by, and the highest cost stands in.
Article lire(const Row& a) {
    // Rounded before it is compared with zero: quantities that cancel out, such as 0.1 + 0.2 -
    // 0.3, can leave a tiny remainder, which would otherwise pass for a stock and be used as a
    // divisor.
    const double stock = arrondi(a.reel("stock"), 6);
    return {.article_code = a.texte("code"),
            .designation = a.texte("designation"),
            .famille_code = a.texte("famille_code"),
            .famille_libelle = a.texte("famille_libelle"),
            .unite = a.texte("unite"),
            .stock = stock,
            // The exact cost where there is only one: a division would change its last digit.
            .cout = stock > 0 && a.reel("cout_mini") != a.reel("cout_maxi") ? a.reel("valeur") / a.reel("stock")
                                                                            : a.reel("cout_maxi"),
            .prix_achat = a.reel("prix_achat_ht"),
            .gere_lots = a.vrai("gere_lots")};
}

// Shared by `lister` and `trouver`. `condition` is added straight after the WHERE, so it is either
// empty or begins with " AND", and `valeurs` holds the values of its placeholders in the same
// order.
std::vector<Article> chercher(DatabaseWorker& db, std::string_view depot_code, const std::string& condition,
                              const Params& valeurs, const Page& page = {}, bool lots = false) {
    std::vector<Article> articles;
    if (depot_code.empty()) return articles;
    // Each figure is a subquery of its own over all the locations of the depot, so an article
    // gives one row however many locations hold it, and still gives one when the depot has no
    // stock row for it.
    const auto du_depot = [](const char* figure) {
        return std::string("(SELECT ") + figure + " FROM stocks s WHERE s.article_code = a.code AND s.depot_code = d.code)";
    };
    // The depot comes first because the placeholder of the JOIN stands before those of the WHERE.
    // An unknown depot joins to nothing and gives an empty list.
    Params params = {depot_code};
    params.insert(params.end(), valeurs.begin(), valeurs.end());
    for (const Row& a : db.fetch_all(
             "SELECT a.code, a.designation, a.famille_code, a.prix_achat_ht, a.gere_lots, f.libelle AS famille_libelle,"
             " COALESCE(u.libelle, a.unite_vente_code) AS unite, " +
                 du_depot("SUM(s.quantite_reelle)") + " AS stock, " + du_depot("SUM(s.quantite_reelle * s.prix_moyen_pondere)") +
                 " AS valeur, " + du_depot("MIN(s.prix_moyen_pondere)") + " AS cout_mini, " +
                 du_depot("MAX(s.prix_moyen_pondere)") +
                 " AS cout_maxi FROM articles a JOIN depots d ON d.code = ?"
                 " LEFT JOIN familles_articles f ON f.code = a.famille_code"
                 " LEFT JOIN unites_mesure u ON u.code = a.unite_vente_code WHERE " +
                 inventoriable("a", lots) + condition + " ORDER BY " + db.ordre_expr("articles", "a.designation") + ", a.code",
             params, page))
        articles.push_back(lire(a));
    return articles;
}

}  // namespace

std::vector<Article> lister(DatabaseWorker& db, std::string_view depot_code, const Filtre& filtre) {
    std::string condition;
    Params valeurs;
    // Each filter adds its text and its value together: the placeholders are matched by position,
    // so the two must grow in the same order.
    if (filtre.mouvementes) {
        condition += " AND a.code IN (SELECT s.article_code FROM stocks s WHERE s.depot_code = ?)";
        valeurs.emplace_back(depot_code);
    }
    if (!filtre.famille_code.empty()) {
        condition += " AND a.famille_code = ?";
        valeurs.emplace_back(filtre.famille_code);
    }
    if (const auto texte = rogner(filtre.texte); !texte.empty())
        condition +=
            " AND " + db.contient_expr("articles", {"code", "code_barre", "designation"}, mots_cherches(texte), valeurs, "a");
    auto articles = chercher(db, depot_code, condition, valeurs, {filtre.limite, {}}, filtre.lots);
    // The codes are compared after the reading, which keeps the order by designation; a code given
    // twice changes nothing.
    if (!filtre.codes.empty()) {
        const std::set<std::string> codes(filtre.codes.begin(), filtre.codes.end());
        std::erase_if(articles, [&](const Article& a) { return !codes.contains(a.article_code); });
    }
    return articles;
}

// Tries the code or barcode, then the same without regard to case, then the barcode of a
// packaging, and stops at the first success. These searches go through `chercher` with `lots` left
// false, so an article followed by lot is not found here; `motif_non_inventoriable` can then say
// why. If several articles match, the first by designation is taken.
std::optional<Article> trouver(DatabaseWorker& db, std::string_view depot_code, std::string_view reference) {
    const std::string cherche = majuscules(rogner(reference));
    if (cherche.empty()) return {};
    // As it was typed first: an index finds it.
    for (const char* condition : {" AND (a.code = ? OR a.code_barre = ?)", " AND (UPPER(a.code) = ? OR UPPER(a.code_barre) = ?)"})
        if (auto articles = chercher(db, depot_code, condition, {cherche, cherche}, {1, {}}); !articles.empty())
            return std::move(articles.front());
    // A barcode that belongs to no article may be that of a packaging. The article behind it is
    // searched for again under the usual condition, so a carton of something that can't be counted
    // gives nothing.
    const auto colis = conditionnements_service::par_code_barre(db, rogner(reference), Sens::VENTE);
    if (!colis) return {};
    auto articles = chercher(db, depot_code, " AND a.code = ?", {colis->article_code}, {1, {}});
    const auto conditionnement = conditionnements_service::lire(db, colis->article_code, colis->id, Sens::VENTE);
    if (articles.empty() || !conditionnement) return {};
    // The packaging is only attached to the article: `stock` and `cout` keep the values that
    // `chercher` read.
    articles.front().colis = {conditionnement->libelle, conditionnement->contenu};
    return std::move(articles.front());
}

// One reference can be the code of one article and the barcode of another. Sorting by
// `inventoriable` puts one that can be counted first, so a reason is given only when none of them
// can.
std::string motif_non_inventoriable(DatabaseWorker& db, std::string_view reference) {
    const std::string cherche = majuscules(rogner(reference));
    const auto article =
        db.fetch_one("SELECT a.code, a.designation, a.est_actif, a.gere_lots, a.type_article, CASE WHEN " + inventoriable() +
                         " THEN 1 ELSE 0 END AS inventoriable FROM articles a"
                         " WHERE UPPER(a.code) = ? OR UPPER(a.code_barre) = ? ORDER BY inventoriable DESC",
                     {cherche, cherche});
    if (cherche.empty() || !article || article->vrai("inventoriable")) return {};
    const std::string nom = lots_service::libelle_article(article->texte("code"), article->texte("designation"));
    // The first reason that fits wins: an article followed by lot gets that message even if it is
    // also out of use, and a kit gets its own before `est_actif` is looked at.
    if (article->vrai("gere_lots"))
        return tr("{article} est suivi par lots : ils se comptent un à un, à l'écran d'inventaire.", {{"article", nom}});
    if (article->texte("type_article") == "COMPOSE")
        return tr("{article} est un article composé : comptez ses composants.", {{"article", nom}});
    return article->vrai("est_actif") ? tr("Le stock de {article} n'est pas suivi : il ne se compte pas.", {{"article", nom}})
                                      : tr("{article} est désactivé : il ne se compte pas.", {{"article", nom}});
}

// Negates the same condition that `lister` applies, with `lots` false, so articles followed by lot
// are included in this sum. An article held in three locations counts once, while the value adds
// up all three rows.
HorsInventaire hors_inventaire(DatabaseWorker& db, std::string_view depot_code, std::string_view famille_code) {
    Params valeurs = {depot_code};
    // The family's placeholder is the last of the query, so its value follows the depot's, and
    // both are added under the same test.
    if (!famille_code.empty()) valeurs.emplace_back(famille_code);
    const Row r =
        db.fetch_one(
              "SELECT COUNT(DISTINCT s.article_code) AS articles, SUM(s.quantite_reelle * s.prix_moyen_pondere) AS valeur"
              " FROM stocks s JOIN articles a ON a.code = s.article_code"
              " WHERE s.depot_code = ? AND s.quantite_reelle <> 0 AND NOT (" +
                  inventoriable() + ")" + (famille_code.empty() ? "" : " AND a.famille_code = ?"),
              valeurs)
            .value_or(Row());
    return {r.entier("articles"), r.reel("valeur")};
}

// A gap of up to `EPS` is not a change: 12.0000004 beside 12 leaves the line unmodified, so the
// rounding of a displayed figure writes no movement.
bool Comptage::quantite_changee() const {
    return std::abs(quantite - stock_montre) > EPS;
}

bool Comptage::cout_change() const {
    return std::abs(cout - cout_montre) > EPS;
}

// Works on one article, lot by lot, with the gap between counted and shown: 5 shown and 8 counted
// give an entry of 3, 5 shown and 2 counted give an exit of 3. Entries are written first, then
// exits, in two separate calls, so the first can succeed and the second fail.
std::vector<std::string> compter_lots(DatabaseWorker& db, const std::string& depot_code, const std::string& article_code,
                                      std::vector<LotCompte>& lots) {
    const Acte acte(RESSOURCE, "LIST", tr("Vous n'avez pas le droit de saisir un inventaire."));
    if (!peut_compter(db, depot_code))
        throw DroitRefuse(tr("Vous n'avez pas le droit de compter le dépôt {d}.", {{"d", depot_code}}));
    const DroitQuiSuit du_comptage("mouvements_stock");
    std::vector<mouvements_service::Entree> trouves;
    std::vector<mouvements_service::Sortie> manquants;
    for (const LotCompte& lot : lots) {
        // Rounded to six decimals so that a remainder of floating-point subtraction comes out as
        // zero, and a lot without a gap goes into neither list.
        const double ecart = arrondi(lot.quantite - lot.montre, 6);
        if (ecart > 0)
            trouves.push_back({.article_code = article_code,
                               .depot_code = depot_code,
                               .quantite = ecart,
                               .lot_numero = lot.numero,
                               .date_peremption = lot.peremption});
        // The quantity is passed as a positive number, since the exit itself carries the
        // direction. An empty lot number sets `sans_lot`, which marks the goods that have no lot.
        if (ecart < 0)
            manquants.push_back({.article_code = article_code,
                                 .depot_code = depot_code,
                                 .quantite = -ecart,
                                 .lot_numero = lot.numero,
                                 .sans_lot = lot.numero.empty()});
    }
    const mouvements_service::Precisions precisions = {
        .jour = db.maintenant_serveur().substr(0, 10), .motif = tr("Inventaire"), .compte = true};
    std::vector<std::string> numeros;
    if (!trouves.empty()) numeros = mouvements_service::creer_entrees(db, trouves, precisions);
    // Has to stay between the two writes. A lot found at 8 for 5 shown now shows 8, so a new call
    // after a refused exit sees no gap and doesn't enter it twice; one counted at 2 for 5 shown
    // keeps 5, and its exit is still to be written.
    for (LotCompte& lot : lots) lot.montre = std::max(lot.montre, lot.quantite);
    if (!manquants.empty())
        std::ranges::copy(mouvements_service::creer_sorties(db, manquants, precisions), std::back_inserter(numeros));
    return numeros;
}

// Checks everything first, then draws the session number, then reads the stock and writes inside
// one block. `modifies` points into `comptages`, which must therefore outlive the call, as it does
// for a block run before returning.
std::string enregistrer(DatabaseWorker& db, const std::string& depot_code, const std::vector<Comptage>& comptages,
                        const std::string& operateur_code, const std::string& motif) {
    const Acte acte(RESSOURCE, "LIST", tr("Vous n'avez pas le droit de saisir un inventaire."));
    std::vector<const Comptage*> modifies;
    for (const Comptage& c : comptages) {
        if (!c.est_modifie()) continue;
        // The sign is checked only on a figure that was changed: a stock shown as -3 and left
        // alone doesn't prevent a new cost from being saved. An infinite figure would pass the
        // sign test, hence the separate one.
        if (!std::isfinite(c.quantite) || !std::isfinite(c.cout) || (c.quantite_changee() && c.quantite < 0) ||
            (c.cout_change() && c.cout < 0))
            throw ErreurMetier(
                tr("Article {code} : une quantité comptée et un coût ne sont jamais négatifs.", {{"code", c.article_code}}));
        modifies.push_back(&c);
    }
    if (modifies.empty()) throw ErreurMetier::saisie(tr("Aucune ligne modifiée : rien à enregistrer."));
    if (!peut_compter(db, depot_code))
        throw DroitRefuse(tr("Vous n'avez pas le droit de compter le dépôt {d}.", {{"d", depot_code}}));

    // Drawn after the checks above, so a count that they refuse uses up no session number.
    const Seance seance = {numerotation::suivant(db, "INVENTAIRE"), db.maintenant_serveur().substr(0, 10), operateur_code,
                           motif.empty() ? tr("Saisie d'inventaire") : motif};
    db.bloc_repris([&] {
        std::set<std::string> articles;
        for (const Comptage* c : modifies) articles.insert(c->article_code);
        // Comes before the stock is read, because the gaps below are worked out from that reading.
        // The set gives each article once, in sorted order, even if it was counted on several
        // lines.
        lots_service::retenir(db, articles);
        // `total` covers all the locations of the depot, which is what a person counts; the two
        // other figures come from the row without a location, the one that a correction changes.
        struct Present {
            double total = 0, sans_emplacement = 0, cout = 0;
        };
        std::unordered_map<std::string, Present> presents;
        db.parcourir(
            "SELECT article_code, emplacement_code, quantite_reelle, prix_moyen_pondere FROM stocks WHERE depot_code = ?",
            {depot_code}, [&](const Row& s) {
                Present& present = presents[s.texte("article_code")];
                present.total += s.reel("quantite_reelle");
                if (s.est_vide("emplacement_code")) {
                    present.sans_emplacement = s.reel("quantite_reelle");
                    present.cout = s.reel("prix_moyen_pondere");
                }
                return true;
            });
        std::vector<Correction> corrections;
        for (const Comptage* c : modifies) {
            const Present& present = presents[c->article_code];
            // The gap is taken over the whole depot and then applied to the row without a
            // location. With 6 there and 4 in locations, a count of 12 gives a gap of 2 and takes
            // the row from 6 to 8. If `stock_attendu` says 10 and one unit has been sold since,
            // the gap is still 2: the row goes from 5 to 7 and the total to 11, so the sale
            // remains. A change of cost alone gives a gap of 0.
            const double ecart = c->quantite_changee() ? c->quantite - c->stock_attendu.value_or(present.total) : 0;
            corrections.push_back({.article_code = c->article_code,
                                   .depot_code = depot_code,
                                   .avant = present.sans_emplacement,
                                   .apres = arrondi(present.sans_emplacement + ecart, 6),
                                   .cout_avant = present.cout,
                                   // Goods found where the depot itself had none are worth what its locations say.
                                   .cout_apres = c->cout_change() || present.cout == 0 ? c->cout : present.cout,
                                   .fixe_quantite = c->quantite_changee(),
                                   .fixe_cout = c->cout_change()});
        }
        ecrire(db, seance, corrections);
    });
    // Logged after the block has returned, so a block that throws leaves no line about a session.
    action("Inventaire %s : dépôt %s, %s article(s)", {seance.numero, depot_code, modifies.size()});
    return seance.numero;
}

// The value compares stock times cost on both sides, so a new cost counts even when the quantity
// stays: from 10 at 2 to 12 at 2.5 gives 30 - 20 = 10. `seances` counts distinct document numbers,
// since `ecrire` puts the session number on each of its movements.
Bilan bilan(DatabaseWorker& db, const modeles::Recherche& comptages) {
    const auto lignes = modeles::calculer(
        db, MOUVEMENTS_STOCK, comptages,
        "COUNT(*) AS lignes, COUNT(DISTINCT document_numero) AS seances, SUM(stock_apres - stock_avant) AS quantite,"
        " SUM(stock_apres * prix_moyen_apres - stock_avant * prix_moyen_avant) AS valeur");
    if (lignes.empty()) return {};
    const Row& l = lignes.front();
    return {l.entier("lignes"), l.entier("seances"), l.reel("quantite"), l.reel("valeur")};
}

// Both depot columns are searched because `ecrire` fills the destination for a gain and the source
// for a loss. A count recorded at the very instant given is included.
bool compte_depuis(DatabaseWorker& db, std::string_view depot_code, std::string_view article_code, std::string_view instant) {
    return db
        .fetch_one(
            "SELECT id FROM mouvements_stock WHERE article_code = ? AND enregistre_le >= ? AND type_mouvement = 'INVENTAIRE'"
            " AND (depot_source_code = ? OR depot_destination_code = ?)",
            {article_code, instant, depot_code, depot_code})
        .has_value();
}

// Writes exactly the figures it is given, without reading the stock again: the caller must have
// read `avant` and `cout_avant` in the same block.
void ecrire(DatabaseWorker& db, const Seance& seance, const std::vector<Correction>& corrections) {
    std::vector<Row> lignes;
    std::map<std::string, std::string> jours;
    // Gives the day to write for a moment, and remembers it so that the closing is asked about
    // once a day, not once a correction. An empty moment, or one in a closed period, gets the day
    // of the session.
    const auto jour = [&](const std::string& compte_le) -> const std::string& {
        const auto [connu, nouveau] = jours.try_emplace(compte_le.substr(0, 10), compte_le.substr(0, 10));
        if (nouveau && (compte_le.empty() || !compta_model::stock_clos(db, compte_le).empty())) connu->second = seance.jour;
        return connu->second;
    };
    for (const Correction& c : corrections) {
        const double ecart = arrondi(c.apres - c.avant, 6);
        const bool entree = ecart >= 0;
        // The suffix is the rank in the session, starting at 001. A gap of zero, as when only the
        // cost changes, is written as an ENTREE of quantity 0. Quantity and value are stored
        // without sign, `sens` giving the direction: a loss of 3 at 2.5 is written as 3 and 7.5.
        // `fixe` is COUT when the cost alone was set, TOUT when both were, and QUANTITE otherwise.
        lignes.push_back({{"numero", seance.numero + "-" + avec_zeros(std::to_string(lignes.size() + 1), 3)},
                          {"article_code", c.article_code},
                          {"type_mouvement", "INVENTAIRE"},
                          {"sens", entree ? "ENTREE" : "SORTIE"},
                          {entree ? "depot_destination_code" : "depot_source_code", c.depot_code},
                          {"date_mouvement", jour(c.compte_le)},
                          {"enregistre_le", c.compte_le},
                          {"quantite", std::abs(ecart)},
                          {"prix_unitaire_ht", c.cout_apres},
                          {"valeur_totale_ht", arrondi(std::abs(ecart) * c.cout_apres, 2)},
                          {"prix_moyen_avant", c.cout_avant},
                          {"prix_moyen_apres", c.cout_apres},
                          {"stock_avant", c.avant},
                          {"stock_apres", c.apres},
                          {"document_type", "INVENTAIRE"},
                          {"document_numero", seance.numero},
                          {"fixe", !c.fixe_cout      ? "QUANTITE"
                                   : c.fixe_quantite ? "TOUT"
                                                     : "COUT"},
                          {"operateur_code", seance.operateur_code},
                          {"motif", seance.motif}});
    }
    mouvements_service::inserer(db, lignes);
}

// Looks for kits and services with stock in the row without a location whose movements are all of
// type INVENTAIRE; a single movement of another type keeps the article out.
void rattraper(DatabaseWorker& db) {
    const ActeLibre acte;
    const auto lire = [&] {
        return db.fetch_all(
            "SELECT s.article_code, s.depot_code, s.quantite_reelle, s.prix_moyen_pondere FROM articles a JOIN stocks s ON"
            " s.article_code = a.code WHERE a.type_article IN ('SERVICE', 'COMPOSE') AND s.emplacement_code = '' AND"
            " s.quantite_reelle <> 0 AND EXISTS (SELECT 1 FROM mouvements_stock m WHERE m.article_code = a.code) AND NOT EXISTS"
            " (SELECT 1 FROM mouvements_stock m WHERE m.article_code = a.code AND m.type_mouvement <> 'INVENTAIRE')"
            " ORDER BY s.article_code, s.depot_code");
    };
    // This first reading is made outside the block so that a base with nothing to put right draws
    // no session number.
    if (lire().empty()) return;
    const Seance seance = {.numero = numerotation::suivant(db, "INVENTAIRE"),
                           .jour = db.maintenant_serveur().substr(0, 10),
                           .operateur_code = {},
                           .motif = tr("Compté à tort : un article composé ou un service n'a pas de stock")};
    db.bloc([&] {
        // The first reading in the block only tells which articles to hold; the quantities and
        // costs come from the next one, made after `retenir`.
        std::set<std::string> articles;
        for (const Row& s : lire()) articles.insert(s.texte("article_code"));
        lots_service::retenir(db, articles);
        // `apres` is not set, so it keeps its default of 0, which is the purpose here; the cost is
        // the same before and after, so only the quantity moves.
        std::vector<Correction> corrections;
        for (const Row& s : lire())  // another station may have been quicker
            corrections.push_back({.article_code = s.texte("article_code"),
                                   .depot_code = s.texte("depot_code"),
                                   .avant = s.reel("quantite_reelle"),
                                   .cout_avant = s.reel("prix_moyen_pondere"),
                                   .cout_apres = s.reel("prix_moyen_pondere")});
        ecrire(db, seance, corrections);
    });
}

}  // namespace inventaire_service

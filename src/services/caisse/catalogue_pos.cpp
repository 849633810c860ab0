/*
 * Runs the read queries behind the till. A single condition, est_vendu, decides what counts as
 * sold; families, grid, count, photo test and scan go through it, so they agree on every article.
 * The grid and its count also share conditions, which turns a filter into SQL text and the values
 * for its placeholders. Stock is looked up apart, for articles already listed, while clients and
 * payment modes have queries of their own.
 */
#include "services/caisse/catalogue_pos.h"

#include "base/rang_nomme.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/societe/modules_optionnels.h"

#include <algorithm>

namespace catalogue_pos {

namespace {

/// On `articles a`: what the till sells.
std::string est_vendu() {
    // Needs no bound value, so it can be joined at any point of a query without shifting the
    // others.
    return "a.est_actif = 1 AND a.est_vendu = 1 AND a.disponible_pos = 1 AND " + articles_model::hors_abonnement("a");
}

// Each condition adds its values together with its placeholders, so that both stay in the same
// order; a new condition must do likewise.
std::string conditions(DatabaseWorker& db, const Filtre& filtre, Params& valeurs) {
    std::string sql = est_vendu();
    if (!filtre.famille_code.empty()) {
        sql += " AND a.famille_code = ?";
        valeurs.emplace_back(filtre.famille_code);
    }
    if (const std::string texte(rogner(filtre.texte)); !texte.empty())
        sql += " AND " + db.contient_expr("articles", {"code", "code_barre", "designation"}, mots_cherches(texte), valeurs, "a");
    return sql;
}

}  // namespace

std::vector<Famille> familles(DatabaseWorker& db) {
    std::vector<Famille> familles;
    // EXISTS gives a family once however many articles it has, where a join would repeat it.
    for (const Row& f : db.fetch_all("SELECT f.code, f.libelle FROM familles_articles f WHERE EXISTS (SELECT 1 FROM articles a"
                                     " WHERE a.famille_code = f.code AND " +
                                     est_vendu() + ") ORDER BY " + db.ordre_expr("familles_articles", "f.libelle")))
        familles.push_back({f.texte("code"), f.est_vide("libelle") ? f.texte("code") : f.texte("libelle")});
    return familles;
}

std::vector<Article> articles(DatabaseWorker& db, const Filtre& filtre, const Page& page) {
    Params valeurs;
    const std::string ou = conditions(db, filtre, valeurs);
    std::vector<Article> articles;
    // The code settles ties between equal designations; without it an article could show on two
    // pages, or on none.
    for (const Row& a : db.fetch_all("SELECT a.code, a.designation, a.designation_courte, a.famille_code, a.type_article,"
                                     " a.image_principale, a.suivi_stock FROM articles a WHERE " +
                                         ou + " ORDER BY " + db.ordre_expr("articles", "a.designation") + ", a.code",
                                     valeurs, page))
        articles.push_back({a.texte("code"), a.texte("designation"), a.texte("designation_courte"), a.texte("famille_code"),
                            a.texte("type_article"), a.texte("image_principale"), a.vrai("suivi_stock")});
    return articles;
}

std::int64_t nombre(DatabaseWorker& db, const Filtre& filtre) {
    Params valeurs;
    const std::string ou = conditions(db, filtre, valeurs);
    return db.fetch_scalar("SELECT COUNT(*) FROM articles a WHERE " + ou, valeurs).entier();
}

// An index holds all that these read, and no row is fetched.
bool vend(DatabaseWorker& db) {
    return db.fetch_one("SELECT a.famille_code FROM articles a WHERE " + est_vendu()).has_value();
}

bool est_illustre(DatabaseWorker& db) {
    // In SQL `<> ''` is not true of NULL either, so an article with a null image counts as having
    // no photo.
    return db.fetch_one("SELECT a.famille_code FROM articles a WHERE a.image_principale <> '' AND " + est_vendu()).has_value();
}

std::optional<recherche_articles::Article> article_scanne(DatabaseWorker& db, std::string_view saisie) {
    return recherche_articles::designe_par(db, saisie, {"a.code_barre", "a.code"}, est_vendu());
}

std::unordered_map<std::string, double> stocks(DatabaseWorker& db, std::string_view depot_code,
                                               const std::vector<std::string>& articles) {
    std::unordered_map<std::string, double> stocks;
    // An article that the view does not return has no entry, which is not the same as a stock of
    // zero.
    if (depot_code.empty() || articles.empty() || !modules_optionnels::stock_ouvert(db)) return stocks;
    for (const Row& stock : db.table("view_stock_par_depot")
                                .select("code_article, stock_disponible")
                                .where("code_depot", "=", depot_code)
                                .where_in("code_article", Params(articles.begin(), articles.end()))
                                .get())
        stocks[stock.texte("code_article")] = stock.reel("stock_disponible");
    return stocks;
}

std::vector<Client> clients(DatabaseWorker& db, std::string_view texte, std::int64_t limite) {
    Params valeurs;
    std::string ou = "est_actif = 1 AND est_bloque = 0";
    const std::string mot(rogner(texte));
    if (!mot.empty())
        ou += " AND " +
              db.contient_expr("clients", {"code", "raison_sociale", "telephone1", "mobile"}, mots_cherches(mot), valeurs);
    std::vector<Client> clients;
    // Uses `valeurs` as it stands at the call, so the second call sees the codes added meanwhile,
    // and appends to what the first one found.
    const auto lire = [&](const std::string& condition, std::int64_t n) {
        for (const Row& c : db.fetch_all("SELECT code, raison_sociale, telephone1 FROM clients WHERE " + condition +
                                             " ORDER BY " + db.ordre_expr("clients", "raison_sociale") + ", code",
                                         valeurs, {n, {}}))
            clients.push_back({c.texte("code"), c.texte("raison_sociale"), c.texte("telephone1")});
    };
    lire(ou, limite);
    if (mot.empty()) return clients;
    const auto rang = [cherche = plier(mot)](const Client& c) { return rang_nomme(cherche, plier(c.code), plier(c.nom)); };
    // Only a full page can have cut off the client whose code was typed. With a limit of 40, 40
    // rows and none of rank 0, one more is looked up by code, as typed and in capitals, which
    // makes 41 at most.
    if (std::ssize(clients) == limite && std::ranges::none_of(clients, [&](const Client& c) { return rang(c) == 0; })) {
        valeurs.insert(valeurs.end(), {mot, majuscules(mot)});
        lire(ou + " AND code IN (?, ?)", 1);  // whose name may come much later
    }
    // Stable, so clients of equal rank stay in name order. The second read adds one row at most,
    // so dropping the last restores the limit.
    std::ranges::stable_sort(clients, {}, rang);
    if (std::ssize(clients) > limite) clients.pop_back();
    return clients;
}

std::vector<ModePaiement> modes_paiement(DatabaseWorker& db) {
    std::vector<ModePaiement> modes;
    for (const Row& m :
         db.fetch_all("SELECT code, libelle, type_paiement FROM modes_paiement WHERE est_actif = 1 AND code <> 'AUCUN'"
                      " AND type_paiement NOT IN ('CREDIT', 'COMPENSATION', 'EFFET_COMMERCE') ORDER BY " +
                      db.ordre_expr("modes_paiement", "libelle") + ", code"))
        modes.push_back({m.texte("code"), m.est_vide("libelle") ? m.texte("code") : m.texte("libelle"),
                         m.texte("type_paiement") == "ESPECES"});
    // Stable, so the label order of the query survives within the cash modes and within the
    // others.
    std::ranges::stable_partition(modes, &ModePaiement::especes);
    return modes;
}

}  // namespace catalogue_pos

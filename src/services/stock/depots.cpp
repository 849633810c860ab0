/*
 * Answers which depots a user may see, which one comes first and how a depot is named in a
 * message. The rights come from `depots_autorises` and `filtrer_depots`; the rest is read from the
 * database at each call, and nothing is kept between calls. `proposes` builds on `habituel`, and
 * `motif_ferme` on `apres_depot`, which itself starts from `nom`. `ramener_aux_siens` alone
 * changes what it is given: it rewrites the totals of the rows in place.
 */
#include "services/stock/depots.h"

#include "db/query_builder.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "utils/langues.h"

#include <algorithm>
#include <map>

namespace depots {

std::string habituel(DatabaseWorker& db) {
    const std::string sien =
        db.fetch_scalar("SELECT depot_defaut_code FROM utilisateurs WHERE login = ?", {rbac().current_login()}).texte();
    if (!sien.empty()) return sien;
    const auto defaut = modeles::par_defaut(db, DEPOTS);
    return defaut ? defaut->texte("code") : "";
}

std::vector<modeles::Choix> proposes(DatabaseWorker& db, DroitDepot droit) {
    auto choix = filtrer_depots(db, modeles::choix_parmi(db, DEPOTS, "est_actif = 1"), droit);
    // Brings the usual depot to the front and leaves the others in the order of the query, which a
    // plain partition would not promise. When the usual one was filtered out, the order stays as
    // it was.
    std::ranges::stable_partition(choix, [code = habituel(db)](const auto& d) { return d.valeur.texte() == code; });
    return choix;
}

void ramener_aux_siens(DatabaseWorker& db, std::vector<Row>& articles) {
    static constexpr std::pair<const char*, const char*> SOMMES[] = {{"stock_reel_total", "stock_reel"},
                                                                     {"quantite_reservee_total", "quantite_reservee"},
                                                                     {"quantite_commandee_total", "quantite_commandee"},
                                                                     {"quantite_commandee_fournisseur", "quantite_commandee"},
                                                                     {"stock_disponible", "stock_disponible"},
                                                                     {"stock_a_terme", "stock_a_terme"},
                                                                     {"valeur_stock_total", "valeur_stock"}};
    constexpr std::size_t UNE_PAGE = 500;
    const auto permis = depots_autorises(db);
    // No value means that the user sees every depot, so the totals stand as they are. An empty
    // list is another case: he sees none, and his totals must become zero.
    if (!permis || articles.empty()) return;
    std::map<std::string, Row*> par_code;
    // Totals are cleared before the depots are read, so an article with nothing in the permitted
    // depots shows 0 and not the sum of all. The map holds pointers into `articles`, which must
    // not grow or shrink until the end.
    for (Row& article : articles) {
        par_code[article.texte("code_article")] = &article;
        for (const auto& [somme, _] : SOMMES)
            if (article.contient(somme)) article.mettre(somme, 0.0);
    }
    if (permis->empty()) return;
    auto siens = db.table("view_stock_par_depot").where_in("code_depot", Params(permis->begin(), permis->end()));
    // Up to 500 articles are named in the query; beyond that it reads all the stock of the
    // permitted depots, and the lookup below drops the articles that were not asked for.
    if (articles.size() <= UNE_PAGE) {
        Params codes;
        for (const auto& [code, _] : par_code) codes.emplace_back(code);
        siens.where_in("code_article", codes);
    }
    for (const Row& stock : siens.get()) {
        const auto article = par_code.find(stock.texte("code_article"));
        if (article == par_code.end()) continue;
        Row& ligne = *article->second;
        // Only columns that the row already has are filled. With 3 and 4 in two permitted depots,
        // `stock_reel_total` goes 0, 3, 7.
        for (const auto& [somme, colonne] : SOMMES)
            if (ligne.contient(somme)) ligne.mettre(somme, ligne.reel(somme) + stock.reel(colonne));
    }
}

std::string nom(DatabaseWorker& db, std::string_view code) {
    const std::string libelle = db.fetch_scalar("SELECT libelle FROM depots WHERE code = ?", {code}).texte();
    return libelle.empty() ? std::string(code) : libelle;
}

std::string apres_depot(DatabaseWorker& db, std::string_view code) {
    const std::string libelle = nom(db, code);
    constexpr std::string_view MOT = "Dépôt ";
    // In French, "Dépôt central" gives "central", to follow a sentence that already says the word.
    // A name made of the prefix alone is kept whole, as nothing would be left of it.
    return langues::langue() == "fr" && libelle.size() > MOT.size() && libelle.starts_with(MOT) ? libelle.substr(MOT.size())
                                                                                                : libelle;
}

std::string motif_ferme(DatabaseWorker& db, std::string_view code) {
    return db.fetch_one("SELECT id FROM depots WHERE code = ? AND est_actif = 0", {code})
               ? tr("Le dépôt {depot} est désactivé : son stock ne se vend plus.", {{"depot", apres_depot(db, code)}})
               : "";
}

}  // namespace depots

/*
 * Cuts the quantities of a planned delivery down to the stock at hand and reports what was cut.
 * limiter reads the lines of the source and goes through the parts of the suite in order, while
 * Rayons remembers what each article still has in each depot. A part first asks Rayons what is
 * left and then takes its share, so that two lines of the same article do not count the same goods
 * twice. The suite is changed in place.
 */
#include "services/documents/livrable.h"

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "services/documents/articles_composes_service.h"
#include "services/documents/ligne_document.h"
#include "services/droits/rbac.h"
#include "services/stock/depots.h"
#include "services/stock/lots_service.h"

#include <algorithm>
#include <cmath>

namespace livrable {

namespace {

constexpr double INFIME = 1e-6;

/// What each depot has left for this client, as lines take it.
class Rayons {
public:
    Rayons(DatabaseWorker& db, restes::Reservees reservees, Sous sous_zero)
        : db_(db),
          reservees_(std::move(reservees)),
          sous_zero_(sous_zero) {}

    /// Nothing when the article may go below zero, or has no stock.
    std::optional<double> la(const std::string& article, const std::string& depot) {
        // The stock is read once for an article and depot; later calls see that figure less what
        // prendre took from it.
        const auto [connu, nouveau] = la_.try_emplace({article, depot});
        if (nouveau) connu->second = lire(article, depot);
        return connu->second;
    }
    void prendre(const std::string& article, const std::string& depot, double quantite) {
        // Relies on la having been called for the same pair: a missing entry would be created
        // empty here, and an empty entry means no limit.
        if (auto& reste = la_[{article, depot}]) *reste -= quantite;
    }

private:
    std::optional<double> lire(const std::string& article, const std::string& depot) const {
        const auto partout = db_.fetch_one(lots_service::question_disponible(article));
        if (!partout || (partout->vrai("autorise") && sous_zero_ == SELON_ARTICLE)) return {};
        double ici =
                   db_.fetch_scalar("SELECT stock_disponible FROM view_stock_par_depot WHERE code_article = ? AND code_depot = ?",
                                    {article, depot})
                       .reel(),
               tout = partout->reel("disponible");
        // What the lines being delivered have reserved is theirs to take, so it is added back: to
        // the total whatever the depot, to the depot only for its own. With 4 in the depot, 10 in
        // all and 3 reserved there, this gives 7 and 13, so 7 can leave.
        for (const auto& [ou, quantite] : reservees_) {
            if (ou.first != article) continue;
            tout += quantite;
            if (ou.second == depot) ici += quantite;
        }
        return std::max(0.0, std::min(ici, tout));
    }

    DatabaseWorker& db_;
    const restes::Reservees reservees_;
    const Sous sous_zero_;
    std::map<std::pair<std::string, std::string>, std::optional<double>> la_;
};

}  // namespace

std::vector<Manque> limiter(DatabaseWorker& db, const Row& source, std::string_view type_cible, restes::Suite& suite,
                            Sous sous_zero) {
    std::vector<Manque> manques;
    if (!lots_service::document_sort_du_stock(db, type_cible)) return manques;
    const auto lignes = restes::lire(db, source["numero"]);
    std::set<std::int64_t> ids;
    for (const restes::Ligne& l : lignes) ids.insert(l.ligne.entier("id"));
    Rayons rayons(db, restes::reservees(db, ids), sous_zero);
    const std::string habituel = source.est_vide("depot_code") ? depots::habituel(db) : source.texte("depot_code");
    for (restes::Part& part : suite.parts) {
        const auto l = std::ranges::find(lignes, part.ligne_id, [](const restes::Ligne& une) { return une.ligne.entier("id"); });
        // These parts keep their quantity and draw nothing from the depots.
        if (part.livree || l == lignes.end() || l->ligne.est_vide("article_code")) continue;
        const std::string article = l->ligne.texte("article_code"),
                          depot = l->ligne.est_vide("depot_code") ? habituel : l->ligne.texte("depot_code");
        const double unite = coefficient_stocke(l->ligne);
        std::vector<std::pair<std::string, double>> besoins = {{article, unite}};  // of one unit of the line
        if (articles_model::est_compose(db, article)) {
            besoins.clear();
            for (const auto& c : articles_composes_service::lignes_composants(db, article, unite))
                besoins.emplace_back(c.code, c.quantite);
        }
        double possible = part.quantite;
        // The scarcest need decides for the whole line: with 50 left and a line in boxes of 12, 50
        // / 12 allows 4.17 boxes.
        for (const auto& [code, besoin] : besoins)
            if (const auto la = rayons.la(code, depot); la && besoin > 0) possible = std::min(possible, *la / besoin);
        // Who ordered whole sacks gets whole ones.
        if (possible < part.quantite - INFIME) {
            // INFIME keeps a division such as 0.3 / 0.1, which falls just under 3 in floating
            // point, from being floored to 2.
            possible = part.quantite == std::floor(part.quantite) ? std::floor(possible + INFIME) : arrondi(possible, 3);
            auto autres = db.table("view_stock_par_depot v JOIN depots d ON d.code = v.code_depot");
            autres.where("v.code_article", "=", article).where("v.code_depot", "<>", depot);
            autres.where("d.est_actif", "=", 1).where("v.stock_disponible", ">", 0);
            if (const auto siens = depots_autorises(db)) autres.where_in("v.code_depot", Params(siens->begin(), siens->end()));
            const double ailleurs = autres.sum("v.stock_disponible");
            manques.push_back({l->ligne.texte("designation"), possible, part.quantite, arrondi(ailleurs / unite, 3)});
        }
        // Taken with the lowered quantity: 4 boxes of 12 leave 2 of the 50 for the parts that
        // follow.
        for (const auto& [code, besoin] : besoins) rayons.prendre(code, depot, possible * besoin);
        part.quantite = possible;
    }
    // A part lowered to nothing leaves the suite, but its Manque stays in the answer with 0 for
    // what is there.
    std::erase_if(suite.parts, [](const restes::Part& p) { return p.quantite <= INFIME; });
    return manques;
}

}  // namespace livrable

/*
 * Works out the discount an article gets for a client and the highest one that may be entered. The
 * client's settings and the figures of each article are read on first need and kept until
 * `invalidate`. Both depend on the client, so a change of client must go through `changer_client`,
 * which empties them.
 */
#include "services/tarification/remises_service.h"

#include "base/nombres.h"
#include "modules/societe_model.h"
#include "services/droits/rbac.h"

#include <algorithm>

namespace remises_service {

namespace {

double borner(double taux) {
    return std::clamp(taux, 0.0, 100.0);
}

}  // namespace

bool peut_remise_libre() {
    return rbac().can("remise_libre", "LIST");
}

// Each rate applies to what the one before left: 10 then 20 leave 0.9 × 0.8 = 0.72, that is 28 and
// not 30.
double cascade(const std::vector<double>& taux) {
    double reste = 1;
    for (const double t : taux) reste *= 1 - borner(t) / 100;
    return arrondi((1 - reste) * 100, 4);
}

double RemiseResolver::taux_pour_article(const std::string& article_code) {
    const DeLArticle& article = de_l_article(article_code);
    return std::min(article.negocie, article.maximum);
}

// A negotiated rate above the free limit may still be entered: 15 negotiated with a free limit of
// 10 allows 15. The article's own maximum holds even for those who have the right to free
// discounts.
double RemiseResolver::plafond_pour_article(const std::string& article_code) {
    const DeLArticle& article = de_l_article(article_code);
    return std::min(peut_remise_libre() ? 100 : std::max(article.negocie, reglages().libre_max), article.maximum);
}

double RemiseResolver::plafond_pied() {
    return peut_remise_libre() ? 100 : std::max(borner(reglages().general), reglages().libre_max);
}

void RemiseResolver::changer_client(const std::string& client_code) {
    client_code_ = client_code;
    invalidate();
}

void RemiseResolver::invalidate() {
    reglages_.reset();
    connus_.clear();
}

const RemiseResolver::Reglages& RemiseResolver::reglages() {
    if (!reglages_) {
        const Row options = societe_model::options(db_).valeurs();
        reglages_ = Reglages{
            .cascade = options.texte("mode_application_remises") == "CASCADE",
            .libre_max = borner(options.reel("remise_libre_max")),
            .general = db_.fetch_scalar("SELECT taux_remise_global FROM clients WHERE code = ?", {client_code_}).reel(),
        };
    }
    return *reglages_;
}

Question RemiseResolver::question(const std::string& article_code) const {
    return {
        "SELECT a.taux_remise_max,"
        " (SELECT r.taux_remise FROM remises_clients_familles r"
        " WHERE r.client_code = ? AND r.famille_code = a.famille_code AND r.est_actif = 1) AS de_la_famille,"
        " (SELECT r.taux_remise FROM remises_clients_articles r"
        " WHERE r.client_code = ? AND r.article_code = a.code AND r.est_actif = 1) AS de_l_article"
        " FROM articles a WHERE a.code = ?",
        {client_code_, client_code_, article_code}};
}

const RemiseResolver::DeLArticle& RemiseResolver::de_l_article(const std::string& article_code) {
    if (const auto connu = connus_.find(article_code); connu != connus_.end()) return connu->second;
    const Row article = db_.fetch_one(question(article_code)).value_or(Row());
    const std::vector<double> taux = {reglages().general, article.reel("de_la_famille"), article.reel("de_l_article")};
    const double maximum = article.reel("taux_remise_max");
    // Without cascade the highest rate wins: 5, 10 and 20 give 20, against 31.6 in cascade. An
    // article maximum of 0 means no limit. The reference returned lasts until `invalidate` empties
    // the map.
    return connus_
        .emplace(article_code,
                 DeLArticle{.negocie = borner(reglages().cascade ? cascade(taux) : arrondi(*std::ranges::max_element(taux), 4)),
                            .maximum = maximum > 0 ? borner(maximum) : 100})
        .first->second;
}

}  // namespace remises_service

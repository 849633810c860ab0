/*
 * Picks the promotion that applies to an article on the document's day and works out its price.
 * `resoudre` looks the article up once through `chercher`, remembers the answer, even when there
 * is none, and applies it to whatever base price it is given. The promotions of the day are read
 * once for the articles that follow; a change of day empties both memories.
 */
#include "services/tarification/promotions_service.h"

#include "base/nombres.h"

#include <algorithm>
#include <set>

namespace promotions_service {

// A percentage is capped at 100 and the result never goes below zero: 25 % off 80 gives 60, an
// amount of 100 off 80 gives 0. An unknown type leaves the base price.
double prix_net_promotion(const Promotion& promotion, double prix_base) {
    double prix = prix_base;
    if (promotion.type_remise == "POURCENTAGE" || promotion.type_remise.empty())
        prix = prix_base * (1 - std::min(promotion.valeur, 100.0) / 100);
    else if (promotion.type_remise == "MONTANT")
        prix = prix_base - promotion.valeur;
    else if (promotion.type_remise == "PRIX_FIXE")
        prix = promotion.valeur;
    return arrondi(std::max(0.0, prix), 4);
}

PrixPromotion PromotionResolver::resoudre(const std::string& article_code, double prix_base) {
    auto connue = connues_.find(article_code);
    if (connue == connues_.end()) connue = connues_.emplace(article_code, chercher(article_code)).first;
    const auto& promotion = connue->second;
    if (!promotion) return {.prix = arrondi(prix_base, 4)};
    const double prix = prix_net_promotion(*promotion, prix_base);
    // No code is given when nothing is gained: a fixed price of 12 on a base of 10 leaves 10.
    if (prix_base > 0 && prix >= arrondi(prix_base, 4)) return {.prix = arrondi(prix_base, 4)};  // a fixed price above it
    if (prix <= 0 && prix_base <= 0) return {.prix = 0};
    return {promotion->code, prix, promotion->cumulable};
}

void PromotionResolver::changer_jour(const std::string& jour) {
    if (jour == jour_) return;
    jour_ = jour;
    invalidate();
}

/// The one of the highest priority, then the one that aims closest.
std::optional<Promotion> PromotionResolver::chercher(const std::string& article_code) {
    if (!du_jour_)
        du_jour_ = db_.fetch_all(
            "SELECT code, type_remise, valeur, cumulable_remises_client, priorite, portee FROM promotions"
            " WHERE est_actif = 1 AND date_debut <= ? AND date_fin >= ?"
            " ORDER BY priorite DESC, date_debut DESC, code",
            {jour_, jour_});
    if (du_jour_->empty()) return {};
    const auto liees = [&](const char* sql) {
        std::set<std::string> codes;
        for (const Row& lien : db_.fetch_all(sql, {article_code})) codes.insert(lien.texte("promotion_code"));
        return codes;
    };
    // A link is enough to aim at an article or a family, whatever the declared scope.
    const auto article = liees("SELECT l.promotion_code FROM promotions_articles l WHERE l.article_code = ?");
    const auto famille = liees(
        "SELECT l.promotion_code FROM articles a JOIN promotions_familles l ON l.famille_code = a.famille_code"
        " WHERE a.code = ?");
    const Row* choisie = nullptr;
    int portee = 0;
    for (const Row& p : *du_jour_) {
        const std::string code = p.texte("code");
        const int la_sienne = article.contains(code) ? 1 : famille.contains(code) ? 2 : p.texte("portee") == "GLOBALE" ? 3 : 0;
        // The rows come by falling priority, so the first that fits sets the priority to match. A
        // later one replaces it only at that same priority and if it aims closer; on a tie the
        // earlier row stays, which is the one that started last.
        if (!la_sienne || (choisie && ((*choisie)["priorite"] != p["priorite"] || la_sienne >= portee))) continue;
        choisie = &p;
        portee = la_sienne;
    }
    if (!choisie) return {};
    return Promotion{choisie->texte("code"), choisie->texte("type_remise"), choisie->reel("valeur"),
                     choisie->vrai("cumulable_remises_client")};
}

}  // namespace promotions_service

#include "services/tarification/promotions_service.h"

#include "base/nombres.h"

#include <algorithm>

namespace promotions_service {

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
    return {promotion->code, prix_net_promotion(*promotion, prix_base), promotion->cumulable};
}

void PromotionResolver::changer_jour(const std::string& jour) {
    if (jour == jour_) return;
    jour_ = jour;
    invalidate();
}

std::optional<Promotion> PromotionResolver::chercher(const std::string& article_code) {
    // A link is enough to aim at an article or a family, whatever the declared scope.
    const auto ligne = db_.fetch_one(
        "SELECT * FROM (SELECT p.code, p.type_remise, p.valeur, p.cumulable_remises_client, p.priorite, p.date_debut,"
        " CASE WHEN EXISTS (SELECT 1 FROM promotions_articles l WHERE l.promotion_code = p.code AND l.article_code = ?) THEN 1"
        " WHEN EXISTS (SELECT 1 FROM promotions_familles l JOIN articles a ON a.famille_code = l.famille_code"
        " WHERE l.promotion_code = p.code AND a.code = ?) THEN 2"
        " WHEN p.portee = 'GLOBALE' THEN 3 END AS portee_reelle"
        " FROM promotions p WHERE p.est_actif = 1 AND p.date_debut <= ? AND p.date_fin >= ?) v"
        " WHERE portee_reelle IS NOT NULL ORDER BY priorite DESC, portee_reelle, date_debut DESC, code",
        {article_code, article_code, jour_, jour_});
    if (!ligne) return {};
    return Promotion{ligne->texte("code"), ligne->texte("type_remise"), ligne->reel("valeur"),
                     ligne->vrai("cumulable_remises_client")};
}

}  // namespace promotions_service

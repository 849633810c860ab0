#pragma once
// The promotion that lowers the price of an article on a given day: one on the article, on its family or on the whole
// catalogue. The highest priority wins, then the most precise, then the latest.

#include "db/database_worker.h"

#include <optional>
#include <unordered_map>

namespace promotions_service {

struct Promotion {
    std::string code;
    std::string type_remise = "POURCENTAGE";  // "MONTANT", "PRIX_FIXE"
    double valeur = 0;
    bool cumulable = false;  // leaves room for the client's discounts
};
/// The price it gives, with 4 decimals, with or without taxes as `prix_base` is.
double prix_net_promotion(const Promotion& promotion, double prix_base);

struct PrixPromotion {
    std::string code = {};  // empty without a promotion
    double prix = 0;
    bool cumulable = true;
};

/// Answers for one document while it is entered, and remembers.
class PromotionResolver {
public:
    /// `jour` is the date of the document, `YYYY-MM-DD`.
    PromotionResolver(DatabaseWorker& db, std::string jour) : db_(db), jour_(std::move(jour)) {}

    /// Never above `prix_base`; an article without a price gets that of a promotion at a fixed one.
    PrixPromotion resoudre(const std::string& article_code, double prix_base);
    void changer_jour(const std::string& jour);
    void invalidate() {
        connues_.clear();
        du_jour_.reset();
    }

private:
    std::optional<Promotion> chercher(const std::string& article_code);

    DatabaseWorker& db_;
    std::string jour_;
    std::optional<std::vector<Row>> du_jour_;  // the promotions in force
    std::unordered_map<std::string, std::optional<Promotion>> connues_;
};

}  // namespace promotions_service

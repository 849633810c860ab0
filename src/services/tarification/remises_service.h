#pragma once
// The discounts of a client: what a sales line starts with, and the most that a line or a document may get.

#include "db/database_worker.h"

#include <unordered_map>

namespace remises_service {

/// The user may go beyond what was agreed with the client. Never beyond the article's own maximum.
bool peut_remise_libre();

/// Discounts one after the other, each on what the one before leaves, as a single rate.
double cascade(const std::vector<double>& taux);

/// Answers for one document while it is entered, and remembers. Rates are percentages.
class RemiseResolver {
public:
    RemiseResolver(DatabaseWorker& db, std::string client_code) : db_(db), client_code_(std::move(client_code)) {}

    /// What was agreed with the client: in general, for the article's family, for the article.
    double taux_pour_article(const std::string& article_code);
    /// The most that a line of this article may get.
    double plafond_pour_article(const std::string& article_code);
    /// The most that the document may get in its footer, and a line without article.
    double plafond_pied();

    /// What it asks about each article, for `DatabaseWorker::prevoir`.
    Question question(const std::string& article_code) const;

    void changer_client(const std::string& client_code);
    void invalidate();

private:
    struct Reglages {
        bool cascade = false;
        double libre_max = 0;  // granted to any client
        double general = 0;    // agreed with this one
    };
    struct DeLArticle {
        double negocie = 0;
        double maximum = 100;
    };
    const Reglages& reglages();
    const DeLArticle& de_l_article(const std::string& article_code);

    DatabaseWorker& db_;
    std::string client_code_;
    std::optional<Reglages> reglages_;
    std::unordered_map<std::string, DeLArticle> connus_;
};

}  // namespace remises_service

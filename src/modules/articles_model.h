#pragma once
// Which articles a list shows, and what a subscription family asks of its articles: they have no stock.

#include <optional>
#include <string>
#include <string_view>

class DatabaseWorker;

namespace articles_model {

/// An SQL condition on `articles`, called `alias` in the query: the articles listed everywhere, which leaves out
/// those of subscription families unless the options show them with the others.
std::string hors_abonnement(std::string_view alias = {});
/// The same as a choice: false gives the condition above, true the articles of subscription families alone,
/// nothing an empty condition.
std::string filtre(std::optional<bool> abonnement, std::string_view alias = {});

bool est_famille_abonnement(DatabaseWorker& db, std::string_view famille);
/// Why the article may not enter this family, ready to show; empty when it may.
std::string motif_article_refuse(DatabaseWorker& db, std::string_view article, std::string_view famille);

}  // namespace articles_model

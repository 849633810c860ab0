#pragma once
// Which sales a list or a report counts: those of subscriptions, the others, or all. SQL conditions, always complete,
// to be joined with AND.

#include <string>
#include <string_view>

enum class PerimetreVentes { ABONNEMENTS, CLASSIQUES, TOUT };

namespace perimetre_ventes {

/// On `entetes_documents`. A credit note or a return follows the document it comes from.
std::string clause_perimetre(PerimetreVentes perimetre, std::string_view alias = "e");
/// On the `articles` of a report that has a line an article.
std::string clause_articles(PerimetreVentes perimetre, std::string_view alias = "a");

}  // namespace perimetre_ventes

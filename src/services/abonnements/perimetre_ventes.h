#pragma once
// Which sales a list or a report counts: those of subscriptions, the others, or all. SQL conditions, always complete,
// to be joined with AND.

#include <string>
#include <string_view>
#include <vector>

class DatabaseWorker;

enum class PerimetreVentes { ABONNEMENTS, CLASSIQUES, TOUT };

namespace perimetre_ventes {

/// On `entetes_documents`. A credit note or a return follows the document it comes from.
std::string clause_perimetre(PerimetreVentes perimetre, std::string_view alias = "e");
/// On the `articles` of a report that has a line an article.
std::string clause_articles(PerimetreVentes perimetre, std::string_view alias = "a");

/// The sales of no subscription, as the company calls them.
std::string libelle_ventes_classiques(DatabaseWorker& db);
struct Choix {
    PerimetreVentes perimetre;
    std::string libelle;  // translated
};
/// What a screen of sales offers; the first is where it opens. None while subscriptions are switched off: it shows them all.
std::vector<Choix> choix(DatabaseWorker& db);

}  // namespace perimetre_ventes

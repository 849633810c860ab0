#pragma once
// Which articles a list shows, and what a subscription family asks of its articles: they have no stock.

#include "db/database_worker.h"
#include "db/model_def.h"
#include "utils/langues.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class DatabaseWorker;

namespace articles_model {

/// What an article can be, as people call it.
inline const EntreesDef TYPES = {{"BIEN", a_traduire("Marchandise")},
                                 {"SERVICE", a_traduire("Service")},
                                 {"COMPOSE", a_traduire("Article composé")},
                                 {"MATIERE", a_traduire("Matière première")},
                                 {"CONSOMMABLE", a_traduire("Consommable")}};

/// A column that holds the name of a photo or document (`services/articles/fichiers_articles.h`).
struct Piece {
    const char* colonne;
    const char* libelle;
};
/// In the order in which they are shown, the main one first.
extern const std::vector<Piece> IMAGES, DOCUMENTS;

/// SQL: may the article `alias` go below zero? Never when it is followed by lot.
std::string expr_vente_negative(std::string_view alias = "a");

// SQL conditions on `articles` and `familles_articles`, called `alias` in the query. They follow the options of the
// moment the query runs.

/// The articles listed everywhere, which leaves out those of subscription families unless the options show them with
/// the others.
std::string hors_abonnement(std::string_view alias = {});
/// The same as a choice: false gives the condition above, true the articles of subscription families alone,
/// nothing an empty condition.
std::string filtre(std::optional<bool> abonnement, std::string_view alias = {});
/// The families to choose from, wherever articles are chosen.
std::string familles_hors_abonnement(std::string_view alias = {});

// What an empty code names is no subscription.

bool est_famille_abonnement(DatabaseWorker& db, std::string_view famille);
bool est_article_abonnement(DatabaseWorker& db, std::string_view article);
/// The family, then those below it, however deep.
std::vector<std::string> branche(DatabaseWorker& db, const std::string& famille);

inline constexpr const char* TYPE_COMPOSE = "COMPOSE";  // of `articles.type_article`: a kit
bool est_compose(DatabaseWorker& db, std::string_view article);
Question question_compose(DatabaseWorker& db, std::string_view article);
/// Why the article can no longer become a kit, cease to be one or change its composition; empty while it can.
std::string motif_nature_figee(DatabaseWorker& db, std::string_view article);
/// Why the article may not enter this family, ready to show; empty when it may.
std::string motif_article_refuse(DatabaseWorker& db, std::string_view article, std::string_view famille);
/// Why the family, with those below it, may not become a subscription family or cease to be one; empty when it may.
std::string motif_refus(DatabaseWorker& db, const std::string& famille, bool abonnement);

}  // namespace articles_model

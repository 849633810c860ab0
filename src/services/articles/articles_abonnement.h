#pragma once
// Subscription families: their articles have no stock, stay out of the ordinary lists, and are invoiced by
// subscriptions alone. The mark of a family reaches all those below it.
//
// The conditions with which lists leave these articles out are in `modules/articles_model.h`.

#include "db/database_worker.h"

#include <set>

namespace articles_abonnement {

/// Why the article may not enter a document, a stock movement or a ticket; empty when it may. For codes that somebody
/// typed or scanned: an article that a stored line names is read without asking.
std::string motif_reserve(DatabaseWorker& db, std::string_view article_code);
Question question_reserve(DatabaseWorker& db, std::string_view article_code);
/// Throws it.
void exiger_hors_abonnement(DatabaseWorker& db, std::string_view article_code);

struct Famille {
    std::string code, libelle, famille_parente_code;
    bool est_abonnement = false;
    std::int64_t nb_articles = 0;  // its own, without those of the families below
    int niveau = 0;                // 0 at the top
};
/// All of them, each followed by those below it.
std::vector<Famille> familles(DatabaseWorker& db);

// Changes of the mark. They need the right to change families, and refuse a family whose articles have a stock.

struct Nombres {
    std::size_t familles = 0;
    std::int64_t articles = 0;
};
Nombres definir(DatabaseWorker& db, const std::string& famille_code, bool abonnement);

struct Changements {
    std::set<std::string> ajoutees, retirees;
};
/// These families and those below them, and no others; all or nothing.
Changements definir_ensemble(DatabaseWorker& db, const std::set<std::string>& codes_voulus);

/// To be called once a family is saved: under a subscription family it becomes one. True when it is one.
bool aligner_famille(DatabaseWorker& db, const std::string& famille_code);

}  // namespace articles_abonnement

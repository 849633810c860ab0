#pragma once
// What a family passes on to the families below it and to their articles, and the company to all of them.

#include "db/database_worker.h"

namespace familles_service {

/// What a new article of the family starts with, by column of `articles`, what the family leaves open excepted; empty for no
/// family. An article that changes to it takes what it lacks.
Row heritage(DatabaseWorker& db, std::string_view famille_code);

struct Nombres {
    std::int64_t articles = 0, familles = 0;
    bool aucun() const { return articles + familles == 0; }
};

/// Those of a family's branch that the point of sale treats otherwise than `disponible` says; the family itself does not
/// count.
Nombres a_aligner_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible);
/// Gives them this availability. Needs the right to change articles.
Nombres repercuter_disponible_pos(DatabaseWorker& db, const std::string& famille_code, bool disponible);

/// Those that are sold below zero stock, or not, otherwise than `permise` says: the company's setting is only what new ones begin
/// with. Articles by lots never are.
Nombres a_aligner_negatif(DatabaseWorker& db, bool permise);
/// Makes them follow it. Needs the right to change articles.
Nombres repercuter_vente_negative(DatabaseWorker& db, bool permise);

}  // namespace familles_service

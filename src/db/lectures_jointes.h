#pragma once
// Several questions in one journey, whatever the engine: the rows of their answers come one after the other.

#include "db/database_worker.h"

namespace lectures_jointes {

/// The columns of an answer; those of one kind, by its number, can follow one another in one column.
struct Forme {
    std::shared_ptr<Colonnes> colonnes;
    std::vector<int> sortes;
    bool eparse = false;  // once joined, its rows may come in another order
};
struct Question {
    std::string sql;
    Params params;
    bool bornee;  // it says itself how many rows it wants
    Forme forme;
    std::vector<std::size_t> places = {};  // where its columns stand among those of all
};
/// More rows than this are asked for by themselves.
inline constexpr std::int64_t LIGNES_MAX = 300;

/// One query for all of them, and its values.
std::pair<std::string, Params> composer(const DatabaseWorker& db, std::vector<Question>& questions);
/// The rows of each; nothing for one that has too many.
std::vector<std::optional<std::vector<Row>>> separer(const std::vector<Question>& questions, const std::vector<Row>& lignes);

}  // namespace lectures_jointes

#pragma once
// One SELECT written step by step, used once and dropped:
//
//     db.table("clients").where("est_actif", "=", 1).order_by("raison_sociale").limit(50).get();
//
// Conditions are joined with AND; a raw one that holds OR brings its own parentheses.

#include "db/database_worker.h"

class QueryBuilder {
public:
    QueryBuilder(DatabaseWorker& db, std::string_view table) : db_(db), table_(table) {}

    QueryBuilder& select(std::string_view champs);
    QueryBuilder& join(std::string_view table, std::string_view sur, std::string_view genre = "LEFT");
    QueryBuilder& where(std::string_view colonne, std::string_view operateur, Value valeur);
    QueryBuilder& where_dict(const Row& criteres);
    QueryBuilder& where_raw(std::string_view condition, const Params& params = {});
    /// An empty list matches no row.
    QueryBuilder& where_in(std::string_view colonne, const Params& valeurs);
    QueryBuilder& where_null(std::string_view colonne, bool est_null = true);
    QueryBuilder& group_by(std::string_view champs);
    QueryBuilder& having(std::string_view condition, const Params& params = {});
    /// Replaces the order; the text may list several columns.
    QueryBuilder& order_by(std::string_view champs, std::string_view sens = "ASC");
    QueryBuilder& limit(std::int64_t n);
    QueryBuilder& offset(std::int64_t n);

    /// What `get` asks, for `DatabaseWorker::prevoir`.
    Question question() const;
    std::vector<Row> get();
    std::optional<Row> first();
    /// Of all matching rows, whatever the limit.
    std::int64_t count();
    double sum(std::string_view colonne);
    bool exists();  // asks SELECT 1, with a limit of 1

private:
    std::string depuis() const;

    DatabaseWorker& db_;
    std::string table_, champs_ = "*", jointures_, conditions_, groupe_, having_, ordre_;
    Params params_, params_having_;
    Page page_;
};

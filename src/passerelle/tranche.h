#pragma once
// The rows that a screen of the phone needs, with the desk's own names: it works them out with the code that it runs without
// connection. What accompanies a document, a payment or a ticket always comes along.
//
//     Tranche tranche(db);
//     tranche.pieces("statut = ?", {"VALIDE"}, "id DESC", 51);
//     return tranche.json({{"suivant", true}});

#include "db/database_worker.h"
#include "passerelle/json.h"

#include <unordered_map>

class Tranche {
public:
    /// Beyond them the computer would have no memory left for anybody else. Every article in three depots is less.
    static constexpr std::int64_t LIGNES_MAX = 150'000;

    explicit Tranche(DatabaseWorker& db) : db_(db) {}

    /// Adds rows of a table, each once however it is reached, and gives them. What things cost is left out for who may not see
    /// it.
    std::vector<Row> lignes(const std::string& table, const std::string& condition = "1 = 1", const Params& valeurs = {},
                            const std::string& ordre = {}, std::optional<std::int64_t> limite = {});
    /// Those whose column holds one of these values; `et` is one more condition.
    std::vector<Row> dans(const std::string& table, const std::string& colonne, const Params& valeurs, const std::string& et = {},
                          const Params& ses_valeurs = {});
    /// A row that stands for a whole history, such as the balance of a wallet; it has no `id`.
    void report(const std::string& table, Row ligne);

    /// What grows for years comes as its newest rows, and the others added up: one row for each value of the columns `par`.
    struct Histoire {
        std::string table, condition;
        Params valeurs = {};
        std::string date = {};  // the order of `recentes`, then `id`, the newest first
        std::vector<std::string> par = {};
        std::string sommes;  // "SUM(montant) AS montant, …"
        Row et = {};         // of each of these rows
    };
    /// Comes last: what the slice holds already is not added up again.
    void reporter(const Histoire& histoire, const std::vector<Row>& recentes);

    /// One column of these rows, for `dans`.
    static Params colonne(const std::vector<Row>& lignes, std::string_view nom);

    // With what accompanies them: lines, taxes and payments; paid documents; lines and sessions.
    std::vector<Row> pieces(const std::string& condition, const Params& valeurs = {}, const std::string& ordre = {},
                            std::optional<std::int64_t> limite = {});
    void completer_pieces(const Params& numeros);
    std::vector<Row> reglements(const std::string& condition, const Params& valeurs = {}, const std::string& ordre = {},
                                std::optional<std::int64_t> limite = {});
    std::vector<Row> tickets(const std::string& condition, const Params& valeurs = {}, const std::string& ordre = {},
                             std::optional<std::int64_t> limite = {});

    /// {"tables": {…}} and what is given beside them.
    Json json(const Json& et = Json::object()) const;

private:
    struct Table {
        std::vector<Json> lignes;
        std::unordered_map<std::int64_t, std::size_t> places;  // by `id`
    };
    Table& table(const std::string& nom);

    DatabaseWorker& db_;
    std::int64_t lues_ = 0;                              // in all
    std::vector<std::pair<std::string, Table>> tables_;  // in the order in which they came
};

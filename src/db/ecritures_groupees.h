#pragma once
// A document writes its header, its lines, their taxes, its trail …, and a server far away answers each of them. While a
// `LecturesGroupees` lives, what a block writes is held back instead, and goes in one journey: before the next reading, when
// somebody looks at a result, or with the commit.
//
// Whoever writes knows nothing of it. The key that `insert` gives can be handed on at once, to lines as to taxes of lines: the
// server fills it in. What is refused fails the same block, with its usual kind; `db.envoyer()` has it fail at once.
//
// This header is for the worker and the engines.

#include "db/database_worker.h"

#include <span>

/// What the server answers to one writing: the key of a new row, or the number of rows changed.
class ReponseAttendue : public ValeurAttendue {
public:
    explicit ReponseAttendue(DatabaseWorker& db) : db_(db) {}
    const Value& donner() override {
        if (!connue_) db_.vider();
        return valeur_;
    }
    /// Null for a writing that was given up with its block.
    void repondre(Value valeur) {
        valeur_ = std::move(valeur);
        connue_ = true;
    }
    bool est_connue() const { return connue_; }

private:
    DatabaseWorker& db_;  // whose block outlives the question
    Value valeur_;
    bool connue_ = false;
};

/// A writing that is held back.
struct EcritureDifferee {
    std::string sql;  // with `?` for its values
    Params params;
    std::string cle = {};      // the column that the answer gives; else it counts rows
    bool facultative = false;  // refused, it is left out
    int trouvees = -1;         // the rows that it must find, else the block gives way
    std::shared_ptr<ReponseAttendue> reponse = {};
};

/// A question that travels with the writings before it.
struct LectureDifferee {
    std::string sql;
    Params params;
    std::vector<Row> lignes = {};
    bool atteinte = false;  // they are written: what is refused is the question
};

namespace ecritures_groupees {

/// Whether these values can be written as text.
bool s_ecrivent(std::string_view sql, const Params& params);
/// Whether this is a writing that can stand as text among others.
bool conviennent(std::string_view sql, const Params& params);
/// The statement with its values in it. `variable` names the answer to an earlier writing of the same journey, by its rank.
std::string en_texte(std::span<const EcritureDifferee> toutes, std::size_t rang,
                     const std::function<std::string(std::size_t)>& variable);
/// Of each writing, whether somebody outside these may still look at its answer.
std::vector<bool> regardees(std::span<const EcritureDifferee> toutes);

}  // namespace ecritures_groupees

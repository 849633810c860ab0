#pragma once
// What an operation has read so far, and how it asks for more. For `lectures_groupees.cpp`.

#include "db/lectures_groupees.h"
#include "db/requete_analysee.h"

#include <map>
#include <set>

/// By the text of the question and its values.
using Reponses = std::unordered_map<std::string, std::vector<Row>>;
std::string cle_de(std::string_view sql, const Params& params);

class LecturesGroupees::Memoire {
public:
    explicit Memoire(const DatabaseWorker& db) : db(&db) {}

    const DatabaseWorker* const db;
    std::map<std::string, Value> cles;  // by their text, numbers apart
    std::unordered_map<std::string, RequeteAnalysee> modeles;
    Reponses reglages;
    std::set<std::string> tenues;  // by the open block: tables, conditions and values
    bool lit = false;
    std::shared_ptr<ReglagesConnus> verifies = {};
    std::vector<Row> version;  // of the settings, when it came with other answers

    std::vector<Question> nommees;  // not asked yet
    Reponses une_fois;              // of those named outside a block: they hold for the next time alone
    std::vector<Row> rendue;        // the last one of these
};

/// A question on its way to the server, and where its answer is kept.
struct Demande {
    std::string sql;
    Params params;
    bool bornee = false;
    std::string forme = {};  // the text for any number of keys
    std::function<void(const std::vector<Row>&)> ranger = {};
};

namespace memoire_lectures {

using Memoire = LecturesGroupees::Memoire;
using Connus = std::shared_ptr<ReglagesConnus>;

std::string nom_de(const Value& cle);

RequeteAnalysee& analysee(Memoire& m, std::string_view sql);
/// Whether this question is about one of the keys: its answer is kept.
bool porte_sur_une_cle(const Memoire& m, const RequeteAnalysee& q, const Params& params);
/// Whether it is answered once for all who ask it, until something is written.
bool est_gardee(const Memoire& m, const RequeteAnalysee& q, const Params& params, bool en_bloc);
/// Where answers are kept: for good, for the operation, until something is written, or for the next time.
Reponses& reponses(Memoire& m, const Connus& connus, RequeteAnalysee& q, bool gardee);
/// The moment and the version of the settings, which each operation asks for once.
std::string question_de_version(const Memoire& m);
/// The question as it goes to the server: about all keys, if it is about one.
Demande demander(Memoire& m, const Connus& connus, const std::string& sql, const Params& params, bool en_bloc);

}  // namespace memoire_lectures

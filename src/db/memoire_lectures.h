#pragma once
// What an operation has read so far, and how it asks for more. For `lectures_groupees.cpp` and `lectures_avancees.cpp`.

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

    // What is asked ahead. A writing that may change answers ends a series of questions, and another begins.
    std::string operation;                                  // where in the program
    std::string serie;                                      // after which writing
    bool ouverte = false;                                   // its first question was asked, and the others with it
    std::set<std::string> ecrites;                          // tables with new rows since
    std::vector<std::pair<std::string, Params>> valeurs;    // of each statement so far, the first time
    std::unordered_map<std::string, std::size_t> dites;     // where they stand
    std::unordered_map<std::string, std::string> avancees;  // what was asked ahead and not used yet, with its series
    Reponses une_fois;                                      // answers that hold for the next time alone
    std::vector<Row> rendue;                                // the last one of these

    void commencer_une_serie(std::string_view apres) {
        serie = operation + "\n" + std::string(apres);
        ouverte = false;
        ecrites.clear();
        une_fois.clear();
    }
    void noter(std::string_view sql, const Params& params) {
        if (params.empty() || !dites.emplace(sql, valeurs.size()).second) return;
        Params& connues = valeurs.emplace_back(sql, Params()).second;
        for (const Value& v : params) connues.push_back(v.attendue() ? Value() : v);
    }
};

/// A question on its way to the server, and where its answer is kept.
struct Demande {
    std::string sql;
    Params params;
    bool bornee = false;
    std::string forme = {};  // the text of any number of keys
    std::function<void(const std::vector<Row>&)> ranger = {};
};

namespace memoire_lectures {

using Memoire = LecturesGroupees::Memoire;
using Connus = std::shared_ptr<ReglagesConnus>;

inline constexpr const char* CLE = "clé";  // stands for any of those that the operation is about
std::string nom_de(const Value& cle);

RequeteAnalysee& analysee(Memoire& m, std::string_view sql);
/// Whether this question is about one of the keys: its answer is kept.
bool porte_sur_une_cle(const Memoire& m, const RequeteAnalysee& q, const Params& params);
/// Where answers are kept: for good, for the operation, until something is written, or for the next time.
Reponses& reponses(Memoire& m, const Connus& connus, RequeteAnalysee& q, bool gardee);
/// The moment and the version of the settings, which each operation asks for once.
std::string question_de_version(const Memoire& m);
/// The question as it goes to the server: about all keys, if it is about one.
Demande demander(Memoire& m, const Connus& connus, const std::string& sql, const Params& params, bool en_bloc);

}  // namespace memoire_lectures

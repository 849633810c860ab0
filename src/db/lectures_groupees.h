#pragma once
// A document of twenty lines asks the same questions about each of its articles, one after the other: its family, its taxes, its
// stock … On a server far away each answer is waited for. While one of these lives, the first question about an article is asked
// about all of them at once, and what was answered is not asked again:
//
//     const LecturesGroupees lectures(db, {"RIZ", "SEL", "LAIT"});
//     for (const Row& ligne : lignes) prix.taxer(ligne);   // as ever
//
// Whoever reads knows nothing of it. Settings and the catalogue are read once for the whole operation, unless this connection
// writes them; everything else only until it writes anything, or begins a block: what is tested again there is read again.
//
// Operations resemble one another, too: what this place of the program asked last time, between one writing and the next, is
// asked together with its first question, and known when its turn comes.
//
// A server also counts the changes of settings and catalogue, in the transaction that makes them. Each operation asks for that
// number, with the clock: while it stays the same, what the last operation read still holds.

#include "db/lectures_jointes.h"

#include <source_location>
#include <unordered_map>

/// A question that followed others.
struct QuestionSuivante {
    std::string sql;
    Params params;  // of last time
    /// Where each value had been before, each time: in which statement, at which place. Nowhere, it stays the same.
    using Source = std::pair<std::string, std::size_t>;
    std::vector<std::vector<Source>> sources = {};
    int vaines = 0;  // times that it was asked too early, for nothing
};

/// What operations ask, by the writing that came before.
struct Habitudes {
    struct Serie {
        std::vector<QuestionSuivante> questions = {};
        int refus = 0;  // times that the engine didn't take them together
    };
    std::unordered_map<std::string, Serie> series;
    std::unordered_map<std::string, lectures_jointes::Forme> formes;  // of the answers
};

/// Settings and catalogue as one connection to a server last read them.
struct ReglagesConnus {
    Value version;  // what the base counted then; null when they can't be kept
    std::unordered_map<std::string, std::vector<Row>> lectures;
    bool en_ecriture = false;  // by the open block
    Habitudes habitudes = {};
};

class LecturesGroupees {
public:
    /// `cles`: what the questions will be about, as the codes of articles. They nest: the outer one serves, with the keys of
    /// both.
    explicit LecturesGroupees(DatabaseWorker& db, const Params& cles = {},
                              std::source_location ici = std::source_location::current());
    ~LecturesGroupees();
    LecturesGroupees(const LecturesGroupees&) = delete;
    LecturesGroupees& operator=(const LecturesGroupees&) = delete;

    // For the worker -----------------------------------------------------------------------------------------

    class Memoire;
    /// That of a connection on the calling thread; null for none.
    static Memoire* de(const DatabaseWorker& db);

    struct Lecteur {
        std::function<std::vector<Row>(const std::string& sql, const Params& params)> lire;
        std::function<lectures_jointes::Forme(const std::string& sql)> former;  // what its answer will look like
        std::function<void()> envoyer;  // the writings that come before, whose refusal is not that of a question
    };
    /// The rows of a query, by `lire` or from what is known; null when it has to be read as it stands. In a block, nobody else
    /// changes what the document is made of. `connus` is null where reading costs nothing.
    static const std::vector<Row>* lire(Memoire& memoire, const std::shared_ptr<ReglagesConnus>& connus, std::string_view sql,
                                        const Params& params, bool en_bloc, const Lecteur& lecteur);
    /// Whether the open block already holds these rows, by `DatabaseWorker::tenir` or because it made them.
    static bool tient(const Memoire& memoire, std::string_view table, std::string_view where, const Params& params);
    /// It holds them from now on: all that was read before may have changed while it waited.
    static void tenir(Memoire& memoire, std::string_view table, std::string_view where, const Params& params);
    /// It made the row of this number.
    static void ajouter(Memoire& memoire, std::string_view table, const Value& numero);
    /// This statement writes, or undoes what was written; a block begins when it is empty.
    static void oublier(Memoire& memoire, std::string_view sql, const Params& params = {});
    /// This statement writes settings or the catalogue.
    static bool change_les_reglages(std::string_view sql);

private:
    const std::unique_ptr<Memoire> propre_;  // null inside another one on the same connection
    LecturesGroupees* const avant_;
};

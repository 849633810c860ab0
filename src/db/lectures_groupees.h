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
// What an operation knows that it will ask, it names. The first of these questions that is asked takes the others with it:
//
//     db.prevoir({lots_service::question_disponible("RIZ"), numerotation::question(db, "FACTURE_VENTE")});
//
// A server also counts the changes of settings and catalogue, in the transaction that makes them. Each operation asks for that
// number, with the clock: while it stays the same, what the last operation read still holds.

#include "db/lectures_jointes.h"

#include <unordered_map>

/// Settings and catalogue as one connection to a server last read them.
struct ReglagesConnus {
    Value version;  // what the base counted then; null when they can't be kept
    std::unordered_map<std::string, std::vector<Row>> lectures;
    bool en_ecriture = false;                                              // by the open block
    std::unordered_map<std::string, lectures_jointes::Forme> formes = {};  // of answers, by their question
};

/// How a question reaches the server.
struct VoieDirecte {
    /// `preludes`: those are among what is asked.
    std::function<std::vector<Row>(const std::string& sql, const Params& params, bool preludes)> lire;
    std::function<lectures_jointes::Forme(const std::string& sql)> former;  // what its answer will look like
    std::function<bool()> est_rompue;  // a writing that came before was refused, and not the question

    /// What has to be asked before anything else, with a limit, and who keeps the answer.
    struct Prelude {
        Question question;
        std::function<void(const std::vector<Row>&)> ranger;
    };
    std::function<std::vector<Prelude>()> preludes;
};

class LecturesGroupees {
public:
    /// `cles`: what the questions will be about, as the codes of articles. They nest: the outer one serves, with the keys of
    /// both.
    explicit LecturesGroupees(DatabaseWorker& db, const Params& cles = {});
    ~LecturesGroupees();
    LecturesGroupees(const LecturesGroupees&) = delete;
    LecturesGroupees& operator=(const LecturesGroupees&) = delete;

    // For the worker -----------------------------------------------------------------------------------------

    class Memoire;
    /// That of a connection on the calling thread; null for none.
    static Memoire* de(const DatabaseWorker& db);

    /// The rows of a query, by its way or from what is known; null when it has to be read as it stands. In a block, nobody else
    /// changes what the document is made of. `connus` is null where reading costs nothing.
    static const std::vector<Row>* lire(Memoire& memoire, const std::shared_ptr<ReglagesConnus>& connus, std::string_view sql,
                                        const Params& params, bool en_bloc, const VoieDirecte& voie);
    /// These are about to be asked.
    static void prevoir(Memoire& memoire, const std::vector<Question>& questions);
    /// Whether the open block already holds these rows, by `DatabaseWorker::tenir` or because it made them.
    static bool tient(const Memoire& memoire, std::string_view table, std::string_view where, const Params& params);
    /// It holds them from now on: all that was read before may have changed while it waited.
    static void tenir(Memoire& memoire, std::string_view table, std::string_view where, const Params& params);
    /// It made the row of this number.
    static void ajouter(Memoire& memoire, std::string_view table, const Value& numero);
    /// This statement writes, or undoes what was written; a block begins when it is empty.
    static void oublier(Memoire& memoire, std::string_view sql);
    /// This statement writes settings or the catalogue.
    static bool change_les_reglages(std::string_view sql);

private:
    const std::unique_ptr<Memoire> propre_;  // null inside another one on the same connection
    LecturesGroupees* const avant_;
};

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

#include "db/database_worker.h"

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

    using Lire = std::function<std::vector<Row>(const std::string& sql, const Params& params)>;
    /// The rows of a query, by `lire` or from what is known; null when it has to be read as it stands. In a block, nobody else
    /// changes what the document is made of.
    static const std::vector<Row>* lire(Memoire& memoire, std::string_view sql, const Params& params, bool en_bloc,
                                        const Lire& lire);
    /// This statement writes, or a block begins when it is empty.
    static void oublier(Memoire& memoire, std::string_view sql);

private:
    Memoire* const propre_;
};

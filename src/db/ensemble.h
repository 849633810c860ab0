#pragma once
// All that a piece of work writes, or nothing of it, when the work is made of services that each write in blocks of their own:
//
//     const Ticket vendu = Ensemble::ecrire(db, [&] {
//         Ticket ticket = tickets_service::encaisser(db, vente);
//         db.insert("api_requetes", {{"reponse", …}});
//         return ticket;
//     });
//
// The services know nothing of it: between their blocks they are in no transaction, and a block that fails undoes itself alone.
// Numbers that they reserve are given back when the work fails. Other stations wait for its end, so it is to be short. It is done
// again from its beginning when it gave way to another station.

#include "db/database_worker.h"

class Ensemble {
public:
    template <typename Fonction>
    static auto ecrire(DatabaseWorker& db, Fonction&& travail) {
        affirmer(!db.in_transaction(), "A whole begins inside no block");
        std::vector<std::function<void()>> suites;
        auto resultat = DatabaseWorker::recommencer([&] {
            suites.clear();
            const Ensemble celui_ci(db, suites);
            return db.bloc([&] {
                try {
                    return travail();
                } catch (const ErreurMetier&) {
                    db.exiger_bloc();  // what couldn't be read may be what refused
                    throw;
                }
            });
        });
        for (const auto& suite : suites) suite();
        return resultat;
    }
    /// For what can't be undone, as a file to delete: once the work is written, or at once where there is no such work.
    static void ensuite(DatabaseWorker& db, std::function<void()> acte);

    /// For the worker: whether its outermost block is a whole, on the calling thread.
    static bool de(const DatabaseWorker& db);

private:
    Ensemble(DatabaseWorker& db, std::vector<std::function<void()>>& suites);
    ~Ensemble();

    DatabaseWorker& db_;
    std::vector<std::function<void()>>& suites_;
    Ensemble* const avant_;
};

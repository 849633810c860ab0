#pragma once
// A figure, a list or a report that its window shows when it comes, and never waits for. Keep one as a member for each
// thing that is read:
//
//     ui::Lecture total_;
//     total_.demander(db_, [r = recherche()](DatabaseWorker& db) { return modeles::count_search(db, DEPENSES, r); },
//                     [this](std::int64_t n) { texte_->mettre(tr("{n} dépense(s)", {{"n", n}})); });
//
// The reading runs on another thread and connection, with the rights of who asked. It is dropped, and ends at once, when the same
// `Lecture` is asked something else or goes away with its window.

#include "db/database_worker.h"
#include "ui/outils/application.h"

#include <exception>
#include <stop_token>

namespace ui {

class Lecture {
public:
    /// What the user reads instead, ready to show.
    using Echec = std::function<void(const std::string& message)>;

    Lecture() = default;
    ~Lecture() { oublier(); }
    Lecture(const Lecture&) = delete;
    Lecture& operator=(const Lecture&) = delete;

    /// `lire` gives what `montrer` then receives on the interface thread: before this returns when it comes at once, so that
    /// nothing flickers. `lire` touches neither windows nor members; it captures what it needs by value. Without `echec`, what it
    /// throws comes out on the interface thread, as if it had been read there.
    template <typename Lire, typename Montrer>
    void demander(DatabaseWorker& db, Lire lire, Montrer montrer, Echec echec = {}) {
        using Lu = std::decay_t<std::invoke_result_t<Lire&, DatabaseWorker&>>;
        lancer(
            db, [lire = std::move(lire)](DatabaseWorker& autre) mutable { return std::make_shared<Lu>(lire(autre)); },
            [montrer = std::move(montrer)](void* lu) mutable { montrer(std::move(*static_cast<Lu*>(lu))); }, std::move(echec));
    }
    /// Drops what is being read.
    void oublier();
    /// Something was asked, and has not come yet.
    bool en_cours() const { return reponse_ != nullptr; }

    /// How long the windows wait, between two events, for answers that come at once. Tests take longer.
    static std::chrono::milliseconds patience;

private:
    struct Reponse;
    void lancer(DatabaseWorker& db, std::function<std::shared_ptr<void>(DatabaseWorker&)> lire,
                std::function<void(void*)> montrer, Echec echec);
    void recevoir(const std::shared_ptr<Reponse>& reponse);

    std::shared_ptr<Reponse> reponse_;  // to the last question, until it is shown
    std::stop_source arret_;
    std::function<void(void*)> montrer_;
    Echec echec_;
    const Retours retours_;
};

}  // namespace ui

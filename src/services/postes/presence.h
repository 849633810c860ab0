#pragma once
// Who works on a base now. Every running program keeps a row of `postes_connectes` and refreshes it: this is its beat.
// Document locks and remote orders belong to that row, and hold while it beats. All ages are measured by the clock of
// the database, so that stations whose clocks differ agree on who is there. Presence gives no rights.

#include "db/database_worker.h"

#include <chrono>
#include <mutex>
#include <set>

/// The row of one running program, or of one phone. It may beat on a thread of its own.
class Presence {
public:
    using Horloge = std::function<std::chrono::steady_clock::time_point()>;

    /// Without an identifier it draws one, which lasts as long as the object, whatever the user and the base.
    explicit Presence(std::string session_id = {}, Horloge horloge = std::chrono::steady_clock::now);

    const std::string& session_id() const { return session_id_; }
    bool connecte() const;

    struct Identite {
        std::string login;
        std::string nom = {};  // the login when empty
        std::string version = {};
        std::string poste = {};                   // this machine when empty
        std::optional<std::string> adresse = {};  // this machine's when not given
    };
    /// Registers, after it removed the rows that have been silent for an hour, and those of programs that ended on this machine
    /// without a word: who starts again after a crash finds his own work free.
    void connecter(DatabaseWorker& db, const Identite& identite);
    void changer_utilisateur(DatabaseWorker& db, const std::string& login, const std::string& nom = {});
    void quitter(DatabaseWorker& db);

    /// What the user looks at: the screen, named in French, and the dialogs open above it. Written with the next beat.
    void noter_ecran(std::string_view titre);
    void ouvrir_fenetre(std::string_view titre);
    void fermer_fenetre();

    /// Called every second; writes only when something changed or 30 seconds have passed, in one statement. True when it
    /// wrote. A base that does not answer is left alone for a few seconds. Throws only what a base says that can't be written any
    /// more, once: who is at work hears it now, not at the end of his sale.
    bool battre(DatabaseWorker& db);

private:
    using Instant = std::chrono::steady_clock::time_point;

    void inscrire(DatabaseWorker& db);
    /// `ecran` and `fenetre`.
    Row vue() const;

    const std::string session_id_;
    const Horloge horloge_;
    mutable std::mutex verrou_;  // never held while the base is asked
    Row identite_;
    std::string ecran_;
    std::vector<std::string> fenetres_;
    int changements_ = 0, ecrits_ = 0;  // of what the others see, and how many of them the base knows
    Instant ecrite_ = {}, reprise_ = {};
    bool refus_dit_ = false;
};

/// Of this program.
Presence& presence();

namespace postes {

/// The sessions whose last beat is at most 90 seconds old.
std::set<std::string> sessions_vivantes(DatabaseWorker& db);

/// Their rows, by station and user, with `age_s` and `duree_s`, the seconds since the last beat and since the connection,
/// and `moi`, true for the session given.
std::vector<Row> postes_connectes(DatabaseWorker& db, const std::string& session_id = presence().session_id());

/// A company in a file belongs to one computer: two that open it by a shared folder damage it. Refuses while another one has it.
void exiger_seul_ordinateur(DatabaseWorker& db);

/// Deletes the rows of `table` whose `session_id` is no longer alive, and gives their number.
std::int64_t purger(DatabaseWorker& db, std::string_view table);

}  // namespace postes

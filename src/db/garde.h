#pragma once
// A server that falls silent, by its power or its network, closes nothing: who waits for its answer waits for a quarter of an
// hour. The guard follows each connection to a server. When an answer is late, it opens another connection from a thread of its
// own, and when nothing comes there either it ends the first one: the operation fails as on a lost connection, and those after
// it fail at once, until the server answers again. A long report on a server that works is left alone.

#include "db/database_worker.h"

#include <atomic>

/// What the guard knows of one connection; its pilot holds it for as long as the connection is open.
class Garde {
public:
    using Horloge = std::chrono::steady_clock;

    /// `couper` ends whatever the connection waits for, from any thread, and doesn't wait itself. `ouverture` is the time that
    /// the server took to let this station in: what is late for one is usual for another.
    Garde(Moteur moteur, const Row& params, std::int64_t session, Horloge::duration ouverture, std::function<void()> couper);
    ~Garde();
    Garde(const Garde&) = delete;
    Garde& operator=(const Garde&) = delete;

    /// Around each call that waits for the server.
    void attendre() noexcept { depuis_ = Horloge::now().time_since_epoch().count(); }
    void recevoir() noexcept { depuis_ = 0; }
    /// The same for a scope; nothing without a guard.
    class Attente {
    public:
        explicit Attente(Garde* garde) : garde_(garde) {
            if (garde_) garde_->attendre();
        }
        ~Attente() {
            if (garde_) garde_->recevoir();
        }
        Attente(const Attente&) = delete;
        Attente& operator=(const Attente&) = delete;

    private:
        Garde* const garde_;
    };

    /// The guard ended this connection.
    bool a_coupe() const { return coupee_; }

    /// Whether the server of a base is silent now.
    static bool est_muet(const DatabaseWorker& db) { return est_muet(db.moteur(), db.conn_params()); }
    static bool est_muet(Moteur moteur, const Row& params);
    /// A connection could not be opened: from now on the guard tries, and nobody else waits. Does nothing when the server
    /// answered with a refusal.
    static void signaler(Moteur moteur, const Row& params, const std::exception& echec);
    /// What a user reads then.
    static std::string message();

private:
    friend class Surveillance;

    const Moteur moteur_;
    const Row params_;
    const std::int64_t session_;
    const std::function<void()> couper_;
    std::atomic<Horloge::rep> depuis_ = 0;  // what it waits for, since when
    Horloge::rep doute_ = 0;                // the wait of which the server knew nothing
    std::atomic<bool> coupee_ = false;
    Horloge::time_point prochain_controle_;
    const std::shared_ptr<class Surveillance> surveillance_;
};

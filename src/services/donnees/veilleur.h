#pragma once
// What this program does for the others of its base while its user works: it shows that it is there, and reads the orders
// and messages that are for it. It has a thread and a connection of its own: a server that is slow, or silent, holds up no
// window.

#include "services/postes/messages.h"
#include "services/societe/montants.h"

#include <thread>

class Veilleur {
public:
    /// Without a signal of the network, the base is read this often.
    static constexpr std::chrono::seconds RELECTURE{10};

    ~Veilleur() { arreter(); }

    /// Follows this base, in the place of the former one.
    void commencer(const DatabaseWorker& db);
    /// Closes its connection.
    void arreter();

    struct Lecture {
        std::vector<Row> messages;  // those that the user at work has not read
        std::optional<Row> ordre;   // of an administrator, given once
        std::string refus = {};     // why the base can't be written any more, given once
        std::string dehors = {};    // why the user at work may stay no longer
        bool depasse = false;       // another station has given the base a schema that is not this program's, said once
        std::optional<Montants> montants = {};  // as the company writes them by now
    };
    /// What was read since the last call; nothing when nothing was. Never waits.
    std::optional<Lecture> lecture();

private:
    void veiller(const std::stop_token& arret, Moteur moteur, const Row& params);
    void lire(DatabaseWorker& db);
    void rendre(Lecture lue);

    std::mutex verrou_;
    std::optional<Lecture> lecture_;
    std::string schema_;  // of the base, when it was first read
    bool depasse_ = false;
    std::jthread fil_;
};

/// Of this program.
Veilleur& veilleur();

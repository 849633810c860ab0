#pragma once
// Starts the automatic backups when they are due, one at a time, on a thread of their own. The main window asks it every
// second; it looks at the folder once a minute, tries a failed backup again after half an hour, and has a failure told once
// in four hours. The folder may lie on a drive that doesn't answer: the windows never wait for it, not even to close.

#include "services/donnees/sauvegarde_service.h"

#include <memory>
#include <thread>

class Planificateur {
public:
    using Instant = sauvegarde_service::Instant;
    static constexpr std::chrono::seconds PREMIER_CONTROLE{30};
    static constexpr std::chrono::minutes INTERVALLE{1}, NOUVEL_ESSAI{30};
    static constexpr std::chrono::hours RAPPEL{4};

    Planificateur();
    ~Planificateur() { arreter(); }

    /// True when it went to see whether a backup is due, which then follows. Never fails, and asks nothing of the base itself.
    bool verifier(const DatabaseWorker* db, Instant quand = sauvegarde_service::maintenant());

    struct Resultat {
        bool reussie = false;
        std::string message = {};  // the path of the file, or why there is none
        bool annoncer = false;
    };
    /// The outcome of the last backup, handed out once.
    std::optional<Resultat> resultat();

    /// After other settings: a backup that they make due starts within half a minute.
    void revoir();

    bool en_cours() const;
    /// Ends a backup that runs, and waits until it let go of the base. It is due again then.
    void arreter();

private:
    bool attend_le_dossier() const;

    struct Etat;  // what its thread may still hold when nobody waits for it any more
    std::shared_ptr<Etat> etat_;
    std::jthread fil_;
};

/// Of this program.
Planificateur& planificateur();

/*
 * Watches the open connections to servers from one background thread and cuts those whose server
 * has fallen silent. Each `Garde` registers with the shared `Surveillance` when built and leaves
 * it when destroyed; in between, the thread reads since when its current call has been waiting.
 * Each round probes the silent servers that are due, then at most one late connection, through a
 * second connection. One mutex protects the lists and is released during a probe. A silent server
 * stays marked until a probe gets an answer, even a refusal.
 */
#include "db/garde.h"

#include "base/textes.h"
#include "db/firebird_client.h"
#include "db/pilote.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <ibase.h>
#include <condition_variable>

using namespace std::chrono_literals;

static const Journal LOG("db.garde");
static constexpr auto PATIENCE = 2s,      // with an answer, before the server is asked
    REPONSE_MIN = 5s, REPONSE_MAX = 20s,  // of the server, to that
    DOUTE = 10s;                          // while it says that it has nothing to do for this connection
static constexpr std::chrono::milliseconds RYTHME = 500ms, PAUSE_MAX = 10s;  // of attempts to find a silent server again

// Base and user are left out: connections to the same engine, host and port are judged together.
static std::string cle(Moteur moteur, const Row& params) {
    return joindre({nom_moteur(moteur), params.texte("host"), params.texte("port")}, "|");
}

/// The thread of the guard; it ends with the last connection.
class Surveillance {
public:
    /// Null when there is none and none is wanted.
    static std::shared_ptr<Surveillance> commune(bool creer = true) {
        static std::mutex verrou;
        // Only the guards keep the object alive. When the last one goes, the thread ends and the
        // list of silent servers is forgotten with it.
        static std::weak_ptr<Surveillance> unique;
        const std::lock_guard garde(verrou);
        auto commune = unique.lock();
        if (!commune && creer) unique = commune = std::make_shared<Surveillance>();
        return commune;
    }

    Surveillance() {
        fil_ = lancer_fil("garde-serveur", [this](const std::stop_token& arret) {
            std::unique_lock verrou(verrou_);
            while (!arret.stop_requested()) {
                // The predicate is always false, so only the delay or a stop request ends the
                // wait. The lock is free meanwhile.
                reveil_.wait_for(verrou, arret, RYTHME, [] { return false; });
                if (arret.stop_requested()) return;
                chercher_les_retours(verrou);
                controler_les_attentes(verrou);
            }
        });
    }

    void suivre(Garde* garde, Garde::Horloge::duration ouverture) {
        const std::lock_guard verrou(verrou_);
        gardes_.push_back(garde);
        // An opening of 1 s allows 5 s for an answer, 4 s allows 12 s, and 10 s allows 20 s. The
        // latest opening replaces the earlier value for that server.
        delais_[cle(garde->moteur_, garde->params_)] =
            std::clamp<Garde::Horloge::duration>(3 * ouverture, REPONSE_MIN, REPONSE_MAX);
    }
    void oublier(Garde* garde) {
        // Cuts are made under this lock, so a guard can't disappear in the middle of one.
        const std::lock_guard verrou(verrou_);
        std::erase(gardes_, garde);
    }
    bool est_muet(const std::string& serveur) {
        const std::lock_guard verrou(verrou_);
        return muets_.contains(serveur);
    }

    /// Every connection to this server ends: those that wait now, and those that would.
    void noter_muet(Moteur moteur, const Row& params) {
        const std::lock_guard verrou(verrou_);
        declarer(moteur, params);
    }

private:
    using Verrou = std::unique_lock<std::mutex>;
    struct Muet {
        Moteur moteur;
        Row params;
        // The clock's zero, so the first attempt is due at once.
        Garde::Horloge::time_point prochain_essai = {};
        std::chrono::milliseconds pause = RYTHME;
    };

    void declarer(Moteur moteur, const Row& params) {
        const std::string serveur = cle(moteur, params);
        // A server already marked is neither logged nor cut again.
        if (!muets_.emplace(serveur, Muet{moteur, params}).second) return;
        LOG.avertir("Le serveur %s ne répond plus", {serveur});
        for (Garde* garde : gardes_)
            if (cle(garde->moteur_, garde->params_) == serveur) couper(*garde);
    }

    static void couper(Garde& garde) {
        // Set before the cut, so that the call it interrupts finds the flag already raised. The
        // lock is held here: `couper_` must not destroy its guard, whose destructor takes the same
        // lock.
        garde.coupee_ = true;
        garde.couper_();
    }

    /// Whether the server works on what `session` asked it, in the words of a new connection. Throws as opening does.
    bool interroger(Verrou& verrou, Moteur moteur, Row params, std::int64_t session) {
        // Read while the lock is still held, and rounded up to whole seconds: 6.3 s becomes 7.
        const auto delai = std::chrono::ceil<std::chrono::seconds>(delais_[cle(moteur, params)]).count();
        verrou.unlock();
        // Takes the lock back on a return as on an exception, since the callers go straight on to
        // the shared lists.
        const std::unique_ptr<Verrou, void (*)(Verrou*)> reprise(&verrou, [](Verrou* v) { v->lock(); });
        params.mettre({{"connect_timeout", delai}, {"read_timeout", delai}});
        return moteur == Moteur::MYSQL ? sonder_mysql(params, session) : sonder_firebird(params, session);
    }

    void chercher_les_retours(Verrou& verrou) {
        // Iterates over a copy, because other threads may add servers while a probe has released
        // the lock.
        for (const auto& [serveur, muet] : std::map(muets_)) {
            if (Garde::Horloge::now() < muet.prochain_essai) continue;
            try {
                interroger(verrou, muet.moteur, muet.params, 0);
            } catch (const std::exception& e) {
                if (est_silence(e)) {
                    // The live entry, not the copy. It still exists, since only this thread erases
                    // entries.
                    Muet& suite = muets_.at(serveur);
                    suite.prochain_essai = Garde::Horloge::now() + suite.pause;
                    // The pauses grow from 500 ms to 750, then 1125, up to 10 s.
                    suite.pause = std::min(suite.pause * 3 / 2, PAUSE_MAX);
                    continue;
                }
            }
            // Reached after a refusal too: a server that rejects the login is answering.
            muets_.erase(serveur);
            LOG.info("Le serveur %s répond de nouveau", {serveur});
        }
    }

    void controler_les_attentes(Verrou& verrou) {
        const auto maintenant = Garde::Horloge::now();
        const auto retard = [&](const Garde& garde) {
            // Read once, since the connection's own thread may reset it at any moment. Zero means
            // that no call is waiting.
            const Garde::Horloge::duration depuis(garde.depuis_);
            return depuis.count() ? maintenant.time_since_epoch() - depuis : Garde::Horloge::duration(0);
        };
        const auto it = std::find_if(gardes_.begin(), gardes_.end(), [&](const Garde* garde) {
            return !garde->coupee_ && retard(*garde) > PATIENCE && maintenant >= garde->prochain_controle_;
        });
        if (it == gardes_.end()) return;
        Garde* const garde = *it;
        // Copied because the guard may be destroyed during the probe. The start of the wait also
        // tells this wait from a later one on the same connection.
        const Garde::Horloge::rep attente = garde->depuis_;
        const Moteur moteur = garde->moteur_;
        const Row params = garde->params_;
        // A refused probe leaves both values as they are, so the server counts as working and the
        // connection is left alone.
        bool silence = false, travaille = true;
        try {
            travaille = interroger(verrou, moteur, params, garde->session_);
        } catch (const std::exception& e) {
            silence = est_silence(e);
        }
        // Its answer may have come meanwhile, or the connection closed.
        if (std::find(gardes_.begin(), gardes_.end(), garde) == gardes_.end() || garde->depuis_ != attente) return;
        if (silence) {
            declarer(moteur, params);
        } else if (travaille) {
            garde->doute_ = 0;
            // The next look comes after as long again as the wait has lasted: one noticed at 3 s
            // is looked at about 3 s later, then 6, then 12, so long reports are probed less and
            // less.
            garde->prochain_controle_ = Garde::Horloge::now() + retard(*garde);
        } else if (std::exchange(garde->doute_, attente) == attente) {
            // The second doubt about the same wait. The server answers but isn't working for this
            // connection, so this one alone is cut and the server isn't marked silent.
            LOG.avertir("Connexion au serveur %s perdue en route", {cle(moteur, params)});
            couper(*garde);
        } else {
            garde->prochain_controle_ = Garde::Horloge::now() + DOUTE;  // a slow line may still carry its answer
        }
    }

public:
    /// Nobody answered, as opposed to a refusal.
    static bool est_silence(const std::exception& echec) {
        if (dynamic_cast<const DelaiConnexion*>(&echec)) return true;
        const auto* erreur = dynamic_cast<const ErreurBase*>(&echec);
        if (!erreur || erreur->codes.empty()) return false;
        // Only the first code is judged; an error without codes counts as an answer.
        const long code = erreur->codes.front();
        return (code >= 2000 && code < 3000) || code == 5013 || code == 5014 || code == isc_network_error ||
               code == isc_net_connect_err || code == isc_net_read_err || code == isc_net_write_err;
    }

private:
    std::mutex verrou_;
    std::condition_variable_any reveil_;
    std::vector<Garde*> gardes_;
    std::map<std::string, Garde::Horloge::duration> delais_;  // for an answer, by server
    std::map<std::string, Muet> muets_;
    // Declared last so that it is destroyed first: the thread is stopped and joined while the
    // mutex and the lists still exist.
    std::jthread fil_;
};

Garde::Garde(Moteur moteur, const Row& params, std::int64_t session, Horloge::duration ouverture, std::function<void()> couper)
    : moteur_(moteur),
      params_(params),
      session_(session),
      couper_(std::move(couper)),
      surveillance_(Surveillance::commune()) {
    // Comes last because the thread may read this guard as soon as it is listed.
    surveillance_->suivre(this, ouverture);
}

Garde::~Garde() {
    // If this was the last guard, releasing `surveillance_` then joins the thread, which may first
    // have to finish a probe.
    surveillance_->oublier(this);
}

bool Garde::est_muet(Moteur moteur, const Row& params) {
    // Asking whether a server is silent doesn't start the thread: without a guard, none is known
    // to be.
    const auto surveillance = moteur == Moteur::SQLITE ? nullptr : Surveillance::commune(false);
    return surveillance && surveillance->est_muet(cle(moteur, params));
}

void Garde::signaler(Moteur moteur, const Row& params, const std::exception& echec) {
    // With no connection open, no thread would notice the server's return, so nothing is noted and
    // the next attempt goes to the server itself.
    const auto surveillance = Surveillance::est_silence(echec) ? Surveillance::commune(false) : nullptr;
    if (surveillance) surveillance->noter_muet(moteur, params);
}

std::string Garde::message() {
    return tr("Le serveur de la base de données ne répond pas. Le travail reprendra de lui-même dès qu'il répondra.");
}

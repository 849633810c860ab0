/*
 * Runs a second thread, with a connection of its own, beside the windows of the user at work.
 * About once a second it shows its presence; on a signal of the network, a change of user or the
 * end of RELECTURE, it also reads messages, orders, amounts and the schema version. Results pass
 * to the windows through `lecture_`, under `verrou_`: `rendre` puts them there, `lecture` takes
 * them away. Slow totals fill the rest of a turn, and call back between their steps so that the
 * beats go on.
 */
#include "services/donnees/veilleur.h"

#include "db/lecteurs.h"
#include "migrations/schema.h"
#include "modules/dettes.h"
#include "services/caisse/rapport_caisse.h"
#include "services/droits/rbac.h"
#include "services/postes/commandes.h"
#include "services/postes/presence.h"
#include "services/postes/signal_reseau.h"
#include "services/postes/statistiques.h"
#include "services/stock/cout_moyen.h"
#include "services/stock/liste_mouvements.h"
#include "utils/fils.h"
#include "utils/journal.h"

#include <condition_variable>

using namespace std::chrono_literals;

static const Journal LOG("postes.veilleur");

/// The first screens of the day come first.
static constexpr auto CALME = 20s, STATISTIQUES = 3600s;

void Veilleur::commencer(const DatabaseWorker& db) {
    // The former thread must have ended first: it uses `schema_` and `depasse_` without a lock.
    arreter();
    depasse_ = false;
    schema_.clear();
    // Short: whoever leaves the base waits for the end of an attempt.
    fil_ = lancer_fil("veilleur", [this, moteur = db.moteur(), params = Row(db.conn_params()).mettre("connect_timeout", 5),
                                   &session = rbac()](const std::stop_token& arret) {
        const SousSession pour(session);
        veiller(arret, moteur, params);
    });
}

void Veilleur::arreter() {
    // Assigning an empty jthread asks the old one to stop and joins it. This comes before the
    // lock, for which that thread may be waiting in `rendre`, and before the reset, so that no
    // late reading of the former base survives.
    fil_ = {};
    const std::lock_guard verrou(verrou_);
    lecture_.reset();
}

std::optional<Veilleur::Lecture> Veilleur::lecture() {
    const std::lock_guard verrou(verrou_);
    return std::exchange(lecture_, std::nullopt);
}

void Veilleur::veiller(const std::stop_token& arret, Moteur moteur, const Row& params) {
    using Horloge = std::chrono::steady_clock;
    std::unique_ptr<DatabaseWorker> db;
    std::mutex sommeil;
    std::condition_variable_any reveil;
    Horloge::time_point relecture, statistiques_dues = Horloge::now() + CALME;
    std::string login;
    bool cumule = false;
    const auto battre = [&] {
        presence().battre(*db);
        // Another user: all his messages are new.
        if (const auto maintenant = rbac().current_login(); maintenant != login) {
            login = maintenant;
            relecture = {};
        }
        if (login.empty() || (!signal_reseau().a_recu() && Horloge::now() < relecture)) return false;
        // Moved on before the reading: one that fails is tried again after a signal, a new user or
        // ten seconds, not at the next beat.
        relecture = Horloge::now() + RELECTURE;
        const std::string dehors = rbac().revoir(*db);
        // Who must leave gets the reason alone: no message is read for him and no order is taken.
        dehors.empty() ? lire(*db) : rendre({.dehors = dehors});
        return true;
    };
    // Between the steps of what takes minutes: who was dismissed does not stay that long.
    const auto continuer = [&] {
        battre();
        return !arret.stop_requested();
    };
    while (!arret.stop_requested()) {
        try {
            if (!db) db = std::make_unique<DatabaseWorker>(moteur, params);
            // Only a beat that read nothing leaves room for this. `cumule` stays true, and the
            // branch closed, unless `preparer` calls back: that clears it, and the next quiet beat
            // goes on.
            if (!battre() && !std::exchange(cumule, true)) {
                // A month at a time: the beats go on.
                liste_mouvements::preparer(*db, [&] { return cumule = false; });
                lecteurs::alleger(*db);
            }
            cout_moyen::poursuivre(*db, continuer);
            if (Horloge::now() >= statistiques_dues) {
                // Set before the work, so that an error in it waits an hour instead of coming back
                // each second.
                statistiques_dues = Horloge::now() + STATISTIQUES;
                // Whoever waits to write comes first, and an old disk is there for the windows three quarters of the time.
                auto depuis = Horloge::now();
                const auto sans_gener = [&] {
                    // Three times as long as the step took, within bounds: 200 ms of work give 600
                    // ms of rest, 5 ms give 50, and 1 s gives 2 s.
                    const auto pause = std::clamp<Horloge::duration>(3 * (Horloge::now() - depuis), 50ms, 2s);
                    {
                        std::unique_lock verrou(sommeil);
                        reveil.wait_for(verrou, arret, pause, [] { return false; });
                    }
                    const bool encore = continuer();
                    depuis = Horloge::now();
                    return encore;
                };
                dettes::additionner_rendus(*db, sans_gener);
                rapport_caisse::numeroter_les_anciennes(*db, sans_gener);
                regrouper_textes(*db, sans_gener);
                statistiques::tenir(*db, sans_gener);
            }
        } catch (const std::exception& e) {
            LOG.exception(Journal::DEBOGAGE, "La base ne se lit pas");
            const auto* base = dynamic_cast<const ErreurBase*>(&e);
            if (base && base->genre == ErreurBase::REFUSEE) rendre({.refus = e.what()});
        }
        std::unique_lock verrou(sommeil);
        reveil.wait_for(verrou, arret, 1s, [] { return false; });
    }
}

void Veilleur::lire(DatabaseWorker& db) {
    Lecture lue{.messages = messages::non_lus(db), .ordre = commandes::en_attente(db), .montants = Montants::lire(db)};
    // Taken before it is handed over: if this throws, `rendre` is not reached and nobody carries
    // the order out.
    if (lue.ordre) commandes::prendre(db, *lue.ordre);
    const std::string schema = version_base(db).value_or("");
    if (schema_.empty()) schema_ = schema;  // which may lag behind: the next start tries again
    // A base that was already older at the first reading, and stays so, raises nothing. It takes a
    // version that changed since then or is more recent, and that is not this program's.
    if (!depasse_ && schema != SCHEMA_VERSION && (schema != schema_ || schema_plus_recent(schema))) lue.depasse = depasse_ = true;
    rendre(std::move(lue));
}

void Veilleur::rendre(Lecture lue) {
    const std::lock_guard verrou(verrou_);
    if (lecture_) {  // what nobody has fetched yet stays
        // Messages and amounts are not carried over: those of the newest reading stand.
        if (!lue.ordre) lue.ordre = std::move(lecture_->ordre);
        if (lue.refus.empty()) lue.refus = std::move(lecture_->refus);
        if (lue.dehors.empty()) lue.dehors = std::move(lecture_->dehors);
        lue.depasse |= lecture_->depasse;
    }
    lecture_ = std::move(lue);
}

Veilleur& veilleur() {
    static Veilleur du_programme;
    return du_programme;
}

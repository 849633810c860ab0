/*
 * Decides at each call of `verifier` whether to send a thread to see if a backup is due, and to
 * make it if so. The thread works on an `Etat` that it shares with the planner, and leaves its
 * outcome there for `resultat` to collect. One mutex guards that state; `occupation` tells whether
 * the thread is held by the base, which must be waited for, or by the folder, which may be
 * abandoned. `arreter` rests on that difference.
 */
#include "services/donnees/planificateur.h"

#include "base/fichiers.h"
#include "services/droits/rbac.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <mutex>
#include <utility>

using namespace sauvegarde_service;

static const Journal LOG("services.donnees.sauvegarde");

Planificateur& planificateur() {
    static Planificateur planificateur;
    return planificateur;
}

// Owned by the planner and by the thread together, so an abandoned thread still has something
// valid to write to.
struct Planificateur::Etat {
    enum class Occupation { LIBRE, BASE, DOSSIER };  // of the thread: with the folder alone, it may wait for ever

    std::mutex verrou;
    Occupation occupation = Occupation::LIBRE;
    std::optional<Resultat> resultat;
    std::optional<Instant> prochain, annonce, depuis;  // `depuis`: when the thread began
    std::optional<Cible> identifiee;                   // the base that it last looked after

    bool est_due(const Reglages& reglages, const Cible& cible, Instant quand, const std::stop_token& arret);
    void travailler(Cible cible, const Reglages& reglages, Instant quand, const std::stop_token& arret);
    void echouer(Instant quand, std::string message);
};

Planificateur::Planificateur() : etat_(std::make_shared<Etat>()) {}

bool Planificateur::verifier(const DatabaseWorker* db, Instant quand) {
    Etat& e = *etat_;
    const std::scoped_lock verrou(e.verrou);
    // The first call only starts the clock: the first look comes 30 seconds later.
    if (!e.prochain) e.prochain = quand + PREMIER_CONTROLE;
    // Set back by two hours, the clock would put the next look two hours away; this brings it down
    // to 30 minutes.
    e.prochain = std::min(*e.prochain, quand + NOUVEL_ESSAI);  // the clock was set back
    if (quand < *e.prochain) return false;
    // Moved on before the work, so that a failure below waits a minute as well.
    e.prochain = quand + INTERVALLE;
    try {
        const auto reglages = lire_reglages();
        // The thread can't report this itself, as it is the one that hangs. It stays in place, and
        // `occupation` keeps a second one from starting.
        if (e.occupation == Etat::Occupation::DOSSIER && quand >= *e.depuis + NOUVEL_ESSAI)
            e.echouer(quand, tr("Le dossier des sauvegardes « {dossier} » ne répond pas.", {{"dossier", reglages.dossier}}));
        if (e.occupation != Etat::Occupation::LIBRE || !reglages.active || !copie_base::motif_refus(db).empty()) return false;
        auto cible = sauvegarde_service::cible(db);
        // Keeps the company already identified for the same connection, which spares the thread
        // from identifying it again every minute.
        if (e.identifiee && e.identifiee->base.params == cible.base.params) cible = *e.identifiee;
        // The former thread has nothing left to do but to end.
        fil_ = lancer_fil("sauvegarde-auto",
                          [=, etat = etat_](const std::stop_token& arret) { etat->travailler(cible, reglages, quand, arret); });
        // The new thread needs the lock to change `occupation`, so it can't do so before this
        // line.
        e.occupation = Etat::Occupation::BASE;
        e.depuis = quand;
        return true;
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Contrôle de la sauvegarde automatique");
        return false;
    }
}

/// False too once nobody waits for the answer: then nothing but this object may be touched.
bool Planificateur::Etat::est_due(const Reglages& reglages, const Cible& cible, Instant quand, const std::stop_token& arret) {
    // Test and change share the lock with `attend_le_dossier`: after a stop, `arreter` and the
    // thread agree on where it stands.
    const auto passer = [&](Occupation nouvelle) {
        const std::scoped_lock garde(verrou);
        if (!arret.stop_requested()) occupation = nouvelle;
        return !arret.stop_requested();
    };
    // The order matters: DOSSIER stands exactly while the folder is asked, and BASE must be back
    // before the base is used again.
    return passer(Occupation::DOSSIER) && sauvegarde_service::est_due(reglages, cible, quand) && passer(Occupation::BASE);
}

void Planificateur::Etat::travailler(Cible cible, const Reglages& reglages, Instant quand, const std::stop_token& arret) {
    const DroitQuiSuit des_reglages("sauvegarde_base");
    // A base not yet identified goes straight to `identifier`. A known one is identified anew only
    // if it seems due, then asked about again under its present name.
    bool due = !cible.societe || est_due(reglages, cible, quand, arret);
    if (due) {
        cible.societe.reset();  // it may have changed its name
        cible = identifier(std::move(cible));
        due = est_due(reglages, cible, quand, arret);
    }
    if (!due) {
        const std::scoped_lock garde(verrou);
        identifiee = cible;
        occupation = Occupation::LIBRE;
        return;
    }
    Resultat fait;
    try {
        fait = {true, fichiers::en_texte(executer(cible, reglages, quand, arret))};
    } catch (const std::exception& e) {
        // An `ErreurMetier` is meant for the user and goes into the message alone; others are
        // logged as well.
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Sauvegarde automatique");
        fait.message = e.what();
    }
    const std::scoped_lock garde(verrou);
    identifiee = cible;
    occupation = Occupation::LIBRE;
    // A backup that was stopped leaves no outcome, neither success nor failure.
    if (arret.stop_requested()) return;
    if (!fait.reussie) return echouer(quand, fait.message);
    // After a success, the next failure is told at once.
    annonce.reset();
    resultat = std::move(fait);
}

// The caller holds the lock. A failure told at 8:00 is tried again at 8:30 without being told, and
// told again from 12:00 on; `abs` covers a clock set back.
void Planificateur::Etat::echouer(Instant quand, std::string message) {
    prochain = quand + NOUVEL_ESSAI;
    const bool annoncer = !annonce || std::chrono::abs(quand - *annonce) >= RAPPEL;
    if (annoncer) annonce = quand;
    resultat = {.message = std::move(message), .annoncer = annoncer};
}

std::optional<Planificateur::Resultat> Planificateur::resultat() {
    const std::scoped_lock verrou(etat_->verrou);
    return std::exchange(etat_->resultat, {});
}

bool Planificateur::attend_le_dossier() const {
    const std::scoped_lock verrou(etat_->verrou);
    return etat_->occupation == Etat::Occupation::DOSSIER;
}

void Planificateur::revoir() {
    if (attend_le_dossier()) arreter();  // it may be another one now
    const std::scoped_lock verrou(etat_->verrou);
    // Without a time, the next `verifier` starts again with its first delay of 30 seconds.
    etat_->prochain.reset();
}

bool Planificateur::en_cours() const {
    const std::scoped_lock verrou(etat_->verrou);
    return etat_->occupation != Etat::Occupation::LIBRE;
}

void Planificateur::arreter() {
    fil_.request_stop();
    // Held by the folder, the thread is let go with the old state and a new one takes its place.
    // Otherwise it is joined, without the lock, which it needs to finish.
    if (attend_le_dossier()) {
        fil_.detach();
        etat_ = std::make_shared<Etat>();
    } else if (fil_.joinable()) {
        fil_.join();
    }
}

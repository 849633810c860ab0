#include "services/donnees/planificateur.h"

#include "base/fichiers.h"
#include "services/droits/rbac.h"
#include "utils/fils.h"
#include "utils/journal.h"

#include <utility>

static const Journal LOG("services.donnees.sauvegarde");

Planificateur& planificateur() {
    static Planificateur planificateur;
    return planificateur;
}

bool Planificateur::verifier(const DatabaseWorker* db, Instant quand) {
    const std::scoped_lock verrou(verrou_);
    if (!prochain_) prochain_ = quand + PREMIER_CONTROLE;
    prochain_ = std::min(*prochain_, quand + NOUVEL_ESSAI);  // the clock was set back
    if (quand < *prochain_ || en_cours_) return false;
    prochain_ = quand + INTERVALLE;
    try {
        const auto reglages = sauvegarde_service::lire_reglages();
        if (!reglages.active || !copie_base::motif_refus(db).empty()) return false;
        auto cible = sauvegarde_service::cible(db);
        if (identifiee_ && identifiee_->base.params == cible.base.params) cible = *identifiee_;
        if (cible.societe && !sauvegarde_service::est_due(reglages, cible, quand)) return false;
        // The former thread has nothing left to do but to end.
        fil_ =
            lancer_fil("sauvegarde-auto", [=, this](const std::stop_token& arret) { travailler(cible, reglages, quand, arret); });
        return en_cours_ = true;
    } catch (const std::exception&) {
        LOG.exception(Journal::AVERTISSEMENT, "Contrôle de la sauvegarde automatique");
        return false;
    }
}

void Planificateur::travailler(sauvegarde_service::Cible cible, const sauvegarde_service::Reglages& reglages, Instant quand,
                               const std::stop_token& arret) {
    const DroitQuiSuit des_reglages("sauvegarde_base");
    cible.societe.reset();  // it may have changed its name
    cible = sauvegarde_service::identifier(std::move(cible));
    const bool due = sauvegarde_service::est_due(reglages, cible, quand);
    {
        const std::scoped_lock verrou(verrou_);
        identifiee_ = cible;
        if (!due) return void(en_cours_ = false);
    }
    Resultat resultat;
    try {
        resultat = {true, fichiers::en_texte(sauvegarde_service::executer(cible, reglages, quand, arret))};
    } catch (const std::exception& e) {
        if (!dynamic_cast<const ErreurMetier*>(&e)) LOG.exception(Journal::ERREUR, "Sauvegarde automatique");
        resultat.message = e.what();
    }
    const std::scoped_lock verrou(verrou_);
    en_cours_ = false;
    if (arret.stop_requested()) return;
    if (resultat.reussie) {
        annonce_.reset();
    } else {
        prochain_ = quand + NOUVEL_ESSAI;
        resultat.annoncer = !annonce_ || std::chrono::abs(quand - *annonce_) >= RAPPEL;
        if (resultat.annoncer) annonce_ = quand;
    }
    resultat_ = std::move(resultat);
}

std::optional<Planificateur::Resultat> Planificateur::resultat() {
    const std::scoped_lock verrou(verrou_);
    return std::exchange(resultat_, {});
}

void Planificateur::revoir() {
    const std::scoped_lock verrou(verrou_);
    prochain_.reset();
}

bool Planificateur::en_cours() const {
    const std::scoped_lock verrou(verrou_);
    return en_cours_;
}

void Planificateur::arreter() {
    fil_.request_stop();
    if (fil_.joinable()) fil_.join();
}

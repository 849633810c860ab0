/*
 * Searches for a newer version on a background thread and brings the answer back to the window's
 * thread, where it becomes a toast, a message or the update dialog. A flag allows one search at a
 * time, and another decides whether its result is told aloud; both are touched only on the
 * window's thread. The two free functions work without this object: they install the newest
 * version or go back to the previous one, and tell their caller whether the program has to start
 * again.
 */
#include "ui/accueil/recherche_maj.h"

#include "config/produit.h"
#include "services/maj/maj_client.h"
#include "services/maj/maj_programmes.h"
#include "services/maj/retour.h"
#include "ui/accueil/demarrage.h"
#include "ui/maj/maj_dialog.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/messages.h"
#include "ui/outils/patienter.h"
#include "ui/outils/toast.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

static const Journal LOG("ui.accueil.recherche_maj");

RechercheMaj::RechercheMaj(ui::Frame& fenetre, std::function<DatabaseWorker*()> base)
    : fenetre_(fenetre),
      base_(std::move(base)) {
    calme_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        // What is new since a return to another version is told first, and a failure to read it
        // doesn't prevent the search.
        if (const std::string nouvelle = sans_echec("ui.accueil.recherche_maj", std::string(), retour::nouvelle);
            !nouvelle.empty())
            ui::show_toast(&fenetre_, nouvelle, {.duree_ms = 30'000});
        lancer(true);
    });
}

void RechercheMaj::lancer_au_calme() {
    calme_.StartOnce(5000);
}

void RechercheMaj::dire(std::string_view message, bool ok) {
    // In any other kind of window the message is simply dropped.
    if (auto* principale = dynamic_cast<FenetrePrincipale*>(&fenetre_)) principale->flash(message, ok);
}

// A request made during a search starts no second one, but can change how the result is told. A
// silent search followed by a request from the user answers aloud, and one already asked for aloud
// stays so when the timer fires.
void RechercheMaj::lancer(bool silencieuse) {
    // Who asks while a silent search runs gets its answer.
    silencieuse_ = silencieuse && (!en_cours_ || silencieuse_);
    if (!silencieuse_) dire(tr("Recherche de mises à jour…"));
    if (std::exchange(en_cours_, true)) return;
    // Assigning to fil_ joins the previous thread. It has already posted its answer, since
    // en_cours_ was false, so the wait is short. Destroying the jthread asks for a stop through
    // `arret` and then joins.
    fil_ = lancer_fil("recherche-maj", [this](const std::stop_token& arret) {
        const auto rendre = [this](std::function<void()> reponse) {
            // Runs on the search thread, so it only posts. The flag is cleared and the answer
            // given on the window's thread, and a window on its way out gets no dialog.
            fenetre_.CallAfter([this, reponse = std::move(reponse)] {
                en_cours_ = false;
                if (!fenetre_.IsBeingDeleted()) reponse();
            });
        };
        try {
            rendre([this, maj = maj::chercher({.arret = arret})] { annoncer(maj); });
        } catch (const std::exception& e) {
            // The text is copied because the exception is gone by the time the posted call runs.
            rendre([this, raison = std::string(e.what())] { echouer(raison); });
        }
    });
}

void RechercheMaj::annoncer(const std::optional<MiseAJour>& maj) {
    if (maj && silencieuse_) {
        // A version equal to maj::abandonnee() isn't announced by a silent search, though a search
        // that the user asked for still opens it.
        if (maj->version == maj::abandonnee()) return;
        // The toast outlasts this call, so its action holds its own copy of the update.
        ui::show_toast(&fenetre_,
                       tr("{produit} {version} est disponible.", {{"produit", produit::actuel().nom}, {"version", maj->version}}),
                       {.duree_ms = 30'000, .action = a_traduire("Voir"), .sur_action = [this, maj] { ouvrir(*maj); }});
    } else if (maj) {
        ouvrir(*maj);
    } else if (!silencieuse_) {
        dire(tr("{produit} est à jour", {{"produit", produit::actuel().nom}}));
        ui::messageBox(
            tr("{produit} est à jour (version {version}).", {{"produit", produit::actuel().nom}, {"version", APP_VERSION}}),
            "Mises à jour", wxOK | wxICON_INFORMATION, &fenetre_);
    }
}

void RechercheMaj::echouer(const std::string& raison) {
    if (silencieuse_) return;
    dire(tr("Recherche de mises à jour impossible"), false);
    ui::messageBox(raison, "Mises à jour", wxOK | wxICON_WARNING, &fenetre_);
}

// The relaunch is arranged only if the dialog asks for it and the window then agrees to close; the
// order of the two tests matters, as the second one closes the window.
void RechercheMaj::ouvrir(const MiseAJour& maj) {
    // The window closes as ever, and may refuse to: the new version then waits for the next start.
    if (MajDialog(&fenetre_, maj, base_()).ShowModal() == MajDialog::REDEMARRER && fenetre_.Close())
        demarrage::relancer_ensuite();
}

bool mettre_a_jour_ce_poste(wxWindow* parent, DatabaseWorker* db) {
    // When a new version is already waiting for a restart, nothing is searched or installed and
    // the answer is true at once.
    if (!maj::attend_relance()) {  // unless another program of this folder has brought it
        std::optional<MiseAJour> maj;
        ui::patienter(parent, "Mises à jour", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Recherche de mises à jour…"));
            maj = maj::chercher();
        });
        if (!maj)
            throw ErreurMetier(tr("Aucune version plus récente que la {version} n'est publiée.", {{"version", APP_VERSION}}));
        return MajDialog(parent, *maj, db).ShowModal() == MajDialog::REDEMARRER;
    }
    return true;
}

bool revenir_en_arriere(wxWindow* parent, DatabaseWorker* db) {
    if (ui::messageBox(
            tr("Revenir à la version {version} de {produit} ?\n\nRien de ce qui a été enregistré n'est perdu. Les autres "
               "postes de la société doivent y revenir aussi.",
               {{"version", retour::version()}, {"produit", produit::actuel().nom}}),
            "Version précédente", wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION, parent) != wxYES)
        return false;
    try {
        // If going back fails, the reason is shown and false returned, so the caller doesn't
        // restart.
        retour::revenir(db);
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Retour à la version précédente impossible");
        ui::messageBox(e.what(), "Version précédente", wxOK | wxICON_WARNING, parent);
        return false;
    }
    return true;
}

/*
 * Starts and ends the program: prepares paths, product and log, runs the toolkit's event loop, and
 * launches a new copy when one is wanted. Before any window opens, a version that keeps failing
 * may hand over to the previous one. The restart command is worked out once in `executer` and
 * shared by the paths that relaunch, so they depend on it having run first. The two time points
 * serve the startup timings written by `etape`.
 */
#include "ui/accueil/demarrage.h"

#include "base/processus.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "config/version.h"
#include "db/configuration.h"
#include "services/maj/maj_programmes.h"
#include "services/maj/retour.h"
#include "services/postes/commandes.h"
#include "ui/accueil/caldor_app.h"
#include "ui/accueil/vernalis_app.h"
#include "utils/fils.h"
#include "utils/integration_bureau.h"
#include "utils/journal.h"

#include <algorithm>
#include <chrono>

namespace demarrage {

using Horloge = std::chrono::steady_clock;

static const Journal LOG("vernalis.demarrage");
static std::vector<std::string> relance;
static bool a_relancer = false;
static Horloge::time_point debut, precedente;

static void relancer() {
    if (!processus::lancer(relance)) LOG.erreur("Relance du logiciel impossible : %s", {relance.front()});
}

/// A version that dies each time it starts gives way to the one before it.
static bool ceder() {
    if (!maj::echoue_toujours()) return false;
    try {
        // A base that cannot be configured or opened gives null instead of stopping the return to
        // the earlier version.
        const auto db = sans_echec("vernalis.demarrage", std::unique_ptr<DatabaseWorker>(), [] {
            const Connexion base = load_db_config();
            return std::make_unique<DatabaseWorker>(base.moteur, base.params);
        });
        try {
            retour::revenir(db.get());
        } catch (const ErreurMetier&) {  // the base has to stay as the others have it: then this station alone
            // Without a base the attempt was already the one for this station alone, so trying
            // again is useless: the error goes to the outer catch, which logs it and lets this
            // version start.
            if (!db) throw;
            retour::revenir(nullptr);
        }
    } catch (const ErreurMetier& e) {
        LOG.erreur("Cette version ne s'ouvre pas, et ne peut céder la place : %s", {e.what()});
        return false;
    }
    relancer();
    return true;
}

int executer(const Produit& produit, int argc, char** argv) {
    debut = precedente = Horloge::now();
    // Reads ahead on a second thread while startup goes on. The jthread is joined when this
    // function returns, so it must stay a named variable.
    const std::jthread lecture = lancer_fil("programme", [](const std::stop_token&) { processus::lire_d_avance(); });
    chemins::initialiser();
    produit::choisir(produit);
    journal::initialiser(APP_VERSION);
    const auto arguments = processus::arguments(argc, argv);
    if (const auto code = maj::en_administrateur(arguments)) return *code;
    // Must be filled before `ceder`, which may relaunch at once.
    relance = commandes::commande_relance(arguments);
    // A trial run neither cleans up nor gives way to an earlier version.
    const bool essai = std::ranges::find(arguments, "--essai") != arguments.end();
    if (!essai) {
        maj::nettoyer();
        if (ceder()) return 0;
    }
    integration_bureau::nommer_les_bases();
    etape("programme chargé");

    // The first argument that is neither empty nor an option: from "--essai" and "compta.fdb" it
    // keeps "compta.fdb".
    const auto nomme = std::ranges::find_if(arguments, [](const auto& a) { return !a.empty() && !a.starts_with('-'); });
    const std::string fichier = nomme == arguments.end() ? "" : *nomme;
    auto* app = produit::est_caldor() ? new CaldorApp(fichier) : new VernalisApp(fichier);
    if (essai) app->pour_essai();
    wxApp::SetInstance(app);
    int un = 1;  // the toolkit would refuse arguments that it doesn't know
    const int code = wxEntry(un, argv);
    maj::a_demarre();
    // Only after `wxEntry` has returned, so the new copy starts once this one's event loop is
    // over.
    if (a_relancer) relancer();
    return code;
}

void relancer_ensuite() {
    a_relancer = true;
}

void etape(std::string_view nom) {
    // Read once so that both durations end at the same instant: a start at 0, a last step at 1.2 s
    // and now at 1.5 s log 0.300 and 1.500.
    const auto maintenant = Horloge::now();
    const auto secondes = [&](Horloge::time_point depuis) { return std::chrono::duration<double>(maintenant - depuis).count(); };
    LOG.info("Démarrage : %s ; étape=%.3f s ; total=%.3f s", {nom, secondes(precedente), secondes(debut)});
    precedente = maintenant;
}

void etape_affichee(std::string_view nom) {
    struct AuRepos : wxEvtHandler {
        explicit AuRepos(std::string_view n) : nom(n) { wxTheApp->Bind(wxEVT_IDLE, &AuRepos::noter, this); }
        void noter(wxIdleEvent& e) {
            // Lets the other idle handlers see the event too.
            e.Skip();
            etape(nom);
            // Unbinding makes the step count once. The object is then handed to the application
            // for deletion later, since its own method is still running.
            wxTheApp->Unbind(wxEVT_IDLE, &AuRepos::noter, this);
            wxTheApp->ScheduleForDestruction(this);
        }
        // A copy, because the text behind the caller's view may be gone when the idle event comes.
        const std::string nom;
    };
    new AuRepos(nom);
}

void terminer(bool a_nouveau) {
    maj::a_demarre();
    if (a_nouveau) relancer();
    // `_Exit` runs no destructors and no exit handlers, so the log is closed by hand, after
    // `relancer`, which may still write to it.
    journal::fermer();
    std::_Exit(0);
}

}  // namespace demarrage

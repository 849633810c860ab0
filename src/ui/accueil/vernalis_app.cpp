/*
 * Takes the program from its launch to a window ready for work. `OnInit` sets up languages and
 * dialog hooks, then `demarrer` opens the base, brings its schema up to date, identifies the user
 * and hands both to the main window. `ouvrir_base` asks again until a base opens or the user gives
 * up; an error that escapes it ends in `OnInit`, which shows it. The splash screen is shared by
 * all steps: each creates or updates it, and a modal dialog closes it. `essayer` goes through the
 * same stages without login or visible window, and ends the process with a code.
 */
#include "ui/accueil/vernalis_app.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "db/configuration.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "services/droits/identification.h"
#include "services/maj/maj_programmes.h"
#include "services/maj/retour.h"
#include "services/postes/presence.h"
#include "ui/accueil/changement_base.h"
#include "ui/accueil/demarrage.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/recherche_maj.h"
#include "ui/accueil/splash_screen.h"
#include "ui/accueil/taches_demarrage.h"
#include "ui/outils/ecran.h"
#include "ui/outils/messages.h"
#include "utils/fils.h"
#include "utils/integration_bureau.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/log.h>
#include <iostream>

using demarrage::etape;

static const Journal LOG("ui.accueil.vernalis_app");

// Made absolute at once, so that a later change of the current directory cannot alter which file
// is meant. An empty name stays an empty path, which means the configured base.
VernalisApp::VernalisApp(const std::string& fichier)
    : fichier_(fichier.empty() ? std::filesystem::path() : std::filesystem::absolute(fichiers::en_chemin(fichier))) {}

// Destroying the two jthreads asks them to stop and waits for them, so leaving may take as long as
// what they are still doing.
VernalisApp::~VernalisApp() = default;

bool VernalisApp::OnInit() {
    if (journal::niveau_demande() > Journal::DEBOGAGE) wxLog::SetLogLevel(wxLOG_Info);
    langues::initialiser();
    if (!ui::Application::OnInit()) return false;
    ecran::suivre_modales({.ouverte = [](const std::string& titre) { presence().ouvrir_fenetre(titre); },
                           .fermee = [] { presence().fermer_fenetre(); }});
    // Does not return: a trial ends its process there, before the desktop is touched.
    if (essai_) essayer();
    integrer_au_bureau();
    etape("interface initialisée");
    ecran::a_chaque_modale([this](wxDialog*) {
        fermer_splash();  // it would cover the dialog
        maj::attendre();
    });
    try {
        const bool ouvert = demarrer();
        fermer_splash();
        // Runs only once the event loop turns. If `OnInit` gives false there is no loop, and the
        // start is not reported as done.
        CallAfter([] { maj::a_demarre(); });
        return ouvert;
    } catch (const std::exception& e) {
        // The base has closed by now, and the station has left it.
        LOG.exception(Journal::ERREUR, "Démarrage interrompu");
        fermer_splash();
        ui::messageBox(tr("{produit} n'a pas pu s'ouvrir :\n\n{exc}", {{"produit", produit::actuel().nom}, {"exc", e.what()}}),
                       "Démarrage impossible", wxOK | wxICON_ERROR);
        // Tried only if `retour::version()` names a version. False is returned either way, since
        // this process has no window to go on with; the restart comes after it.
        if (!retour::version().empty() && revenir_en_arriere(nullptr, nullptr)) demarrage::relancer_ensuite();
        return false;
    }
}

void VernalisApp::essayer() {
    // Stays a failure until the last step has succeeded, so an exception at any stage gives 1.
    int code = 1;
    try {
        prefs_.emplace();
        auto db = creer_base({Moteur::SQLITE, {{"database", fichiers::en_texte(user_data_path("essai.vnl"))}}});
        ouverture::mettre_a_niveau(*db);
        // `value()` throws when there is no such account, which the catch below turns into a
        // failed trial.
        const Row administrateur = identification::administrateur_sans_mot_de_passe(*db).value();
        composer_espace(ouverture::rejoindre(std::move(db), administrateur));
        code = 0;
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Essai manqué");
        std::cerr << e.what() << std::endl;
    }
    // Ends the process at once, without destructors: neither the unseen window nor a running
    // thread is waited for.
    std::_Exit(code);
}

bool VernalisApp::demarrer() {
    montrer_etape(a_traduire("Connexion à la base de données…"));
    prefs_.emplace();
    auto [db, a_retenir, sans_base] = ouvrir_base();
    // `sans_base` tells the user who chose to work without a base from the one who gave up. For
    // the latter, false ends the program.
    if (!db) return sans_base && ouvrir_sans_base();
    fermer_splash();
    // The first base of a station is its own from now on: who leaves at his first password finds that question again.
    if (a_retenir && !std::filesystem::exists(chemin_db_config())) choix_base::retenir(nullptr, *db), a_retenir = false;
    demarrage::etape_affichee("connexion utilisateur prête");
    const auto utilisateur = ouverture::identifier(nullptr, *db);
    if (!utilisateur) return false;
    maj::reprendre();
    // A base chosen in place of a configured one is kept only now, after the login: who gives up
    // there leaves the former configuration as it was.
    if (a_retenir) choix_base::retenir(nullptr, *db);

    etape("utilisateur connecté");
    montrer_etape(a_traduire("Ouverture de l'espace de travail…"));
    return ouvrir_espace(ouverture::rejoindre(std::move(db), *utilisateur));
}

choix_base::Issue VernalisApp::ouvrir_base() {
    const auto ouvrir = [this] {
        auto db = fichier_.empty() ? ouvrir_base_configuree() : choix_base::ouvrir_fichier(nullptr, fichier_);
        // Null means that a question was abandoned. It becomes an exception, so that it is handled
        // like any other failure to open.
        if (!db)
            throw ErreurMetier(fichier_.empty() ? tr("Le serveur demande un mot de passe pour ouvrir la base.")
                                                : tr("L'ouverture de « {fichier} » a été abandonnée.",
                                                     {{"fichier", fichiers::en_texte(fichier_)}}));
        return db;
    };
    std::string echec;
    bool perimee = false;  // this program, for this base
    const auto noter = [&](const std::exception& e) {
        LOG.exception(Journal::ERREUR, "La base ne s'ouvre pas");
        echec = e.what();
        // True only if the last failure was a base newer than the program; the next question is
        // then asked with that in mind.
        perimee = dynamic_cast<const BasePlusRecente*>(&e);
    };
    try {
        auto db = ouvrir();
        // Inside the try as well: a base that opens but cannot be brought up to date also leads to
        // the choice below.
        mettre_a_niveau(*db);
        // Whose first company came by a shortcut finds it again when he starts the program itself.
        return {.db = std::move(db), .a_retenir = !std::filesystem::exists(chemin_db_config())};
    } catch (const std::exception& e) {
        // A station that knows no base yet is welcomed, not warned.
        if (!fichier_.empty() || std::filesystem::exists(chemin_db_config())) noter(e);
    }
    while (true) {
        // On the first pass `echec` is empty for a station that knows no base yet. `issue` lives
        // for one turn, so a base that failed is released before the next question.
        auto issue = choix_base::resoudre_base_indisponible(nullptr, echec, ouvrir, perimee);
        if (!issue.db) return issue;
        try {
            mettre_a_niveau(*issue.db);
            return issue;
        } catch (const ErreurMetier& e) {
            // Only an `ErreurMetier` brings the question back. Any other exception leaves the loop
            // and stops the start in `OnInit`.
            noter(e);
        }
    }
}

void VernalisApp::mettre_a_niveau(DatabaseWorker& db) {
    etape("connexion base terminée");
    montrer_etape(a_traduire("Mise à jour du schéma…"));
    ouverture::mettre_a_niveau(db);
    maj::reprendre();
    // If a second base is tried, this assignment asks the thread of the first to stop and waits
    // for it before the new one takes its place.
    prechauffage_ = prechauffer_fichier(db);  // while the user types his password
    etape("base à niveau");
}

void VernalisApp::montrer_etape(const char* texte) {
    // A dialog may have closed the splash between two steps, in which case a new one is made.
    if (splash_)
        splash_->set_status(texte);
    else
        splash_ = new SplashScreen(texte);
}

void VernalisApp::fermer_splash() {
    // The pointer is emptied before Destroy, so repeated calls, as from each dialog that opens, do
    // nothing more.
    if (auto* splash = std::exchange(splash_, nullptr)) splash->Destroy();
}

// The thread is kept in a member: a local jthread would be joined at the end of this function and
// hold up the start.
void VernalisApp::integrer_au_bureau() {
    // Beside the start: the desktop's tools may take seconds.
    integration_ = lancer_fil("integration-bureau", [](std::stop_token) { integration_bureau::installer(); });
}

std::unique_ptr<DatabaseWorker> VernalisApp::ouvrir_base_configuree() {
    Connexion connexion = load_db_config();
    // Only an SQLite configuration without a file name gets the default file; a server's
    // parameters are left as they are.
    if (connexion.moteur == Moteur::SQLITE && connexion.params.est_vide("database"))
        connexion.params.mettre("database", "data/vernalis.db");
    return choix_base::ouvrir_connexion(nullptr, connexion);
}

bool VernalisApp::ouvrir_sans_base() {
    auto* fenetre = new MainFrame(nullptr, *prefs_);
    fenetre->Show();
    taches_demarrage::verifier_installation(*fenetre);
    return true;
}

void VernalisApp::composer_espace(BaseRejointe base) {
    // Never shown: the trial only needs the construction to succeed.
    new MainFrame(std::move(base), *prefs_);
}

bool VernalisApp::ouvrir_espace(BaseRejointe base) {
    auto* fenetre = new MainFrame(std::move(base), *prefs_);
    // The keyboard stands where work begins. The first button of the bar takes it as the window comes, and would show it.
    fenetre->Bind(wxEVT_ACTIVATE, [fenetre, premiere = true](wxActivateEvent& e) mutable {
        e.Skip();
        // The order of the tests counts: losing activation does not use up `premiere`. The first
        // real activation moves the focus, and later ones leave it where the user put it.
        if (!e.GetActive() || !std::exchange(premiere, false)) return;
        if (wxWindow* ecran = fenetre->ecran()) ecran->SetFocus();
    });
    // Comes after the Bind, or the first activation could pass unheard.
    fenetre->Show();
    etape("fenêtre principale construite");
    demarrage::etape_affichee("fenêtre principale prête");
    taches_demarrage::programmer(*fenetre);
    return true;
}

#ifdef __WXOSX__
void VernalisApp::MacOpenFiles(const wxArrayString& fichiers) {
    // Null while another window is on top or none is open yet; the request is then dropped.
    auto* fenetre = dynamic_cast<MainFrame*>(GetTopWindow());
    if (!fenetre || fichiers.empty()) return;
    try {
        // Of several files only the first is opened.
        changement_base::ouvrir_fichier(*fenetre, fichiers::en_chemin(en_utf8(fichiers[0])));
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), "Base de données", wxOK | wxICON_ERROR, fenetre);
    }
}
#endif

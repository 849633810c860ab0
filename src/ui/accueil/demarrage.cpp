#include "ui/accueil/demarrage.h"

#include "base/processus.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "config/version.h"
#include "services/maj/maj_service.h"
#include "services/postes/commandes.h"
#include "ui/accueil/caldor_app.h"
#include "ui/accueil/vernalis_app.h"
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

int executer(const Produit& produit, int argc, char** argv) {
    debut = precedente = Horloge::now();
    chemins::initialiser();
    produit::choisir(produit);
    journal::initialiser(APP_VERSION);
    const auto arguments = processus::arguments(argc, argv);
    relance = commandes::commande_relance(arguments);
    maj::nettoyer();
    integration_bureau::nommer_les_bases();
    etape("programme chargé");

    const auto nomme = std::ranges::find_if(arguments, [](const auto& a) { return !a.empty() && !a.starts_with('-'); });
    const std::string fichier = nomme == arguments.end() ? "" : *nomme;
    wxApp::SetInstance(produit::est_caldor() ? new CaldorApp(fichier) : new VernalisApp(fichier));
    int un = 1;  // the toolkit would refuse arguments that it doesn't know
    const int code = wxEntry(un, argv);
    if (a_relancer) relancer();
    return code;
}

void relancer_ensuite() {
    a_relancer = true;
}

void etape(std::string_view nom) {
    const auto maintenant = Horloge::now();
    const auto secondes = [&](Horloge::time_point depuis) { return std::chrono::duration<double>(maintenant - depuis).count(); };
    LOG.info("Démarrage : %s ; étape=%.3f s ; total=%.3f s", {nom, secondes(precedente), secondes(debut)});
    precedente = maintenant;
}

void etape_affichee(std::string_view nom) {
    struct AuRepos : wxEvtHandler {
        explicit AuRepos(std::string_view n) : nom(n) { wxTheApp->Bind(wxEVT_IDLE, &AuRepos::noter, this); }
        void noter(wxIdleEvent& e) {
            e.Skip();
            etape(nom);
            wxTheApp->Unbind(wxEVT_IDLE, &AuRepos::noter, this);
            wxTheApp->ScheduleForDestruction(this);
        }
        const std::string nom;
    };
    new AuRepos(nom);
}

void terminer(bool a_nouveau) {
    if (a_nouveau) relancer();
    journal::fermer();
    std::_Exit(0);
}

}  // namespace demarrage

/*
 * Lists, starts, stops and restarts the Firebird services of this station through the
 * GestionnaireServices of the platform, chosen at compile time in ici(). A new manager is made for
 * each call, so no state is kept between calls. The queries go through sans_echec and give an
 * empty result on failure, while starting and stopping share agir, which sends the request and
 * then polls until the state is reached.
 */
#include "services/donnees/firebird_service.h"

#include "base/fichiers.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <thread>

namespace fs = std::filesystem;
using Acte = GestionnaireServices::Acte;

namespace firebird_service {
namespace {

constexpr std::chrono::milliseconds ATTENTE{20'000}, PAUSE{250};

std::unique_ptr<GestionnaireServices> ici() {
#if defined(_WIN32)
    return gestionnaire_windows(Systeme::reel());
#elif defined(__APPLE__)
    return gestionnaire_launchd(Systeme::reel());
#else
    return gestionnaire_systemd(Systeme::reel());
#endif
}

// A command that succeeds may only mean that the request was accepted, so the state is polled
// every 250 ms for up to 20 s. The time spent at the prompt for rights isn't counted, as the clock
// starts after it.
IssueCommande agir(Acte acte, const std::string& nom) {
    const auto gestionnaire = ici();
    const IssueCommande issue = gestionnaire->agir(acte, nom);
    if (!issue.reussie) return issue;
    const std::string attendu = acte == Acte::DEMARRER ? "RUNNING" : "STOPPED";
    const auto fin = std::chrono::steady_clock::now() + ATTENTE;
    // A state that can't be read is empty and counts as not reached yet.
    while (gestionnaire->etat(nom) != attendu) {
        if (std::chrono::steady_clock::now() > fin)
            return {false, acte == Acte::DEMARRER ? tr("Le service n'a pas atteint l'état DÉMARRÉ dans le délai imparti.")
                                                  : tr("Le service n'a pas atteint l'état ARRÊTÉ dans le délai imparti.")};
        std::this_thread::sleep_for(PAUSE);
    }
    return issue;
}

}  // namespace

std::vector<ServiceSysteme> list_services() {
    return sans_echec("services.donnees", std::vector<ServiceSysteme>(), [] { return ici()->lister(); });
}

std::string service_state(const std::string& nom) {
    return sans_echec("services.donnees", std::string(), [&] { return ici()->etat(nom); });
}

IssueCommande start_service(const std::string& nom) {
    return agir(Acte::DEMARRER, nom);
}

IssueCommande stop_service(const std::string& nom) {
    return agir(Acte::ARRETER, nom);
}

IssueCommande restart_service(const std::string& nom) {
    const IssueCommande arret = stop_service(nom);
    // A stop that fails doesn't matter if the service is stopped anyway, for instance because it
    // wasn't running.
    if (!arret.reussie && service_state(nom) != "STOPPED")
        return {false, tr("Arrêt impossible : {msg_stop}", {{"msg_stop", arret.message}})};
    const IssueCommande depart = start_service(nom);
    return {depart.reussie,
            tr("Arrêt : {msg_stop} — Démarrage : {msg_start}", {{"msg_stop", arret.message}, {"msg_start", depart.message}})};
}

IssueCommande lancer_script(const fs::path& script, bool eleve, std::chrono::seconds delai) {
    return ici()->lancer_script(fichiers::en_texte(script), eleve, delai);
}

std::vector<fs::path> service_dirs() {
    std::vector<fs::path> dossiers;
    for (const auto& service : list_services()) {
        const std::string& e = service.executable;
        const bool cite = e.starts_with('"');
        // The text may be quoted and followed by arguments. For "/opt/fb/bin/firebird" -d with its
        // quotes, cite is 1 and the closing quote is at 21, so 20 characters from 1 are taken and
        // the folder is /opt/fb/bin. Without quotes the path ends at the first blank, or at the
        // end if there is none.
        const fs::path dossier = fichiers::en_chemin(e.substr(cite, e.find(cite ? '"' : ' ', cite) - cite)).parent_path();
        std::error_code ignoree;
        // Services without a known program give an empty folder and are skipped; two that share a
        // program add it once.
        if (!dossier.empty() && fs::exists(dossier, ignoree) &&
            std::find(dossiers.begin(), dossiers.end(), dossier) == dossiers.end())
            dossiers.push_back(dossier);
    }
    return dossiers;
}

std::string libelle_gestionnaire() {
    return tr(ici()->libelle());
}

std::string libelle_elevation() {
    return tr(ici()->libelle_elevation());
}

}  // namespace firebird_service

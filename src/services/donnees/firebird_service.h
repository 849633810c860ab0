#pragma once
// The Firebird services of this station: which there are, and starting and stopping them. Only a base shared by several
// stations needs one. Nothing here fails with an exception; acts ask the user for administrator's rights.

#include "services/donnees/gestionnaire_services.h"

namespace firebird_service {

std::vector<ServiceSysteme> list_services();
/// "RUNNING", "STOPPED" …; empty when it can't be read.
std::string service_state(const std::string& nom);

/// They wait until the service is where it was asked to be.
IssueCommande start_service(const std::string& nom);
IssueCommande stop_service(const std::string& nom);
/// Asks for the rights twice.
IssueCommande restart_service(const std::string& nom);

/// Runs a script of the system's shell. Its exit code tells which step failed; there is none when the user refused.
IssueCommande lancer_script(const std::filesystem::path& script, bool eleve = true,
                            std::chrono::seconds delai = std::chrono::seconds(180));

/// The folders of the services' programs.
std::vector<std::filesystem::path> service_dirs();

/// For labels: "services systemd", "le mot de passe administrateur (pkexec)".
std::string libelle_gestionnaire();
std::string libelle_elevation();

}  // namespace firebird_service

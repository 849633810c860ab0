#pragma once
// The folder in which the Firebird server of this station keeps its bases. With it, a base named "SOCIETE2027.fdb" is
// created there and found under that name from every station; the server refuses files that lie elsewhere.
//
// It is a line of the server's own `firebird.conf`: DatabaseAccess = Restrict <folder>. Changing it restarts the service,
// with administrator's rights that the user is asked for once.

#include "db/database_worker.h"

#include <filesystem>

namespace firebird_dossier_bases {

enum class Acces { FULL, NONE, RESTRICT };

struct EtatServeur {
    std::filesystem::path conf = {};  // empty when this station has no server
    Acces mode = Acces::FULL;
    std::vector<std::string> dossiers = {};  // that it allows
    /// Where a base named without a path is created; empty when no folder is set.
    std::string dossier() const { return mode == Acces::RESTRICT && !dossiers.empty() ? dossiers.front() : std::string(); }
};

/// Never fails.
EtatServeur etat_serveur_local();

/// Why a folder can't be written into `firebird.conf`; empty when it can. It need not exist yet.
std::string motif_dossier_refuse(std::string_view dossier);

struct Issue {
    bool reussie = false;
    std::string message;
};
/// Creates the folder, sets it, and restarts the service, which cuts every connection to the server.
Issue appliquer_dossier_bases(std::string_view dossier, const std::filesystem::path& conf);

/// The server of this station serves this base: restarting it cuts our own connection.
bool base_sur_serveur_local(const DatabaseWorker* db);

// The text of a `firebird.conf` -------------------------------------------------------------------------------

EtatServeur lire_acces(std::string_view texte);
/// The same text with `dossier` as the first folder, and those already allowed after it.
std::string texte_avec_dossier(std::string_view texte, std::string_view dossier);

struct Reglage {
    std::string dossier;               // of the bases
    std::string conf, copie, nouveau;  // the server's file, where the original is kept, and the text that replaces it
    std::string service;               // to restart; empty when there is none
};
/// What is run with administrator's rights, for "windows", "macos" or "linux".
std::string script(const Reglage& reglage, std::string_view plateforme);

}  // namespace firebird_dossier_bases

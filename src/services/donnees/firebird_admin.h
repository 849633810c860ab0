#pragma once
// Saving, restoring and checking a Firebird base, with the engine of this process for a base of this station and with the
// tools of Firebird (`gbak`, `gfix`) for one on a server. A backup is always a file of this station.
//
// `params` are the values of the connection. Nothing throws: reports are ready to show. Each call takes as long as its work.

#include "db/database_worker.h"
#include "db/firebird_services.h"

#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>

namespace firebird_admin {

using Rapport = firebird_services::Rapport;

/// The base may be in use. A file of that name is replaced once the backup is complete.
Rapport backup(const Row& params, const std::filesystem::path& vers, bool structure_seule = false);

/// Makes the base `vers`, on the same server, from a backup. A base of that name is replaced if `remplacer` says so, and
/// stays as it was until the backup was restored whole beside it, and proved to hold the data of a company.
Rapport restore(const Row& params, const std::filesystem::path& depuis, const std::string& vers, bool remplacer = true);

/// Restores a backup into a base of its own beside that of `params`, hands it over to be looked at, and drops it. What
/// `regarder` throws goes through.
Rapport essayer(const Row& params, const std::filesystem::path& depuis, const std::function<void(DatabaseWorker&)>& regarder);

/// Looks for damage. On a server every station has to be away from the base.
Rapport validate(const Row& params);

struct Informations {
    std::vector<std::pair<std::string, std::string>> lignes;  // label and value, in the order to show them
    std::string erreur;                                       // why there are no more
};
Informations server_info(const Row& params);
std::string libelle_mode(const Row& params);

/// "12.5 Mo"; says so when the file is out of reach of this station.
std::string fdb_size(const Row& params);

/// The path of a tool of Firebird; empty when this station has none.
std::filesystem::path find_tool(std::string_view nom);

}  // namespace firebird_admin

#pragma once
// Images and documents that no article names any more: it was deleted, or another file took their place. They are put aside,
// never deleted: another base, such as a copy of this one, may keep its files in the same folder.

#include "db/database_worker.h"

#include <filesystem>

namespace fichiers_orphelins {

/// So long after it came, a file may belong to a sheet that is not saved yet.
inline constexpr std::chrono::hours DELAI{1};

struct Fichier {
    std::filesystem::path chemin;
    bool image = false;
    std::uintmax_t octets = 0;
    std::string date = {};  // of its last change
};
/// Images first, then documents, by name.
std::vector<Fichier> chercher(DatabaseWorker& db,
                              std::filesystem::file_time_type quand = std::filesystem::file_time_type::clock::now());

/// Moves a file into a folder of the day beside it.
void mettre_de_cote(const std::filesystem::path& fichier);

/// Moves those that still are orphans so. Gives how many went. Refused to who may not change
/// articles.
std::size_t ecarter(DatabaseWorker& db, const std::vector<Fichier>& liste);

}  // namespace fichiers_orphelins

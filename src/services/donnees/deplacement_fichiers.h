#pragma once
// Moves the company's files (photos, documents, receipts, logo) when their folder is chosen anew. They are copied first, the
// setting follows, and the old place is emptied last: whatever fails, each file is still where the setting says.

#include "services/societe/fichiers_societe.h"

namespace deplacement_fichiers {

struct Plan {
    std::filesystem::path source, destination;
    bool identique = false;  // one folder under two names
    std::int64_t fichiers = 0;
    std::uintmax_t poids = 0;  // bytes
};
/// `repertoire` is the setting as the user left it.
Plan preparer(DatabaseWorker& db, const std::string& repertoire);

struct Rapport {
    std::filesystem::path source, destination;
    std::int64_t deplaces = 0;
    std::vector<std::filesystem::path> restes;  // copied, but their old file could not be deleted
};
/// Needs the right to change the company's settings. Throws an ErreurMetier when the new place can't take the files, with
/// nothing changed.
Rapport changer(DatabaseWorker& db, const std::string& repertoire);

}  // namespace deplacement_fichiers

#pragma once
// The ways to a base: making one, opening one, and what the start offers when the configured one does not open.
//
// Each gives an open connection, or null when the user gave up, and throws an ErreurMetier that says why it failed. The
// base that is made or opened here becomes the one of the station, but for `ouvrir_fichier`.

#include "db/database_worker.h"

#include <filesystem>

class wxWindow;

namespace choix_base {

std::unique_ptr<DatabaseWorker> creer(wxWindow* parent);
std::unique_ptr<DatabaseWorker> ouvrir(wxWindow* parent);
/// A data file that the user double-clicked, or named on the command line.
std::unique_ptr<DatabaseWorker> ouvrir_fichier(wxWindow* parent, const std::filesystem::path& chemin);

struct Issue {
    std::unique_ptr<DatabaseWorker> db = {};
    bool sans_base = false;  // the user goes on without one; with neither, he quits
};
/// Offers every way out until one leads somewhere. `message` says what failed, and is empty on a station that knows no
/// base yet; `reessayer` opens the configured base again.
Issue resoudre_base_indisponible(wxWindow* parent, std::string message,
                                 const std::function<std::unique_ptr<DatabaseWorker>()>& reessayer);

}  // namespace choix_base

#pragma once
// The ways to a base: making one, opening one, and what the start offers when the configured one does not open.
//
// Each gives an open connection, or null when the user gave up, and throws an ErreurMetier that says why it failed. The
// password of a server is asked when it is not known. What `creer` and `ouvrir` give becomes the base of the station once
// somebody has logged in to it: whoever called them then calls `retenir`.

#include "db/configuration.h"

#include <filesystem>
#include <functional>

class wxWindow;

namespace choix_base {

std::unique_ptr<DatabaseWorker> creer(wxWindow* parent);
std::unique_ptr<DatabaseWorker> ouvrir(wxWindow* parent);
/// A data file that the user double-clicked, or named on the command line.
std::unique_ptr<DatabaseWorker> ouvrir_fichier(wxWindow* parent, const std::filesystem::path& chemin);
/// The base that the station knows.
std::unique_ptr<DatabaseWorker> ouvrir_connexion(wxWindow* parent, const Connexion& connexion);

/// The next start opens this base. One that can't be recorded serves all the same, and the user is told.
void retenir(wxWindow* parent, const DatabaseWorker& db);

struct Issue {
    std::unique_ptr<DatabaseWorker> db = {};
    bool a_retenir = false;  // another one than the station knew
    bool sans_base = false;  // the user goes on without one; with neither, he quits
};
/// Offers every way out until one leads somewhere. `message` says what failed, and is empty on a station that knows no
/// base yet; `reessayer` opens the configured base again. `perimee`: the base wants a newer program than this one.
Issue resoudre_base_indisponible(wxWindow* parent, std::string message,
                                 const std::function<std::unique_ptr<DatabaseWorker>()>& reessayer, bool perimee = false);

}  // namespace choix_base

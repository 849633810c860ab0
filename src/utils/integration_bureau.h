#pragma once
// Makes the desktop know the program: its icon in the menus, and a double-click on a data file (`.vnl`) that opens it. All
// is written in the user's own space, and only when it differs from what is there.

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

namespace integration_bureau {

/// What this system needs, for the packaged program alone. Never fails: without it only the icon is missing. May wait for
/// the desktop's own tools.
void installer();

/// Windows' list of programs shows the version that its installer left there: tells it that another one has come to this place.
void annoncer_version(const std::filesystem::path& executable, const std::string& version);

/// Before the toolkit starts. On Linux a file dialog opens each file whose type its name doesn't tell, to look inside; of a base
/// that is open here, closing it would drop the locks of the whole program.
void nommer_les_bases();

// Linux: a launcher and the type of the data files ------------------------------------------------------------

std::string contenu_lanceur(const std::filesystem::path& executable, const std::string& icone);
/// Gives the path of the launcher. Throws when something can't be written.
std::filesystem::path installer_lanceur(const std::filesystem::path& executable, const std::filesystem::path& icone_embarquee);

// Windows: the association of the data files -------------------------------------------------------------------

/// Keys under HKEY_CURRENT_USER, each with its default value.
std::vector<std::pair<std::string, std::string>> cles_registre(const std::filesystem::path& executable);

}  // namespace integration_bureau

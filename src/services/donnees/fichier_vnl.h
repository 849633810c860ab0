#pragma once
// The data file that a user double-clicks, `.vnl`: a base of this station, or a shortcut to one that is elsewhere. Its
// content tells which, whatever its name. A shortcut never holds a password: it is made to be copied and sent.

#include "db/configuration.h"

namespace fichier_vnl {

inline constexpr const char* EXTENSION = ".vnl";

/// What to open, without a password. Throws an ErreurMetier for a file that is neither a base nor a shortcut.
Connexion lire(const std::filesystem::path& chemin);

/// Writes a shortcut, and gives its path, whose extension is added. Never over a base.
std::filesystem::path ecrire_raccourci(std::filesystem::path chemin, const Connexion& connexion);

}  // namespace fichier_vnl

#pragma once
// Passwords that the station remembers (servers, mail accounts), each under a key of its own, in the credential
// store of the user's session. What no store takes, on a machine without a desktop for one, lies in
// `config/connexions.ini`, which its owner alone can read.

#include <string>

namespace trousseau {

/// Empty when unknown. Never fails.
std::string lire(const std::string& cle);
/// An empty one is forgotten. Throws std::filesystem::filesystem_error when it can be kept nowhere.
void retenir(const std::string& cle, const std::string& mot_de_passe);

}  // namespace trousseau

#pragma once
// Passwords that the station remembers (servers, mail accounts, the login of a user), each under a key of its own, in the
// credential store of the user's session. Where there is no store they last as long as the program: they are never written
// into a file.

#include <string>

namespace trousseau {

/// Empty when unknown. Never fails.
std::string lire(const std::string& cle);
/// An empty one is forgotten. Never fails.
void retenir(const std::string& cle, const std::string& mot_de_passe);

}  // namespace trousseau

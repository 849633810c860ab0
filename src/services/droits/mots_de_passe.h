#pragma once
// Passwords are stored as salted hashes: "pbkdf2_sha256$200000$<salt>$<key>". Old bases hold bare SHA-256 digests,
// which still open the door and are replaced at the next login.

#include <string>
#include <string_view>

/// What `utilisateurs.mot_de_passe_hash` keeps; another salt, so another text, each time.
std::string hash_password(std::string_view mot_de_passe);
/// An empty or damaged stored text matches no password.
bool verify_password(std::string_view mot_de_passe, std::string_view stocke);
/// True when the stored text must be made anew once its password is known.
bool password_needs_rehash(std::string_view stocke);

#pragma once
// Who the login window expects: the last login that asked to be remembered, in `config/user.ini`, and his password in each
// company, in the station's credential store. One login at a time.

#include <string>

struct SessionRetenue {
    std::string login = {}, mot_de_passe = {};
};

/// `base` is the key of the company's connection. Never fails: what can't be read is empty.
SessionRetenue lire_session_retenue(const std::string& base);
/// Takes the place of the former one; an empty one forgets it. Throws when the file can't be written.
void retenir_session(const std::string& base, const SessionRetenue& session);

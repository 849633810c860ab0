#pragma once
// Who the login window expects: the last login that asked to be remembered, in `config/user.ini`, and his password, in
// the station's credential store. One at a time.

#include <string>

struct SessionRetenue {
    std::string login = {}, mot_de_passe = {};
};

/// Never fails: what can't be read is empty.
SessionRetenue lire_session_retenue();
/// Takes the place of the former one; an empty one forgets it. Throws when the file can't be written.
void retenir_session(const SessionRetenue& session);

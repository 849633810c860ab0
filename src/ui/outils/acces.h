#pragma once
// What the user at work may do, as the screens ask it. The program connects this to the rights session; until
// then nothing is refused and nobody is named.

#include "base/row.h"

#include <functional>
#include <string>
#include <string_view>

struct Acces {
    /// May he do `permission` (LIST, VIEW, CREATE, UPDATE, DELETE) on this table, for a record that `proprietaire` made?
    std::function<bool(std::string_view ressource, std::string_view permission, std::string_view proprietaire)> can =
        [](auto, auto, auto) { return true; };
    std::function<std::string()> login = [] { return std::string(); };
};

inline Acces& acces() {
    static Acces objet;
    return objet;
}

/// Who made a record; empty where the table does not keep it.
inline std::string owner_login_of(const Row& fiche) {
    return fiche.texte("createur_login");
}

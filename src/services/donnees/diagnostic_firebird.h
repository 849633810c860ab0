#pragma once
// Why a Firebird base does not open, in words that say what to check. The engine's own message always follows them.

#include "db/database_worker.h"

#include <exception>
#include <string>

namespace diagnostic_firebird {

enum class Echec {
    FICHIER_ABSENT,  // or a name that the server does not know
    ACCES_FICHIER,   // not allowed to this user, or to the server's account
    IDENTIFIANTS,
    RESEAU,
    PAS_UNE_BASE,
    VERSION_BASE,
    BASE_OCCUPEE,
    BASE_ARRETEE,
    DROITS,
    EMPLACEMENT,  // the server's settings forbid bases there
    AUTRE,
};
Echec nature(const std::exception& erreur);

/// `params` are the values that were tried.
std::string expliquer(const std::exception& erreur, const Row& params);

struct Essai {
    bool reussi = false;
    std::string message;
};
/// Tries the values of a form, and keeps nothing: whether this base opens, or could be created.
Essai tester(const Row& params, bool creation = false);
/// Why the server's port does not answer; empty when it does.
std::string verifier_port(const Row& params, std::chrono::seconds delai = std::chrono::seconds(5));

}  // namespace diagnostic_firebird

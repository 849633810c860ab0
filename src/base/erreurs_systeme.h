#pragma once
// Why the system refused something, in the language of its user.

#include <string>
#include <system_error>

/// For people: `message()` speaks English on Windows, or in letters that are not ours.
std::string en_mots(const std::error_code& erreur);

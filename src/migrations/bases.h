#pragma once
// Bases as files: creating one with its schema, telling whether a file or connection is one of ours, and reading
// ahead what the first screens will ask for.

#include "db/configuration.h"

#include <chrono>
#include <optional>
#include <thread>

/// Creates a base with the whole schema and opens it. An SQLite file replaces one of the same name only once it is
/// complete, and never one that is open somewhere; Firebird and MySQL refuse a name that is taken.
std::unique_ptr<DatabaseWorker> creer_base(const Connexion& connexion);

/// What a user does about a damaged base; the engine's own words come last.
std::string abimee(const std::string& detail);

/// The first bytes of a file that may be an open base. Throws std::system_error.
std::string lire_debut(const std::filesystem::path& chemin, std::size_t octets);
/// Nothing when it is a base of this program, else why not, ready to show. Damage is looked for as long as `patience` lasts:
/// some hundred megabytes a second.
std::optional<std::string> verifier_base_sqlite(const std::filesystem::path& chemin,
                                                std::chrono::milliseconds patience = std::chrono::seconds(5));
/// The same for a copy that is to take the place of a base: read whole, wherever it lies, and of a version known here.
std::optional<std::string> verifier_copie_sqlite(const std::filesystem::path& chemin);
/// Of Firebird or MySQL.
std::optional<std::string> verifier_base_serveur(DatabaseWorker& db);
/// The same for a base that was restored on trial: a company's, with its data, of a version known here.
std::optional<std::string> verifier_copie_firebird(DatabaseWorker& db);

/// Reads an SQLite file in the background, so that the first queries of the day don't wait for a cold disk; of a large one, what
/// the memory of a small PC holds. Stops when the returned thread goes; there is none for a server.
std::jthread prechauffer_fichier(const DatabaseWorker& db);

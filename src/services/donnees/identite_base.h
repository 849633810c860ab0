#pragma once
// Whose data a base or its backup holds, and how far they go: what its owner must know before one takes the place of the
// other.

#include "db/configuration.h"

#include <filesystem>

namespace identite_base {

struct Identite {
    std::string societe;      // empty while the company has no name
    std::string derniere;     // when its last document was written
    std::int64_t pieces = 0;  // documents and tickets
};
Identite lire(DatabaseWorker& db);
std::string lire_nom(DatabaseWorker& db);

/// What tells a company from all others: two shops of one owner bear one name.
struct Societe {
    std::string nom, creee_le;
};
/// On a connection of its own.
Societe lire_societe(const Connexion& base);
/// Of an SQLite file. Throws when it is none, or can't be read.
Societe lire_societe(const std::filesystem::path& copie);
/// An SQLite file, opened as a file. Throws an ErreurMetier when it can't be read.
Identite lire(const std::filesystem::path& copie);

/// The documents and tickets written after that moment.
std::int64_t pieces_depuis(DatabaseWorker& db, const std::string& instant);

/// When a backup was made, "YYYY-MM-DD HH:MM:SS": as its name says, else the date of the file.
std::string date_sauvegarde(const std::filesystem::path& copie);

/// Whether an SQLite file is a backup that still bears its name, and not a base that people work in.
bool est_une_sauvegarde(const std::filesystem::path& fichier);

}  // namespace identite_base

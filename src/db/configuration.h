#pragma once
// The base that the station opens: `config/db.config`, one section with the engine and its connection values.
// Passwords of servers lie in the credential store, not in the file; one that a user wrote there still serves.

#include "db/database_worker.h"

#include <filesystem>

/// Everything that opens a base: `DatabaseWorker(c.moteur, c.params)`.
struct Connexion {
    Moteur moteur = Moteur::SQLITE;
    Row params = {};  // database, host, port, user, password, mode, role, charset, connect_timeout

    /// A server checks passwords; SQLite and embedded Firebird open a file of this station.
    bool est_serveur() const;
    /// What names the connection wherever its password is kept: "FIREBIRD|localhost|3050|vernalis|SYSDBA".
    std::string cle() const;
};

std::filesystem::path chemin_db_config();
/// Throws when the file is missing, unreadable or names no known engine: the message is ready to show.
Connexion load_db_config(const std::filesystem::path& chemin = chemin_db_config());
/// The configured engine; SQLite when there is none.
Moteur moteur_configure();
/// Replaces the file, which also shows a user how the other engines are configured.
void ecrire_db_config(const Connexion& connexion);

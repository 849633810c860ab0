#pragma once
// An SQLite base as a file: looked at, copied whole and replaced whole, without being set up as one of ours, as a
// `DatabaseWorker` does. This program and others may work on it all the while.

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <vector>

struct sqlite3;

class FichierSqlite {
public:
    struct Erreur : std::runtime_error {
        explicit Erreur(sqlite3* base);
        explicit Erreur(int code);
        /// In the words of a user where there are better ones than the engine's.
        std::string expliquer() const;
        bool disque_plein() const;
        /// Another connection holds it.
        bool occupee() const;
        const int code, systeme;
    };
    enum Acces {
        REGARDER,  // as its users have it; leaves their journal where it is
        LIRE,      // from a disk that can't be written too
        ECRIRE,
        CREER,  // for a copy that isn't on show yet: a power cut spoils it
    };

    explicit FichierSqlite(const std::filesystem::path& chemin, Acces acces = REGARDER);
    ~FichierSqlite();
    FichierSqlite(const FichierSqlite&) = delete;
    FichierSqlite& operator=(const FichierSqlite&) = delete;

    /// The first column of every row; those that came within `patience`, when it is given, and before `arret` is asked for.
    std::vector<std::string> lire(const std::string& sql, std::chrono::milliseconds patience = {},
                                  const std::stop_token& arret = {});
    /// A part of the file as it lies on the disk; false past its end.
    bool lire_octets(std::vector<char>& tampon, std::int64_t position);

    /// Takes the content of another base, as it is at one moment, in the place of its own. One transaction: an error, or
    /// `arret`, leaves it as it was, and other connections see the whole of one or the other. False when it was stopped.
    bool reprendre(FichierSqlite& autre, const std::stop_token& arret = {});

private:
    sqlite3* base_ = nullptr;
};

/// A text inside a statement, with its quotes.
std::string citer_sqlite(std::string_view texte);

#pragma once
// What the installer was told: alone or on a network, which engine, where the server is. It leaves its answers in
// `config/installation.ini`, which the program only reads: they guide the first start, until the station has a base.

#include "base/row.h"

#include <filesystem>
#include <optional>
#include <string>

struct Installation {
    /// Alone, with a base on this station; or on a network, around one Firebird server.
    enum Type { MONOPOSTE, SERVEUR, CLIENT };
    enum ServeurFirebird { NON_PROPOSE, INSTALLE, ECHEC, ANNULE, EXISTANT };

    Type type = MONOPOSTE;
    bool firebird = false;  // always on a network: stations don't share an SQLite file
    std::string hote = {};  // of a client's server
    int port = 3050;
    std::string base = {};  // on the server, as it names it
    std::string langue = {};
    ServeurFirebird serveur = NON_PROPOSE;  // what became of the server that the installer offered
    std::string dossier_bases = {};         // where that server keeps its bases

    bool en_reseau() const { return type != MONOPOSTE; }
    /// The values that the Firebird window starts with.
    Row params_firebird() const;

    /// Nothing when there was no installer, or its file can't be read.
    static std::optional<Installation> lire();
    static std::optional<Installation> lire(const std::filesystem::path& fichier);
};

#pragma once
// The HTTPS server of the gateway. One thread speaks with all connections, another works their requests off, one after the other:
// a phone that is slow, or silent, holds up no other.
//
//     Serveur serveur({.hote = "0.0.0.0", .port = 47443, .certificat = …}, [](const Requete& r) { return routeur.traiter(r); });

#include "passerelle/requete.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

class Serveur {
public:
    static constexpr std::size_t CORPS_MAX = 16 << 20;  // bytes of a request
    static constexpr int CONNEXIONS_MAX = 64;

    struct Options {
        std::string hote = "0.0.0.0";
        std::uint16_t port = 0;                      // 0: any that is free
        std::filesystem::path certificat, cle = {};  // without them it speaks plain HTTP
        std::vector<std::string> origines = {};      // of web pages that may ask
    };
    /// Listens at once. Throws std::exception: a port that is taken, a certificate without its key.
    Serveur(Options options, std::function<Reponse(const Requete&)> traiter);
    /// Takes nothing new, ends the request at work and those that wait, and closes.
    ~Serveur();

    std::uint16_t port() const;

private:
    struct Interne;
    std::unique_ptr<Interne> interne_;
};

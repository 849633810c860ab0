#pragma once
// The HTTPS server of the gateway. One thread speaks with all connections, another works their requests off, one after the other:
// a phone that is slow, or silent, holds up no other.
//
// Anybody on the shop's Wi-Fi may knock. Who has shown no paired phone sends little, has little time, and is the first to be closed
// when there are too many.
//
//     Serveur serveur({.hote = "0.0.0.0", .port = 47443, .certificat = …}, {.refuser_appareil = …, .traiter = …});

#include "passerelle/requete.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

class Serveur {
public:
    static constexpr std::size_t CORPS_MAX = 16 << 20;  // bytes of a request
    static constexpr std::size_t CORPS_INCONNU_MAX = 8 << 10;  // of one without a paired phone
    static constexpr std::size_t CONNEXIONS_MAX = 64;
    static constexpr std::size_t INCONNUES_MAX = 8;  // of one address, that have shown no paired phone

    struct Options {
        std::string hote = "0.0.0.0";
        std::uint16_t port = 0;                      // 0: any that is free
        std::filesystem::path certificat, cle = {};  // without them it speaks plain HTTP
        std::vector<std::string> origines = {};      // of web pages that may ask
    };
    /// What answers, one question at a time, on another thread than that of the connections.
    struct Metier {
        /// Asked with the headers alone: the refusal of who has no paired phone.
        std::function<std::optional<Reponse>(const Requete& tete)> refuser_appareil;
        std::function<Reponse(const Requete&)> traiter;
    };
    /// Listens at once. Throws std::exception: a port that is taken, a certificate without its key.
    Serveur(Options options, Metier metier);
    /// Takes nothing new, ends the request at work and those that wait, and closes.
    ~Serveur();

    std::uint16_t port() const;

private:
    struct Interne;
    std::unique_ptr<Interne> interne_;
};

#pragma once
// The HTTPS server of the gateway. One thread speaks with all connections, others work their requests off in turns, phone after
// phone (`guichet.h`): one that is slow, silent, or never has enough holds up no other.
//
// Anybody on the shop's Wi-Fi may knock. Who has shown no paired phone sends little, has little time, and is the first to be
// closed when there are too many.
//
//     Serveur serveur({.hote = "0.0.0.0", .port = 47443, .certificat = …}, {.refuser_appareil = …, .voie = …, .traiter = …});

#include "passerelle/requete.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

class Serveur {
public:
    static constexpr std::size_t CORPS_MAX = 16 << 20;         // bytes of a request
    static constexpr std::size_t CORPS_INCONNU_MAX = 8 << 10;  // of one without a paired phone
    static constexpr std::size_t CONNEXIONS_MAX = 64;
    static constexpr std::size_t LECTEURS = 3;  // requests that don't write, at work at the same time
    static constexpr std::size_t A_CHACUN = 8;  // of a phone, and of an address that has shown none

    struct Options {
        std::string hote = "0.0.0.0";
        std::uint16_t port = 0;                      // 0: any that is free
        std::filesystem::path certificat, cle = {};  // without them it speaks plain HTTP
        std::vector<std::string> origines = {};      // of web pages that may ask
    };
    /// What answers, on other threads than that of the connections: one request at a time that writes, one that shows a password,
    /// and two that read.
    struct Metier {
        /// Asked with the headers alone: the refusal of who has no paired phone.
        std::function<std::optional<Reponse>(const Requete& tete)> refuser_appareil;
        std::function<Voie(const Requete&)> voie;
        std::function<Reponse(const Requete&)> traiter;
        /// After something large, once it is calm again: gives memory back, on the thread of those who read or write.
        std::function<void(Voie)> alleger = [](Voie) {};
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

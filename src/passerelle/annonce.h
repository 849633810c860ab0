#pragma once
// Makes the gateway known on the local network, so that phones list it: multicast DNS with service discovery (RFC 6762 and 6763),
// for this one service. Where a network filters it, people type the address.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class Annonce {
public:
    using Entrees = std::vector<std::pair<std::string, std::string>>;

    static constexpr const char* SERVICE = "_vernalis._tcp.local";
    static constexpr std::uint32_t DUREE = 120;  // seconds that others remember it

    /// `adresse` is an IPv4 address of this machine.
    Annonce(std::string_view societe, std::string adresse, std::uint16_t port, Entrees entrees);
    ~Annonce();

    /// Throws std::system_error where the network refuses it.
    void demarrer();
    /// Says goodbye, so that phones drop it from their lists at once.
    void arreter();

    struct Question {
        std::string nom;  // lower case
        std::uint16_t type = 0;
        bool directe = false;  // the answer is wanted by the asker alone
    };
    /// Throws std::runtime_error for a packet that can't be read. Answers of others hold no question.
    static std::vector<Question> questions(std::string_view paquet);

    struct Decision {
        bool repondre = false, directe = false;
    };
    Decision concerne(std::string_view paquet) const;
    /// All its records. Given the packet of a simple resolver, it repeats its number and its questions, without which it
    /// would be dropped.
    std::string reponse(std::uint32_t duree = DUREE, std::string_view demande = {}) const;

    const std::string& instance() const { return instance_; }

private:
    struct Ecoute;

    const std::string adresse_;
    const std::uint16_t port_;
    const Entrees entrees_;
    std::string instance_, hote_;
    std::unique_ptr<Ecoute> ecoute_;
};

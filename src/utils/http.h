#pragma once
// Reading from web servers and writing to them, over the system's libcurl. A call keeps its thread until all has come:
//
//     std::string texte;
//     http::lire("https://…/manifeste.json", [&](std::string_view bloc) { texte += bloc; });
//     const auto [statut, corps] = http::poster("https://…/contributions", json);

#include "base/erreurs.h"

#include <chrono>
#include <cstdint>
#include <exception>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>

namespace http {

/// The answer did not come, or not whole. The message says why, ready to show.
class Echec : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};
/// The server gives its files from their beginning alone.
class SansReprise : public Echec {
public:
    using Echec::Echec;
};
/// The caller asked to stop.
class Annule : public std::exception {
public:
    const char* what() const noexcept override { return "annulé"; }
};

struct Options {
    std::chrono::milliseconds delai = std::chrono::seconds(8);  // to connect, and then between two blocks
    std::stop_token arret = {};                                 // takes effect at once
    std::int64_t depuis = 0;                                    // the bytes that came before: only what follows is sent
};

/// Gives the content of an address block by block, follows redirections, and takes an error status for a failure. What
/// `recevoir` throws ends the transfer and reaches the caller.
void lire(const std::string& adresse, const std::function<void(std::string_view bloc)>& recevoir, const Options& options = {});

struct Reponse {
    int statut = 0;
    std::string corps;
};
/// Sends a JSON text and gives the answer, whatever its status.
Reponse poster(const std::string& adresse, const std::string& json, const Options& options = {});

}  // namespace http

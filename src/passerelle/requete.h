#pragma once
// A request of a phone, read, and its answer: the router knows nothing of HTTP, the server nothing of phones.

#include "passerelle/json.h"

#include <functional>
#include <map>
#include <stop_token>
#include <string>
#include <string_view>

struct Requete {
    std::string methode;                                      // upper case
    std::string chemin;                                       // as received, without its question mark and what follows
    std::map<std::string, std::string, std::less<>> params;   // what follows, decoded
    std::map<std::string, std::string, std::less<>> entetes;  // names in lower case
    Json corps = Json::object();                              // empty for whatever is no object
    std::string ip;
    bool distant = false;

    std::string entete(std::string_view nom) const;
    /// What follows "Bearer ".
    std::string jeton_session() const;
    std::string param(std::string_view nom, std::string_view defaut = {}) const;
    /// The default for what is no whole number.
    std::int64_t entier(std::string_view nom, std::int64_t defaut) const;
};

/// Who reads, who writes and whose password is looked at don't wait for one another.
enum class Voie { LIT, ECRIT, CONNECTE };

struct Reponse {
    Reponse() = default;
    Reponse(Json corps) : corps(std::move(corps)) {}  // what was read
    Reponse(int statut, Json corps) : statut(statut), corps(std::move(corps)) {}
    int statut = 200;
    Json corps;
    /// What answers instead, on another thread, because it takes long: the requests that follow don't wait for it.
    std::function<Reponse(const std::stop_token& arret)> suite = {};
};

/// The body of every refusal.
Json corps_refus(std::string_view code, std::string_view message, Json champs = Json::object());

/// "FV%2F12" gives "FV/12"; a "%" that begins nothing stays.
std::string decoder_url(std::string_view texte, bool plus_est_blanc = false);

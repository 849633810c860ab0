#pragma once
// Sending an e-mail through a mail server, over the system's libcurl. A call keeps its thread until the server has taken
// the message or refused it.

#include "base/erreurs.h"

#include <chrono>
#include <string>
#include <string_view>
#include <vector>

namespace smtp {

class Echec : public ErreurMetier {
public:
    enum Genre {
        IDENTIFICATION,  // login or password
        DESTINATAIRES,   // every one of them was refused
        AUTRE,           // the message is what the network or the server said
    };
    Echec(Genre genre, const std::string& message) : ErreurMetier(message), genre(genre) {}
    const Genre genre;
};

enum class Securite {
    AUCUNE,
    STARTTLS,  // from the greeting on, or not at all
    TLS,       // from the first byte
};
struct Serveur {
    std::string hote;
    int port = 587;
    Securite securite = Securite::STARTTLS;
    std::string utilisateur = {}, mot_de_passe = {};  // no login when both are empty
    std::chrono::seconds delai{20};                   // to connect, and for every answer
    std::string autorite = {};                        // a file of certificates to trust instead of the system's
};

struct Piece {
    std::string nom, contenu;
};
struct Courriel {
    std::string expediteur, nom = {};  // address, and the name shown with it
    std::vector<std::string> destinataires;
    std::string sujet, corps;
    std::vector<Piece> pieces = {};
};
/// As it goes through the network: text in UTF-8, each piece after it.
std::string composer(const Courriel& courriel);

/// Gives the addresses that the server refused; the others have the message.
std::vector<std::string> envoyer(const Serveur& serveur, const Courriel& courriel);

}  // namespace smtp

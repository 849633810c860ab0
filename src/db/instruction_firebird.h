#pragma once
// A connection to Firebird and its statements, for `pilote_firebird.cpp`: values go in one message, and rows come back in
// another.

#include "db/firebird_api.h"
#include "db/pilote.h"

#include <cstring>

namespace firebird_api {

/// The connection with its transactions: one that reads for as long as the connection lives, and one for each block that comes
/// in several parts. Both see at every statement what other stations committed; the first holds nothing back on the server.
struct Liaison {
    Statut statut;
    fb::IAttachment* base = nullptr;
    fb::ITransaction* lecture = nullptr;
    fb::ITransaction* bloc = nullptr;

    fb::ITransaction* demarrer(bool ecrit);
    /// The block's while there is one.
    fb::ITransaction* pour_lire();
};

void annuler_transaction(Statut& statut, fb::ITransaction*& transaction) noexcept;
void valider_transaction(Statut& statut, fb::ITransaction*& transaction);

struct Relacher {
    void operator()(fb::IReferenceCounted* objet) const { objet->release(); }
};
template <typename T>
using Ref = std::unique_ptr<T, Relacher>;

/// A value's place in a message.
struct Champ {
    unsigned type = 0, place = 0, place_null = 0, longueur = 0, alphabet = 0;
    int echelle = 0;
    bool est_moment = false, blob_texte = false;

    bool est_texte() const { return type == SQL_TEXT || type == SQL_VARYING; }
    std::size_t caracteres() const;
};

std::vector<Champ> decrire(Statut& statut, fb::IMessageMetadata* message);

template <typename T>
T lire_octets(const unsigned char* place) {
    T valeur;
    std::memcpy(&valeur, place, sizeof valeur);
    return valeur;
}

std::unique_ptr<Instruction> instruction(Liaison& liaison, const std::string& sql);

}  // namespace firebird_api

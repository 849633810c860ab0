#pragma once
// What the documents engine refuses: a message ready to show, the code and HTTP status that a phone is answered
// with, and the fields at fault.

#include "base/erreurs.h"

#include <map>

class RefusDocument : public ErreurMetier {
public:
    enum Genre {
        REFUS_METIER,
        SAISIE,        // malformed or missing input
        LIGNE_LIVREE,  // a "SAISIE" too, which the goods already delivered forbid
        MODULE_FERME,
        INTROUVABLE,
        DROIT_REFUSE,
        PIECE_FIGEE,  // cancelled, transformed, or paid even in part
        PIECE_VERROUILLEE,
        ALERTE_STOCK,  // the caller may insist
        CREDIT_INTERDIT,
    };
    using Champs = std::map<std::string, std::string>;  // field as the caller named it, short reason

    RefusDocument(Genre genre, const std::string& message, Champs champs = {})
        : ErreurMetier(message),
          genre(genre),
          champs(std::move(champs)) {}

    const Genre genre;
    const Champs champs;

    const char* code() const;
    int statut() const;
};

#pragma once
// What the documents engine refuses.

#include "base/erreurs.h"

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

    RefusDocument(Genre genre, const std::string& message, Champs champs = {});

    const Genre genre;
};

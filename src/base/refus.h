#pragma once
// A refusal that a phone is answered with too: beside its message, a code, an HTTP status, and the fields at fault.

#include "base/erreurs.h"

#include <map>

class Refus : public ErreurMetier {
public:
    using Champs = std::map<std::string, std::string>;  // field as the caller named it, short reason

    explicit Refus(const std::string& message, const char* code = "REFUS_METIER", int statut = 422, Champs champs = {})
        : ErreurMetier(message),
          champs(std::move(champs)),
          code_(code),
          statut_(statut) {}

    /// Malformed or missing input.
    static Refus saisie(const std::string& message, const char* champ, const char* raison) {
        return Refus(message, "SAISIE", 400, {{champ, raison}});
    }
    static Refus introuvable(const std::string& message) { return Refus(message, "INTROUVABLE", 404); }
    static Refus droit(const std::string& message) { return Refus(message, "DROIT_REFUSE", 403); }

    const char* code() const { return code_; }
    int statut() const { return statut_; }
    const Champs champs;

private:
    const char* code_;  // a constant text
    int statut_;
};

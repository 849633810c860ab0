#pragma once
// Errors that a person may read. Every refusal of a domain derives from `ErreurMetier`: its message is translated and
// ready to show, so a screen catches one type and shows `what()`. Who reads no text, a phone or another program, has its
// code, its HTTP status and the fields at fault.
//
//     throw ErreurMetier::introuvable(tr("Client introuvable."));

#include <map>
#include <stdexcept>
#include <string>

class ErreurMetier : public std::runtime_error {
public:
    using Champs = std::map<std::string, std::string>;  // field as the caller named it, short reason or message

    /// A rule of the company or of the program forbids it, unless told otherwise.
    explicit ErreurMetier(const std::string& message, const char* code = "REFUS_METIER", int statut = 422, Champs champs = {})
        : runtime_error(message),
          champs(std::move(champs)),
          code_(code),
          statut_(statut) {}

    /// Malformed or missing input.
    static ErreurMetier saisie(const std::string& message, Champs champs = {}) {
        return ErreurMetier(message, "SAISIE", 400, std::move(champs));
    }
    static ErreurMetier saisie(const std::string& message, const char* champ, const char* raison) {
        return saisie(message, {{champ, raison}});
    }
    static ErreurMetier droit(const std::string& message) { return ErreurMetier(message, "DROIT_REFUSE", 403); }
    static ErreurMetier module_ferme(const std::string& message) { return ErreurMetier(message, "MODULE_FERME", 403); }
    static ErreurMetier introuvable(const std::string& message) { return ErreurMetier(message, "INTROUVABLE", 404); }
    /// Another station was quicker, or the record has gone past this state: to be looked at again, not typed again.
    static ErreurMetier conflit(const std::string& message) { return ErreurMetier(message, "CONFLIT", 409); }

    const char* code() const { return code_; }
    int statut() const { return statut_; }
    const Champs champs;

private:
    const char* code_;  // a constant text
    int statut_;
};

/// What the code itself must respect: a debug build fails at once, where the mistake is made.
inline void affirmer([[maybe_unused]] bool tenu, [[maybe_unused]] const char* regle) {
#ifndef NDEBUG
    if (!tenu) throw std::logic_error(regle);
#endif
}

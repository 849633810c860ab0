/*
 * Gives a refusal the code and status that `ErreurMetier` carries, and settles what an `Accord`
 * does with an objection: drop it, note it or throw it.
 */
#include "services/documents/refus_document.h"

#include <algorithm>

namespace {

struct Reponse {
    const char* code;
    int statut;
};

Reponse reponse(RefusDocument::Genre genre) {
    switch (genre) {
        case RefusDocument::SAISIE: return {"SAISIE", 400};
        case RefusDocument::LIGNE_LIVREE: return {"SAISIE", 409};
        case RefusDocument::MODULE_FERME: return {"MODULE_FERME", 403};
        case RefusDocument::INTROUVABLE: return {"INTROUVABLE", 404};
        case RefusDocument::DROIT_REFUSE: return {"DROIT_REFUSE", 403};
        case RefusDocument::PIECE_FIGEE: return {"PIECE_FIGEE", 409};
        case RefusDocument::PIECE_VERROUILLEE: return {"PIECE_VERROUILLEE", 409};
        case RefusDocument::ALERTE_STOCK: return {"ALERTE_STOCK", 422};
        case RefusDocument::CREDIT_INTERDIT: return {"CREDIT_INTERDIT", 422};
        case RefusDocument::EXERCICE_CLOS: return {"EXERCICE_CLOS", 409};
        case RefusDocument::PROVENANCE: return {"PROVENANCE", 409};
        case RefusDocument::CLIENT_BLOQUE: return {"CLIENT_BLOQUE", 422};
        case RefusDocument::PLAFOND_DEPASSE: return {"PLAFOND_DEPASSE", 422};
        case RefusDocument::RENDU_DE_TROP: return {"RENDU_DE_TROP", 422};
        case RefusDocument::DEJA_PASSE: return {"DEJA_PASSE", 422};
        // `DATE_A_VENIR`, `SOLDE_INSUFFISANT` and `REFUS_METIER` itself end here; a genre added to
        // the enum does too until it gets its own case.
        default: return {"REFUS_METIER", 422};
    }
}

}  // namespace

// The base is built before the member `genre`, so `reponse` reads the parameter of that name.
RefusDocument::RefusDocument(Genre genre, const std::string& message, Champs champs)
    : ErreurMetier(message, reponse(genre).code, reponse(genre).statut, std::move(champs)),
      genre(genre) {}

void Accord::opposer(RefusDocument::Genre genre, const std::string& objection) const {
    if (objection.empty() || malgre.contains(genre)) return;
    if (!constat) throw RefusDocument(genre, objection);
    // A caller may raise the same objection twice in the same words, for two lines for example; it
    // is told once.
    if (!std::ranges::count(*constat, objection)) constat->push_back(objection);
}

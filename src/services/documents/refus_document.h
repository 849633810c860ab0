#pragma once
// What the documents engine refuses, and what its caller may insist on.

#include "base/erreurs.h"

#include <map>
#include <set>
#include <vector>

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
        CREDIT_INTERDIT,
        EXERCICE_CLOS,
        PROVENANCE,  // an order awaits these goods, or an invoice sold them: `provenance.h`
        // The caller may insist on these:
        DATE_A_VENIR,
        ALERTE_STOCK,
        CLIENT_BLOQUE,
        PLAFOND_DEPASSE,
        RENDU_DE_TROP,      // more than the invoice was worth
        SOLDE_INSUFFISANT,  // of the drawer or the wallet that pays
        DEJA_PASSE,         // the same goods have left or come in with a note, or with an invoice
    };

    RefusDocument(Genre genre, const std::string& message, Champs champs = {});

    /// The desk asks its user, and writes again with his accord; a phone shows the reason.
    bool peut_insister() const { return genre >= DATE_A_VENIR; }

    const Genre genre;
};

/// What whoever writes a document answers to its rules (`fin_document::exiger`). By itself it accepts nothing.
struct Accord {
    std::set<RefusDocument::Genre> malgre = {};  // he was asked, and insists
    /// For what only records what has happened, as the closing of a till: nothing stops it, and what stood against it is told
    /// here.
    std::vector<std::string>* constat = nullptr;
    /// The orders that this document delivers, or the invoice that it gives back; false for those that it has nothing to do with.
    /// An empty number stands for all others.
    std::map<std::string, bool> provenances = {};
    bool en_entier = false;            // all that is left of those that he named comes with them, not what is typed alone
    std::string derniere_nommee = {};  // of them, before it was forgotten
    /// Forgets those that he named: he may name another one.
    void oublier_provenances() {
        for (const auto& [numero, en_vient] : provenances)
            if (en_vient) derniere_nommee = numero;
        std::erase_if(provenances, [](const auto& p) { return p.second; });
        en_entier = false;
    }

    /// Refuses for this reason, ready to show, unless he insists on it, or only notes it.
    void opposer(RefusDocument::Genre genre, const std::string& objection) const;
};

#pragma once
// From a question to what it asks for. Each of its words has to be explained: by the lexicon, by the name of somebody or
// something of the base, as a period or a number, or as a slip of the fingers that can mean one thing only. Otherwise no figure
// is shown: it asks back.

#include "services/assistant/reponse.h"

namespace assistant {

struct Comprise {
    enum Genre {
        CHIFFRES,  // `demande` says which
        AIDE,      // how something is done, or what it is
        ORDRE,     // to do something, which the assistant doesn't
        RETOUR,    // `retour` asks back
    } genre = RETOUR;
    Demande demande = {};
    double confiance = 0;
    Reponse retour = {};
    bool de_qui = false;     // it says not of whom: who is named next answers that
    bool chacun = false;     // the choices ask the same of each whom the question may name
    std::size_t autres = 0;  // how many more of them there are
    bool compare = false;    // they ask the same of two periods
    bool nomme = false;      // it names somebody or something of the base
    bool chiffres = false;   // it asks how much, of when, of whom
};

/// `jour`: today, by the base.
Comprise comprendre(DatabaseWorker& db, std::string_view question, const Contexte& contexte, const Date& jour);

/// What a numbered choice says; empty for what is never proposed.
std::string libelle(std::string_view intention);
/// "client : Boutique Soleil (C2)".
std::string libelle(const Entite& entite);

}  // namespace assistant

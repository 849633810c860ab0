#pragma once
// The words of the manual, and what somebody meant who typed another: as it is heard, with a letter too few, or half of it.

#include "services/aide/francais.h"

#include <map>

namespace vocabulaire_aide {

/// Whether any question may hold this word: « comment faire pour ».
bool est_vide(const std::string& mot);

class Vocabulaire {
public:
    /// The words of a text, which are known from now on.
    francais::Mots retenir(const std::string& texte);
    /// Once all is retained.
    void ecouter();

    /// The words of a question, slips put right. `en_cours`: the last one may not be finished.
    francais::Mots lire(std::string_view texte, bool en_cours) const;

private:
    bool connait(const std::string& mot) const;
    std::string comme_entendu(const std::string& mot) const;
    std::string sans_elision(const std::string& mot) const;

    std::map<std::string, int> mots_;          // and how often each is said
    std::set<std::string> vocabulaire_;        // the same, for slips
    std::map<std::string, std::string> sons_;  // the word that sounds so
};

}  // namespace vocabulaire_aide

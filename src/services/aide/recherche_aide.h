#pragma once
// The search of the manual, for the help window and for the assistant: as people ask, with their words, in any order, and with
// the slips of who types in a hurry. `help/questions.txt` holds what they say when they need a paragraph, and `synonymes` of
// `help/toc.json` the words that mean the same. A paragraph is found by its words, and by the question that is most like it.

#include "services/aide/aide_index.h"

namespace recherche_aide {

struct Trouvee {
    const aide_index::Passage* passage = nullptr;
    double note = 0;
    double part = 0;  // how sure it is, from 0 to 1: a half answers, rather
};
/// Reads the manual, which the first search would wait for.
void preparer();
/// Every paragraph that has to do with it, the best first. `en_cours`: its last word may not be finished.
std::vector<Trouvee> paragraphes(std::string_view texte, bool en_cours = false);
/// The best one of each topic, while one types.
std::vector<Trouvee> chercher(std::string_view texte);

/// The beginnings of the words that were typed, slips put right: what stands out on the page.
std::vector<std::string> debuts(std::string_view texte);

}  // namespace recherche_aide

#pragma once
// The search of the manual, for the help window and for the assistant: as people ask, with their words, in any order, and with
// the slips of who types in a hurry. `synonymes` of `help/toc.json` lists the words and turns of phrase that mean the same.

#include "services/aide/aide_index.h"

namespace recherche_aide {

struct Trouvee {
    const aide_index::Passage* passage = nullptr;  // the one of its topic that says most of it
    double note = 0;
    double part = 0;  // how much of the question its topic is about, from 0 to 1
};
/// One for each topic, the best first.
std::vector<Trouvee> chercher(std::string_view texte);

/// The beginnings of the words that were typed, slips put right: what stands out on the page.
std::vector<std::string> debuts(std::string_view texte);

}  // namespace recherche_aide

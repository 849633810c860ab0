#pragma once
// What can leave today of a quote or an order whose goods are not all there. The rest stays on it, and is taken next time.

#include "services/documents/restes.h"

namespace livrable {

struct Manque {
    std::string designation;
    double la = 0, voulue = 0;  // in the unit of the line
    double ailleurs = 0;        // that other depots, where the user may look, could sell
};
/// Lowers what the next document of this type would take to what its depots have for it, reservations of the order included, and
/// tells what was lowered. Articles that may go below zero are taken whole, unless what is there is all that is asked.
enum Sous { SELON_ARTICLE, JAMAIS };
std::vector<Manque> limiter(DatabaseWorker& db, const Row& source, std::string_view type_cible, restes::Suite& suite,
                            Sous sous_zero = SELON_ARTICLE);

}  // namespace livrable

#pragma once
// The average cost after a late correction. When a document line is corrected or taken away, triggers of the schema put the
// quantity right at once and note the movement in `stocks_a_revoir`. What came after it is then walked through again, in the
// order in which it was recorded, as if the movement had been typed so from the start: each movement finds the cost and the stock
// that it would have found, and a count still fixes what was counted.
//
//     db.bloc([&] {
//         … lines change …
//         cout_moyen::remettre_a_jour(db);
//     });
//
// An article that was sold thousands of times since is valued again a little later, by `poursuivre`: its quantity is right at
// once, and no till waits for its cost.

#include "db/database_worker.h"

namespace cout_moyen {

/// Values again what the corrected movements have changed; almost nothing to do when none was. Whoever changes lines of documents
/// calls it at the end of his block; what nobody did is done by the next one. An article with more movements than `immediats` to
/// go through is left to `poursuivre`.
void remettre_a_jour(DatabaseWorker& db, std::int64_t immediats = 5000);

/// Ends what this program left for later, and at its first call what others did: in many short blocks, on any thread and
/// connection. `continuer` is asked before each.
void poursuivre(DatabaseWorker& db, const std::function<bool()>& continuer = [] { return true; });

}  // namespace cout_moyen

#pragma once
// Projects to attach something to, and the lock of those that are closed.

#include "db/base_model.h"

namespace projets_model {

/// A project, held until the end of the caller's block; refuses a code that names none. The second one refuses a closed project
/// too: nothing joins it, leaves it or changes in it.
Row tenir(DatabaseWorker& db, std::string_view code);
Row tenir_ouvert(DatabaseWorker& db, std::string_view code);

/// Leaves in the audit trail that a piece changed project, where its table has one. Null stands for none.
void tracer_changement(DatabaseWorker& db, std::string_view table, const Value& id, const Value& avant, const Value& apres);

/// The open projects, the latest first: those of one user when `createur` names him. `inclure` stays in the list
/// whatever its state: a document shows the closed project it belongs to.
std::vector<modeles::Choix> choix_actifs(DatabaseWorker& db, std::string_view inclure = {}, std::string_view createur = {});

}  // namespace projets_model

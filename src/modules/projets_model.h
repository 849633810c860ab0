#pragma once
// Projects to attach something to.

#include "db/base_model.h"

namespace projets_model {

/// The open projects, the latest first: those of one user when `createur` names him. `inclure` stays in the list
/// whatever its state: a document shows the closed project it belongs to.
std::vector<modeles::Choix> choix_actifs(DatabaseWorker& db, std::string_view inclure = {}, std::string_view createur = {});

}  // namespace projets_model

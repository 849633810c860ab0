#pragma once
// Projects, and what is attached to them.

#include "db/base_model.h"

namespace projets_service {

/// Those that the user may attach something to; none while projects are switched off. `inclure` stays in the list whatever
/// its state: what is attached shows where.
std::vector<modeles::Choix> choix_projets(DatabaseWorker& db, std::string_view inclure = {});

/// Attaches a document to a project, or without a code to none. Refuses while the one it leaves or the one it joins is closed.
void rattacher_document(DatabaseWorker& db, const std::string& numero, const std::string& projet_code);

}  // namespace projets_service

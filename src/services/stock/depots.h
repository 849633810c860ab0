#pragma once
// The depots that a window proposes to the user at work.

#include "config/permissions.h"
#include "db/base_model.h"

namespace depots {

/// The one where he usually works: his own, else that of the company; empty without any.
std::string habituel(DatabaseWorker& db);
/// Those in use where he holds this right, the usual one first.
std::vector<modeles::Choix> proposes(DatabaseWorker& db, DroitDepot droit);

}  // namespace depots

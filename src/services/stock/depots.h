#pragma once
// The depots that a window proposes to the user at work.

#include "config/permissions.h"
#include "db/base_model.h"

namespace depots {

/// The one where he usually works: his own, else that of the company; empty without any.
std::string habituel(DatabaseWorker& db);
/// Those in use where he holds this right, the usual one first.
std::vector<modeles::Choix> proposes(DatabaseWorker& db, DroitDepot droit);

/// Rows of `view_stock_articles` as he may read them: who sees some depots alone reads what lies there, for the sum of all would
/// tell him the others.
void ramener_aux_siens(DatabaseWorker& db, std::vector<Row>& articles);

/// Its name, as people know it; the code of one that has none.
std::string nom(DatabaseWorker& db, std::string_view code);
/// The same after the word « dépôt », which many begin with: "le dépôt principal".
std::string apres_depot(DatabaseWorker& db, std::string_view code);
/// One that is switched off sells nothing: says so, ready to show; empty for those in use.
std::string motif_ferme(DatabaseWorker& db, std::string_view code);

}  // namespace depots

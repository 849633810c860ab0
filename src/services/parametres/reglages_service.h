#pragma once
// Writes the settings of a company: its own row, the options of the software, and what other tables hold of them.

#include "db/base_model.h"

#include <functional>

namespace reglages_service {

/// A record with its new values, and the columns to write: what else it holds may have changed at another station.
struct Ecriture {
    BaseModel* fiche;
    std::vector<std::string> colonnes;
};

/// Writes them all, and what `ensuite` adds, or nothing. False when a record refuses: its `errors` say why.
bool ecrire(DatabaseWorker& db, const std::vector<Ecriture>& ecritures, const std::function<void()>& ensuite = {});

/// The same for a tab of the parameters, whose right is asked first; the others who print follow the language of the base.
bool enregistrer(DatabaseWorker& db, std::string_view ressource, const std::vector<Ecriture>& ecritures);

}  // namespace reglages_service

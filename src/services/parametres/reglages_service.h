#pragma once
// Writes the settings of a company: its own row, the options of the software, and what other tables hold of them.

#include "config/permissions.h"
#include "db/base_model.h"

#include <functional>

namespace reglages_service {

/// New values of a record: those alone are written, since another station may have changed the rest.
struct Ecriture {
    BaseModel* fiche;  // holds them too once they are written
    Row valeurs;
    Erreurs erreurs = {};  // why they were refused
};

/// Writes them all or nothing. False when a record refuses, or `accepter`, asked once they stand in the base.
bool ecrire(DatabaseWorker& db, std::vector<Ecriture>& ecritures, const std::function<bool()>& accepter = {});

/// The same for a tab of the parameters, whose right is asked first.
bool enregistrer(DatabaseWorker& db, Ressource ressource, std::vector<Ecriture>& ecritures);

}  // namespace reglages_service

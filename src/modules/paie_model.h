#pragma once
// Choosing an employee.

#include "db/base_model.h"

namespace paie_model {

/// The profile of those whom sales documents offer as salesmen.
inline constexpr const char* PROFIL_COMMERCIAL = "COMMERCIAL";

struct FiltreEmployes {
    bool actifs = false;
    bool avec_code = false;   // "E003 — NZE Marie"
    std::string profil = {};  // everyone is offered while nobody holds it
};
/// Codes and names, "NZE Marie", by name. A name that several share is followed by their code.
std::vector<modeles::Choix> choix_employes(DatabaseWorker& db, const FiltreEmployes& filtre = {});

}  // namespace paie_model

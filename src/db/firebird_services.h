#pragma once
// What the engine inside this process does to whole bases: saving one into a file, making one from it, and checking one.
// For bases of this station; a server has its own tools.

#include "base/row.h"

#include <string>

namespace firebird_services {

struct Rapport {
    bool reussi = false;
    std::string texte;  // what the engine wrote while it worked, then its error
};

// `params` name the base as for a connection. Nothing throws.

/// The base may be in use.
Rapport sauvegarder(const Row& params, const std::string& vers, bool structure_seule = false);
/// Refused where a file has the name of the new base.
Rapport restaurer(const std::string& depuis, const Row& params);
/// The base may be in use.
Rapport valider(const Row& params);

}  // namespace firebird_services

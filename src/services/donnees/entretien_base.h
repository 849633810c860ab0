#pragma once
// What is done to a whole base that works, or no longer does: checking it, and bringing an old file to the schema of today.

#include "db/configuration.h"

namespace entretien_base {

struct Rapport {
    std::string texte;  // ready to show
    bool conforme = true;
};
/// Its integrity, its tables and its version. Changes nothing and never fails: a check that can't run says why.
/// `structure` also has Firebird validate its pages.
Rapport verifier(DatabaseWorker& db, bool structure = false);

/// Brings a base of this station to the schema of this program, after a copy of it beside it. Gives the report; an ErreurMetier
/// says what became of the file when it failed.
std::string convertir(const std::filesystem::path& fichier);

}  // namespace entretien_base

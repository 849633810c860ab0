#pragma once
// The tables of an open base and their columns as its catalogue lists them, in lower case on every engine.

#include "db/database_worker.h"

namespace tables_base {

/// In order of name, without views nor what the engine keeps for itself.
std::vector<std::string> tables(DatabaseWorker& db);
struct Colonne {
    std::string nom;
    bool obligatoire = false, nombre = false;
};
/// In their own order.
std::vector<Colonne> colonnes(DatabaseWorker& db, std::string_view table);
/// Those that the schema of this program declares for the engine.
std::vector<std::string> attendues(Moteur moteur);

}  // namespace tables_base

#pragma once
// The schema of a base: tables, views, triggers and first rows, read from `data/` and applied at every start, to
// bases of any age. What is missing is added, columns too, what changed is replaced, and nothing that the company wrote is lost.
//
// A base that nothing has changed since the last complete application only receives the first rows it lacks.

#include "db/database_worker.h"

#include <filesystem>
#include <optional>

inline constexpr const char* SCHEMA_VERSION = "0.47";

/// In the order of their application.
struct FichiersSchema {
    std::filesystem::path tables, vues, triggers, seed, index;
};
FichiersSchema chemins_schema(Moteur moteur);

/// Brings the open base to the schema of this program. A column that another station prevents is tried again at the next
/// start. Throws an ErreurMetier when nobody should work on the base: a newer program made its schema, or the server refuses
/// the triggers that move the stock.
void appliquer_schema(DatabaseWorker& db);
void apply_full_schema(DatabaseWorker& db, const FichiersSchema& fichiers);

/// The schema last applied completely; nothing on a base that never had one. For people: no code decides from it.
std::optional<std::string> version_base(DatabaseWorker& db);
/// Whether one version of a schema came before another.
bool version_avant(const std::string& a, const std::string& b);
/// Whether a newer program made this version: this one can't work on it.
bool schema_plus_recent(const std::string& version);

#pragma once
// The schema of a base: tables, views, triggers and first rows, read from `data/` and applied at every start, to
// bases of any age. What is missing is added, columns too, what changed is replaced, and nothing that the company wrote is lost.
//
// A base that nothing has changed since the last complete application only receives the first rows it lacks.

#include "db/database_worker.h"

#include <filesystem>
#include <optional>

inline constexpr const char* SCHEMA_VERSION = "0.58";
/// The oldest one whose programs may take a base of today back: what came since must do without their knowing it.
inline constexpr const char* SCHEMA_RENDABLE = "0.48";

/// A newer program made the schema of the base: this one can't work on it before it is brought up to date.
class BasePlusRecente : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

/// In the order of their application.
struct FichiersSchema {
    std::filesystem::path tables, vues, triggers, seed, index;
};
FichiersSchema chemins_schema(Moteur moteur);

/// Brings the open base to the schema of this program. A column that another station prevents is tried again at the next
/// start. Throws an ErreurMetier when nobody should work on the base: a newer program made its schema (BasePlusRecente), or the
/// server refuses the triggers that move the stock.
void appliquer_schema(DatabaseWorker& db);
void apply_full_schema(DatabaseWorker& db, const FichiersSchema& fichiers);

/// Joins what the indexes of texts have gathered in small pieces, a little at a time for as long as `continuer` says: on a
/// thread, since it may take a minute on an old disk.
void regrouper_textes(DatabaseWorker& db, const std::function<bool()>& continuer);

/// Lets a former version of the program, whose schema this was, open the base again: it puts back the rules that it knows, and
/// loses nothing that was written since. Throws when it could not do without what came after it.
void rendre_schema(DatabaseWorker& db, const std::string& version);

/// The schema last applied completely; nothing on a base that never had one. For people: no code decides from it.
std::optional<std::string> version_base(DatabaseWorker& db);
/// Whether one version of a schema came before another.
bool version_avant(const std::string& a, const std::string& b);
/// Whether a newer program made this version: this one can't work on it.
bool schema_plus_recent(const std::string& version);

#pragma once
// Everything that rights are given on: tables, and the screens and actions that have none. A row of `ressources` lets
// an administrator grant permissions; the station's `rbac_config.json` names the tables he is not bothered with.

#include "db/database_worker.h"

#include <set>

namespace ressources {

/// Creates the rows that are missing, as each start does. Those that exist stay as they are, inactive ones too.
void synchroniser(DatabaseWorker& db);

struct Groupe {
    std::string libelle;  // French source text
    std::vector<Row> ressources;
};
/// What the grids offer: the active resources that some screen or service asks about, without the excluded ones.
std::vector<Groupe> a_accorder(DatabaseWorker& db);
/// Sorts rows with a `table_name` and a `libelle` into the groups; those of no group come last, by label. Labels that were
/// made from a name are put in plain words.
std::vector<Groupe> grouper(const std::vector<Row>& ressources);

/// An act, which is allowed or not: its right is stored as "LIST", and no other permission means anything there.
bool est_acte(std::string_view ressource);

/// All that the program knows, created or not.
std::vector<Row> connues();

/// The tables kept out of rights management on this station.
std::set<std::string> load_auth_ignore();
void save_auth_ignore(const std::set<std::string>& tables);

}  // namespace ressources

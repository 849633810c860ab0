#pragma once
// The parameters of a company as one JSON file, kept safe or carried to another base. What the other base has already is told
// before anything is written, and only replaced where the user says so. What belongs to a base alone stays: where its files
// lie, whether it is a test company, how its set-up went. A counter of numbers never goes back.

#include "config/permissions.h"
#include "db/database_worker.h"

#include <nlohmann/json.hpp>
#include <set>

namespace parametres_transfert {

/// What one tab of the parameters edits, by its right.
struct Groupe {
    const char *cle, *libelle, *table;
    Ressource droit;
    bool admin = false;  // for administrators, whatever a role holds
};
/// Those that the user at work may take out, or may bring in with `UPDATE`, in their order. A table that several tabs edit goes
/// with the rights of them all.
std::vector<Groupe> groupes(Permission permission = "LIST");
/// Those that he may bring in from a file.
std::vector<Groupe> groupes(const nlohmann::json& fichier);
/// "Commercial / Options" for a table that two of them share.
std::string libelle(std::string_view table);

using Cles = std::set<std::string, std::less<>>;  // of groups

nlohmann::json exporter(DatabaseWorker& db, const Cles& groupes);

struct Conflit {
    std::vector<Value> cle;  // empty for a table of one row
    Row nouvelle, actuelle;
    std::vector<std::string> differe;  // the columns that would change
    bool ecraser = false;              // the user's answer
};
struct Table {
    std::string nom;
    std::vector<std::string> colonnes, inconnues, absentes;  // read, not in the base, not in the file
    std::vector<Row> nouvelles;
    std::vector<Conflit> conflits;
};
struct Analyse {
    std::vector<Table> tables;
    std::vector<std::string> avertissements, laissees;  // tables of the file that nobody chose
};
/// Throws an ErreurMetier when the file has not the form of an export.
Analyse analyser(DatabaseWorker& db, const nlohmann::json& fichier, const Cles& groupes);

struct Bilan {
    std::string table;
    int inserees = 0, modifiees = 0, laissees = 0;
    std::vector<std::string> erreurs = {};
};
/// Each row by itself: one that the base refuses doesn't hold up the others.
std::vector<Bilan> appliquer(DatabaseWorker& db, const Analyse& analyse);

}  // namespace parametres_transfert

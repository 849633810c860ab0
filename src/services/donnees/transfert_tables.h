#pragma once
// The rows of one table as a text file, out of a base and into another. The first line names the table, the second its
// columns, each further one is a row; tabs stand between the values, and an empty one is none. Nothing in the base is ever
// changed or removed by an import.

#include "db/database_worker.h"

#include <filesystem>
#include <set>

namespace transfert_tables {

/// Those that the user may move: who may log in, and what he may do, is the business of administrators.
std::vector<std::string> tables(DatabaseWorker& db);
/// The columns that are worth moving, and how many are not.
std::pair<std::vector<std::string>, std::size_t> colonnes(DatabaseWorker& db, std::string_view table);

/// Gives the number of rows.
std::int64_t exporter(DatabaseWorker& db, const std::string& table, const std::vector<std::string>& colonnes,
                      const std::filesystem::path& vers);

/// A file that was read and fits a table of the base.
struct Analyse {
    std::string table = {};
    std::string filtre_colonne = {}, filtre_valeur = {};  // "articles|famille_code=BOIS": a value for all rows
    std::vector<std::string> colonnes = {};
    std::vector<std::vector<std::string>> lignes = {};  // as many values as columns
    std::vector<std::size_t> places = {};               // the line of the file where each begins
    std::optional<std::size_t> colonne_id = {};
    std::set<std::string, std::less<>> ids = {};  // those that the base has already

    bool est_connue(const std::vector<std::string>& ligne) const { return colonne_id && ids.contains(ligne[*colonne_id]); }
    std::size_t nb_connues() const;
};
/// Changes nothing. Throws an ErreurMetier when the file is none or fits no table.
Analyse analyser(DatabaseWorker& db, const std::filesystem::path& fichier);

struct Bilan {
    std::size_t inserees = 0, connues = 0;
    std::vector<std::string> erreurs = {};  // the rows that were left out, and why
    std::size_t stocks = 0;                 // articles whose first stock came in
    std::vector<std::string> sans_stock = {};  // those whose first stock did not, and why
};
/// In one transaction. A row that breaks the rules of its table ends it all, unless `ignorer` leaves that row out.
/// The first stock of articles that somebody typed, which have no `id`, then comes in as that of a new sheet does; those of
/// another base have their movements.
Bilan importer(DatabaseWorker& db, const Analyse& analyse, bool ignorer);

}  // namespace transfert_tables

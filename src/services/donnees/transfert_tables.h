#pragma once
// The rows of one table as a text file, out of a base and into another. The first line names the table, the second its
// columns, each further one is a row; tabs stand between the values, and an empty one is none. Nothing in the base is ever
// changed or removed by an import, and only what people type on sheets comes in by one: documents, payments, stock, rights and
// settings have services that write them.

#include "services/donnees/tables_base.h"

#include <filesystem>
#include <set>

namespace transfert_tables {

/// Those that the user may take out: he exports what he may list. What no right is given on is for administrators.
std::vector<std::string> tables(DatabaseWorker& db);
/// The columns that are worth moving, and how many are not.
std::pair<std::vector<std::string>, std::size_t> colonnes(DatabaseWorker& db, std::string_view table);

/// The rows that he may list. Gives their number.
std::int64_t exporter(DatabaseWorker& db, const std::string& table, const std::vector<std::string>& colonnes,
                      const std::filesystem::path& vers);

/// A file that was read and fits a table of the base.
struct Analyse {
    std::string table = {};
    std::string filtre_colonne = {}, filtre_valeur = {};  // "articles|famille_code=BOIS": a value for all rows, which have it too
    std::vector<std::string> colonnes = {};
    std::vector<tables_base::Colonne> types = {};       // of these columns
    std::vector<std::vector<std::string>> lignes = {};  // as many values as columns
    std::vector<std::size_t> places = {};               // the line of the file where each begins
    std::optional<std::size_t> colonne_id = {};
    std::set<std::string, std::less<>> ids = {};  // those that the base has already
    std::size_t nb_autres = 0;                    // rows that have the `id` of a record with another code
    /// "25.000", when such numbers may be thousands or decimals. Somebody then has to say which, for the whole file.
    std::string nombre_ambigu = {};
    std::optional<bool> points_de_milliers = {};

    bool est_connue(const std::vector<std::string>& ligne) const { return colonne_id && ids.contains(ligne[*colonne_id]); }
    std::size_t nb_connues() const;
    /// Articles whose first stock will not come in: they have an `id`, as those of another base.
    std::size_t nb_sans_stock() const;
};
/// Changes nothing. Throws an ErreurMetier when the file is none, or fits no table that the user may fill.
Analyse analyser(DatabaseWorker& db, const std::filesystem::path& fichier);
/// A row for people to read, its numbers as they will be stored; as the file has it when it will be refused.
std::vector<std::string> apercu(const Analyse& analyse, std::size_t ligne);

struct Bilan {
    std::size_t inserees = 0, connues = 0;
    std::vector<std::string> erreurs = {};     // the rows that were left out, and why
    std::size_t stocks = 0;                    // articles whose first stock came in
    std::vector<std::string> sans_stock = {};  // those whose first stock did not, and why
    std::string prix = {};                     // what the client pays for the first article that has a price
};
/// In one transaction. A row that breaks the rules of its table ends it all, unless `ignorer` leaves that row out.
/// Rows that somebody typed, which have no `id`, are completed as a new sheet is, and the first stock of articles comes in then;
/// those of another base were complete there, and have their movements.
Bilan importer(DatabaseWorker& db, const Analyse& analyse, bool ignorer);

}  // namespace transfert_tables

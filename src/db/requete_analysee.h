#pragma once
// What the text of a statement tells of the answers that may be kept: which tables it reads or writes, whether these are
// settings, and whether it can be asked about several keys at once.

#include "base/row.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

struct RequeteAnalysee {
    bool lit = false;       // and hands out no number
    bool reglages = false;  // reads nothing else
    bool durable = false;   // and means the same tomorrow
    std::vector<std::string> tables = {};
    bool bornee = false;              // says how many rows it wants
    std::size_t limite = 0;           // of its rows, 0 for none; its text then ends at `fin`
    std::size_t fin = 0, depuis = 0;  // where " FROM" stands
    bool etoile = false, simple = false;
    /// "SELECT a, b FROM t WHERE c = ?": the whole row serves such questions, whatever they ask of it.
    std::string table = {}, critere = {};
    std::vector<std::string> voulues = {};  // none for all
    /// The column that each parameter is compared with, empty where it may not be a list: on the loose side of an outer join,
    /// whose answer would not tell its key. And the place of its "= ?".
    std::vector<std::pair<std::string, std::size_t>> colonnes;
    /// What it was answered, by its text and values, until something is written that may change it.
    std::unordered_map<std::string, std::vector<Row>> lectures = {};
};

RequeteAnalysee analyser(std::string_view sql);

/// The table that a statement writes.
std::string table_ecrite(std::string_view sql);
/// Settings and the catalogue change by the hand of somebody who sets the company up, not by sales.
bool est_reglage(std::string_view table);
/// Whether new rows of this table change nothing but itself.
bool est_sans_suite(std::string_view table);
/// Whether a new row of `table` leaves the answers to this question as they are.
bool survit(const RequeteAnalysee& q, std::string_view table);

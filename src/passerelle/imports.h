#pragma once
// Families, articles, clients and suppliers that somebody made on a phone without connection. They arrive as one lot, with the
// photos of the articles, and wait until somebody at the desk has looked at them:
//
//     const auto apercu = imports::apercu(db, lot);
//     const auto bilan = imports::importer(db, lot, {{"articles", {0, 2}}, …});
//
// What the desk has already under the same name is passed over; what its rules refuse is named, with the reason.

#include "passerelle/operations.h"

#include <set>

namespace imports {

inline constexpr const char* SECTIONS[] = {"familles", "articles", "clients", "fournisseurs"};
inline constexpr std::size_t FICHES_MAX = 5000;

// From the phone -----------------------------------------------------------------------------------------------------

/// Keeps a lot, and gives its number.
std::int64_t deposer(DatabaseWorker& db, const Json& contenu, const Contexte& contexte);
/// The photo of one of its articles.
void deposer_photo(DatabaseWorker& db, std::int64_t lot, const std::string& code_mobile, const std::string& jpeg,
                   const Value& appareil_id);

// At the desk --------------------------------------------------------------------------------------------------------

/// Those that wait, the latest first, each with `login`, `appareil`, and how many records its sections hold.
std::vector<Row> en_attente(DatabaseWorker& db);

struct Prevue {
    std::string section, nom, action;
};
/// What an import would do, in the order of the lot.
std::vector<Prevue> apercu(DatabaseWorker& db, std::int64_t lot);

struct Bilan {
    std::vector<std::string> crees, passes, rejetes;
    std::vector<std::pair<std::string, std::string>> refuses;  // name, reason
};
using Choix = std::map<std::string, std::set<std::size_t>>;  // by section, the ranks to keep; the others are rejected
std::map<std::string, Bilan> importer(DatabaseWorker& db, std::int64_t lot, const Choix& choix);
void rejeter(DatabaseWorker& db, std::int64_t lot, std::string_view motif);

}  // namespace imports

#pragma once
// What a phone may ask beyond its copy and its sales: POST op/<domain>.<action>, with {"args": {…}}. An operation is one line of
// a table: its name, its function, and the rights and modules that it needs.
//
//     {"articles.photo", photo, ECRIT, {{{"articles", "UPDATE"}}}},
//
// The phone gets the list of those that its user may call, and greys the others; each call is checked again.

#include "config/modules.h"
#include "passerelle/sessions.h"

struct Operation {
    using Fonction = Json (*)(DatabaseWorker& db, const Contexte& contexte, const Json& args);
    struct Droit {
        Ressource ressource;
        Permission permission;
    };
    using AuChoix = std::vector<Droit>;  // one of them is enough

    /// ECRIT: done once for each request. LONGUE: reads for long, with a connection of its own beside the other requests.
    enum Genre { LIT, ECRIT, LONGUE };

    const char* nom;
    Fonction fonction;
    Genre genre = LIT;
    std::vector<AuChoix> droits = {};  // each of them
    std::vector<Module> modules = {};
    bool admin = false;
};

namespace operations {

// One table a domain, in its own file.
extern const std::vector<Operation> FICHES, IMPORTS, ARGENT, PIECES, COMMANDES, STOCKS, VENTES, REGLAGES, SAUVEGARDES;

/// All of them, by name. Throws std::logic_error when two have the same.
const std::vector<const Operation*>& toutes();

/// Whether one of this name is known, and writes.
bool ecrit(std::string_view nom);
/// Those that the user at work may call, by name.
std::vector<std::string> disponibles(DatabaseWorker& db);
/// The one of this name, which the user may call.
const Operation& trouver(DatabaseWorker& db, std::string_view nom);

/// Whether the user has this right, at least on the records that he made.
bool a_le_droit(const Operation::Droit& droit);
/// For a right that depends on the arguments.
void exiger(const Operation::Droit& droit);

}  // namespace operations

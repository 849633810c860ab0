#pragma once
// A document made from another one, of the same type or of what it turns into: its party, terms, lines and prices are those of
// its source; depots, lots, components and the effect on the stock those of its own type.

#include "db/database_worker.h"
#include "services/documents/refus_document.h"
#include "services/documents/restes.h"

#include <functional>

namespace copie_document {

struct Demande {
    std::string type;                                           // of the copy
    std::string statut = "BROUILLON";                           // and its status
    bool liee = true;                                           // it names its source, and takes the goods that this one reserved
    std::optional<std::vector<restes::Part>> parts = {};        // what it takes of the lines; all of them otherwise
    Accord accord = {.malgre = {RefusDocument::ALERTE_STOCK}};  // the user was asked about what goes below zero
    // In the same block.
    std::function<void()> avant = [] {};                                          // once the source is held: an order ends here
    std::function<void(const std::string& numero)> ensuite = [](const auto&) {};  // with the copy
};
/// Gives the number of the copy. Refuses what the stock does not cover, before a number is spent.
std::string copier(DatabaseWorker& db, const Row& source, const Demande& demande);

}  // namespace copie_document

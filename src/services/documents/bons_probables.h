#pragma once
// Delivery and receipt notes that were written by themselves while an order stood: they have probably delivered it. Who makes its
// invoice asks for them first, or the goods would move twice.

#include "db/database_worker.h"

namespace bons_probables {

struct Bons {
    std::vector<std::string> numeros = {};
    bool entiers = false;  // together they hold all of the order
};
/// Notes for the same party that hold goods of this order, and no more than it does.
Bons chercher(DatabaseWorker& db, const Row& commande);

/// They have delivered it: they name the order from now on.
void rattacher(DatabaseWorker& db, const std::vector<std::string>& bons, std::string_view commande);

}  // namespace bons_probables

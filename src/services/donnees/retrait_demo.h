#pragma once
// Takes a made-up company out of a base (`services/donnees/jeu_demo.h`), with all that was written since about its articles,
// clients and depots. What is real stays: its stock comes back, its payments are available again, its invoices are due again.
// What only named something that goes is set free of it.

#include "services/donnees/jeu_demo.h"

namespace retrait_demo {

/// In one block: all that bears the mark, or nothing. No right is asked here.
void retirer(DatabaseWorker& db, const std::string& marque, const jeu_demo::Progression& progression = {});

}  // namespace retrait_demo

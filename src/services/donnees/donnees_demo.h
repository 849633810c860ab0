#pragma once
// Companies to try things on: the made-up data of `services/donnees/jeu_demo.h`, in a company of its own or in the open one.
// Refused to who may not, by an ErreurMetier ready to show.

#include "services/donnees/jeu_demo.h"

#include <filesystem>
#include <memory>

namespace donnees_demo {

inline constexpr const char* RAISON_SOCIALE = "Probar SARL";

/// Whether the base was made to try things on.
bool est_societe_demo(DatabaseWorker& db);
/// Whether somebody has worked in it: made-up rows would stand among real ones.
bool contient_pieces(DatabaseWorker& db);

/// Once only: refused while the set is there.
jeu_demo::Comptes inserer(DatabaseWorker& db, const jeu_demo::Taille& taille, const jeu_demo::Progression& progression = {});
void retirer(DatabaseWorker& db, const jeu_demo::Taille& taille, const jeu_demo::Progression& progression = {});

/// A new test company in a file that doesn't exist yet, with its small set.
std::unique_ptr<DatabaseWorker> creer_societe(const std::filesystem::path& fichier);

}  // namespace donnees_demo

#pragma once
// Projects: what is attached to them, and the lock of those that are closed. `pieces_projet` reads what they are made of and what
// they earn, `parts_bulletins` shares payslips between them.
//
// A closed project is frozen: nothing joins it, leaves it or changes in it until it is opened again.

#include "services/droits/acte.h"
#include "services/droits/fiches.h"
#include "services/projets/pieces_projet.h"

#include "db/base_model.h"

namespace projets_service {

using pieces_projet::Categorie;

/// Those that the user may attach something to; none while projects are switched off. `inclure` stays in the list whatever
/// its state: what is attached shows where.
std::vector<modeles::Choix> choix_projets(DatabaseWorker& db, std::string_view inclure = {});

/// Attaches a document to a project, or without a code to none. Refuses while the one it leaves or the one it joins is closed.
void rattacher_document(DatabaseWorker& db, const std::string& numero, const std::string& projet_code);

// Pieces from the sheet of a project: both give the number of those that changed. What another station took meanwhile stays
// there; payslips are attached whole, or for what is left of them.

std::int64_t rattacher(DatabaseWorker& db, Categorie categorie, const std::vector<std::int64_t>& ids, const std::string& projet);
std::int64_t detacher(DatabaseWorker& db, Categorie categorie, const std::vector<std::int64_t>& ids, const std::string& projet);

struct Sortie {
    std::string article_code, depot_code;
    double quantite = 0;
    std::optional<double> prix_unitaire = {};  // the average cost unless told
    std::string motif = {};
};
/// Takes goods out of the stock for a project; gives the numbers of the movements, one a lot.
std::vector<std::string> sortir_du_stock(DatabaseWorker& db, const std::string& projet, const Sortie& sortie);

/// A new project, which takes a number: outside any block; or these columns of one that is open. False when `errors` says why
/// not.
[[nodiscard]] bool enregistrer(BaseModel& projet, const std::vector<std::string>& colonnes, const fiches::Parts& parts = {});

void cloturer(DatabaseWorker& db, const std::string& projet);
void rouvrir(DatabaseWorker& db, const std::string& projet);

/// In a block that changes what is attached: holds the project until its end. Refuses a closed one, and who may not.
Acte exiger_rattachement(DatabaseWorker& db, std::string_view projet);

}  // namespace projets_service

#pragma once
// What the main window can start beside its screens. Each is joined to its row of `config/catalogue_navigation.cpp` by a
// line in the file of its window:
//
//     static const commandes_fenetre::Lancement NOUVELLE({
//         .id = "nouvelle_depense",
//         .lancer = [](FenetrePrincipale& f) { return DepenseDialog(&f, *f.db()).ShowModal() == wxID_OK; },
//         .recharge = {"depenses"},
//         .fait = a_traduire("Dépense enregistrée."),
//     });
//
// Base, module and right are checked before `lancer` runs, since shortcuts and notices reach commands that the menus leave
// out.

#include "config/catalogue_navigation.h"

class FenetrePrincipale;

namespace commandes_fenetre {

struct Commande {
    std::string_view id;
    bool (*lancer)(FenetrePrincipale&) = nullptr;  // true when it wrote something; null until its window exists
    std::vector<std::string_view> recharge = {};   // the screens that show what it wrote, beside the current one
    const char* fait = "";                         // said in the status bar once it wrote
    const char* refus = a_traduire("Vous n'avez pas les droits nécessaires pour accéder à cet écran.");
};

/// Exists to register its command before the program begins, which then refuses to start on a name without a row, or one
/// that was taken.
struct Lancement {
    Lancement(Commande commande);
};

/// Checks and runs it. Refusals are shown.
void executer(FenetrePrincipale& fenetre, const catalogue_navigation::Entree& entree);

}  // namespace commandes_fenetre

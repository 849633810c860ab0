#pragma once
// What the main window can start beside its screens, one row each:
//
//     {.id = "nouvelle_depense", .titre = "Nouvelle dépense", .droit = Droit{"depenses", "CREATE"},
//      .lancer = [](MainFrame& f) { return DepenseDialog(&f, *f.db()).ShowModal() == wxID_OK; },
//      .module_de = "depenses", .recharge = {"depenses"}, .fait = "Dépense enregistrée."},
//
// The identifier is the one of the menus, the toolbar, the sidebar and the rights. Base, module and right are checked
// before `lancer` runs, since shortcuts and notices reach commands that the menus leave out.

#include "modules/permissions.h"

#include <optional>
#include <string_view>
#include <vector>

class MainFrame;

namespace commandes_fenetre {

struct Droit {
    std::string_view ressource;  // empty: everybody
    Permission permission;
};
inline constexpr Droit POUR_TOUS{"", "LIST"};

enum Base { AVEC_BASE, SANS_BASE };

struct Commande {
    std::string_view id;
    const char* titre;                            // French; over the messages of the command
    std::optional<Droit> droit = {};              // by default what `peut_naviguer` answers for the identifier
    bool (*lancer)(MainFrame&) = nullptr;         // true when it wrote something; null until its window exists
    Base base = AVEC_BASE;                        // SANS_BASE: without an open base too
    std::string_view module_de = {};              // a screen of the same module, when the identifier does not tell the module
    std::vector<std::string_view> recharge = {};  // the screens that show what it wrote, beside the current one
    const char* fait = "";                        // said in the status bar once it wrote
    const char* refus = "Vous n'avez pas les droits nécessaires pour accéder à cet écran.";

    std::string_view ecran() const { return module_de.empty() ? id : module_de; }
    bool permise() const;
};

/// Null when the identifier is not that of a command.
const Commande* trouver(std::string_view id);
/// Checks and runs it. Refusals are shown.
void executer(MainFrame& fenetre, const Commande& commande);

}  // namespace commandes_fenetre

#pragma once
// Everything that the main window opens, one row each: a screen in a tab, or a command that starts something.
//
//     {.id = "employes", .titre = a_traduire("Employés"), .droit = Droit{"employes"}, .laterale = {"RH"}, .menu = {"RH", 11}},
//
// Menus, sidebar, toolbar, rights and modules all read these rows; `ui/navigation/ecrans.h` and `commandes_fenetre.h` join
// each with its window. Labels are French source texts, translated where they are shown.

#include "config/modules.h"
#include "config/permissions.h"

#include <functional>
#include <string>

namespace catalogue_navigation {

/// What a user must be allowed.
struct Droit {
    Ressource ressource;  // empty: nothing
    Permission permission = "LIST";
    bool couts = false;  // and to see what goods cost
};
inline constexpr Droit POUR_TOUS{""};

/// A place in the sidebar, in the order of the rows.
struct Laterale {
    std::string_view groupe = {};
    const char* libelle = "";  // by default the title
};

/// A place in a menu, after its lists of documents. Entries stand in the order of `place`, then of the rows; each ten
/// begins a new block: 10 to 19, 20 to 29.
struct DansMenu {
    std::string_view menu = {};
    int place = 0;
    const char* libelle = "";  // by default the title; with its accelerator
    const char* aide = "";
    bool a_cocher = false;
};

/// A button of the toolbar, in the order of the rows.
struct Bouton {
    std::string_view groupe = {};
    const char* libelle = "";
    const char* infobulle = "";
};

enum class Nature {
    ECRAN,     // opens in a tab
    COMMANDE,  // starts something on the open base
    SANS_BASE  // a command that needs no base
};

struct Entree {
    std::string_view id;
    const char* titre;                 // of its tab, or of its messages
    std::optional<Droit> droit = {};   // without one, administrators alone
    std::vector<Module> modules = {};  // one of these must be open, beside what its group asks for
    Laterale laterale = {};
    DansMenu menu = {};
    Bouton barre = {};
    Nature nature = Nature::ECRAN;
    std::string_view ouvre = {};  // for a second way in: the entry that opens
};

/// In the order of sidebar and toolbar.
const std::vector<Entree>& entrees();
/// Null when no row bears this identifier.
const Entree* trouver(std::string_view id);
/// Throws when nothing stands behind the row of a screen, or else of a command: alone, it would promise one to customers.
void exiger_suite(bool des_ecrans, const std::function<bool(std::string_view)>& en_a_une);

struct Groupe {
    std::string cle;
    std::string libelle;
    std::vector<Module> modules = {};  // one of these must be open for what stands in it
};

/// In default order; every group is shown at first.
extern const std::vector<Groupe> GROUPES_BARRE;
extern const std::vector<Groupe> GROUPES_LATERAUX;

/// A menu of the bar, or one inside another. Those that bear the key of a group of the sidebar belong to its modules.
struct Menu {
    std::string_view cle;
    const char* libelle;
    DansMenu dans = {};          // nothing for a menu of the bar
    std::string_view avec = {};  // the entry without which it does not show
};
extern const std::vector<Menu> MENUS;

/// A tab of the parameters, in order; `ui/navigation/ecrans.h` joins it to its page.
struct OngletParametres {
    const char* titre;
    const char* section;
    std::optional<Droit> droit = {};  // without one, administrators alone
    const char* aide = "parametres";  // the topic of F1
};
const std::vector<OngletParametres>& onglets_parametres();

/// The group whose modules an entry needs: that of the sidebar, else that of its menu; null when there is none.
const Groupe* groupe_de(const Entree& entree);

/// The label of a group of one of these lists; its key when there is none.
std::string libelle_groupe(const std::vector<Groupe>& groupes, std::string_view cle);

// What the two bars show, as stations choose and sort it ----------------------------------------------------------

struct EntreeBarre {
    std::string id;
    std::string libelle;
    std::string infobulle;
    std::string groupe;
};
struct EntreeLaterale {
    std::string id;
    std::string libelle;
    std::string groupe;
};
const std::vector<EntreeBarre>& entrees_barre();
const std::vector<EntreeLaterale>& entrees_laterales();

/// The sidebar's group of the dashboard.
inline constexpr std::string_view GROUPE_PRINCIPAL = "PRINCIPAL";

}  // namespace catalogue_navigation

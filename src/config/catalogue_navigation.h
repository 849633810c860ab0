#pragma once
// What the toolbar and the sidebar of the main window can show: entries, groups, and the choice a new
// station starts with. Labels and tooltips are French source texts, translated where they are shown.

#include <string>
#include <string_view>
#include <vector>

namespace catalogue_navigation {

struct Groupe {
    std::string cle;
    std::string libelle;
};

struct EntreeBarre {
    std::string id;
    std::string libelle;
    std::string infobulle;
    std::string groupe;
};

struct EntreeLaterale {
    std::string id;
    std::string icone;
    std::string libelle;
    std::string groupe;
};

/// In default order; every group is shown at first.
extern const std::vector<Groupe> GROUPES_BARRE;
extern const std::vector<Groupe> GROUPES_LATERAUX;

extern const std::vector<EntreeBarre> ENTREES_BARRE;
extern const std::vector<EntreeLaterale> ENTREES_LATERALES;

/// The label of a group of one of these lists; its key when there is none.
std::string libelle_groupe(const std::vector<Groupe>& groupes, std::string_view cle);

/// The toolbar's default entries in order; the sidebar's are all of ENTREES_LATERALES.
extern const std::vector<std::string> BARRE_PAR_DEFAUT;

/// The sidebar's group of the dashboard.
inline constexpr std::string_view GROUPE_PRINCIPAL = "PRINCIPAL";

/// The action that a sidebar entry starts instead of opening a screen ("ENTREE", "SORTIE", "TRANSFERT", "POS"),
/// else empty.
std::string_view action_laterale(std::string_view id);

/// Entries added since a station's preferences were written: each step is applied once to its file.
struct MiseAJourPrefs {
    enum Cible { BARRE, LATERALE, GROUPE_LATERAL };
    struct Etape {
        Cible cible;
        std::string id;
        std::string apres;                  // empty: at the end
        bool seulement_si_absente = false;  // an entry that the order lists already keeps its visibility
    };
    std::string nom;
    std::vector<Etape> etapes;
};
extern const std::vector<MiseAJourPrefs> MISES_A_JOUR_PREFS;

}  // namespace catalogue_navigation

/*
 * Checks that the navigation tables agree with one another. The keys of menus and groups are
 * gathered first, then each menu and each entry is checked against them, so a menu may name one
 * that stands later in its table.
 */
#include "config/catalogue_navigation.h"

#include <gmock/gmock.h>

using namespace catalogue_navigation;

// The tables of the window name one another: each name must lead somewhere.
TEST(CatalogueNavigation, chaque_nom_mene_quelque_part) {
    std::set<std::string_view> ids, menus, lateraux, barre;
    for (const Menu& menu : MENUS) EXPECT_TRUE(menus.insert(menu.cle).second) << menu.cle;
    for (const Groupe& groupe : GROUPES_LATERAUX) lateraux.insert(groupe.cle);
    for (const Groupe& groupe : GROUPES_BARRE) barre.insert(groupe.cle);
    for (const Menu& menu : MENUS) {
        EXPECT_TRUE(menu.avec.empty() || trouver(menu.avec)) << menu.cle;
        EXPECT_TRUE(menu.dans.menu.empty() || menus.contains(menu.dans.menu)) << menu.cle;
    }

    std::set<std::string> raccourcis;
    for (const Entree& entree : entrees()) {
        SCOPED_TRACE(entree.id);
        EXPECT_TRUE(ids.insert(entree.id).second);
        EXPECT_TRUE(entree.laterale.groupe.empty() || lateraux.contains(entree.laterale.groupe));
        EXPECT_TRUE(entree.barre.groupe.empty() || barre.contains(entree.barre.groupe));
        // A toolbar group and a toolbar label go together: one without the other fails.
        EXPECT_EQ(entree.barre.groupe.empty(), !*entree.barre.libelle);
        // An entry without a menu has no place or shortcut to check.
        if (entree.menu.menu.empty()) continue;
        EXPECT_TRUE(menus.contains(entree.menu.menu));
        EXPECT_GE(entree.menu.place, 10);
        const std::string libelle = entree.menu.libelle;
        const auto tab = libelle.find('\t');
        // In a menu label, the shortcut follows the tab. The set refuses a second insertion, which
        // reveals two entries with the same keys.
        EXPECT_TRUE(tab == std::string::npos || raccourcis.insert(libelle.substr(tab)).second) << "shortcut taken";
    }
}

#pragma once
// The menu bar of the main window. It holds what the user at work finds on the open base, and no empty menu; it is
// built anew whenever that changes.

#include "config/catalogue_navigation.h"
#include "ui/outils/menus.h"

#include <map>
#include <string>
#include <vector>

class MainFrame;

class MenuPrincipal : public ui::MenuBar {
public:
    explicit MenuPrincipal(MainFrame& fenetre);

    /// Leaves open what needs no base, when there is none. Called once the bar stands in its window.
    void fermer_sans_base();
    /// By the identifier of what an entry opens; nothing for one that is not there.
    void activer(std::string_view id, bool actif);
    void cocher(std::string_view id, bool coche);

private:
    bool contient(std::string_view id) const;
    wxMenu* remplir(std::string_view cle);
    std::string_view libelle(const catalogue_navigation::Entree& entree) const;
    wxMenu* menu_langues();

    MainFrame& fenetre_;
    std::map<std::string, wxMenuItem*, std::less<>> entrees_;
};

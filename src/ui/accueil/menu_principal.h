#pragma once
// The menu bar of the main window. It holds what the user at work finds on the open base, and no empty menu; it is
// built anew whenever that changes.

#include "ui/outils/menus.h"

#include <map>
#include <string>
#include <vector>

class MainFrame;

class MenuPrincipal : public ui::MenuBar {
public:
    explicit MenuPrincipal(MainFrame& fenetre);

    /// By the identifier of what an entry opens; nothing for one that is not there.
    void activer(std::string_view id, bool actif);

private:
    struct Entree;
    struct Def;
    static const std::vector<Def> MENUS;

    bool contient(const Entree& entree) const;
    wxMenu* remplir(const std::vector<Entree>& entrees);
    wxMenu* menu_langues();

    MainFrame& fenetre_;
    std::map<std::string, wxMenuItem*, std::less<>> entrees_;
};

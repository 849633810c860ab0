#pragma once
// Menus given in French. They keep the language they were built in: after a change their window builds them anew.
//
//     auto* fichier = new ui::Menu;
//     fichier->ajouter("&Ouvrir...\tCtrl+O", [this] { ouvrir(); }, "Ouvrir une base de données");

#include <wx/menu.h>
#include <functional>
#include <string_view>

namespace ui {

class Menu : public wxMenu {
public:
    using wxMenu::Append, wxMenu::AppendSubMenu;
    wxMenuItem* Append(int id, std::string_view libelle, std::string_view aide = {}, wxItemKind genre = wxITEM_NORMAL);
    wxMenuItem* AppendSubMenu(wxMenu* menu, std::string_view libelle);
    /// An entry that runs `action`. Only those that some desktops have a place for need an `id` (wxID_EXIT …).
    wxMenuItem* ajouter(std::string_view libelle, std::function<void()> action, std::string_view aide = {},
                        wxItemKind genre = wxITEM_NORMAL, int id = wxID_ANY);
};

class MenuBar : public wxMenuBar {
public:
    using wxMenuBar::Append;
    bool Append(wxMenu* menu, std::string_view titre);
};

}  // namespace ui

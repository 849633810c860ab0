/*
 * Every label passes through one helper, which translates it with tr_menu, then applies
 * avec_esperluettes, before the wx base class receives it; help text goes through tr_libelle
 * alone.
 */
#include "ui/outils/menus.h"

#include "ui/outils/i18n_wx.h"
#include "utils/langues.h"

#include <wx/event.h>

namespace ui {

static wxString entree(std::string_view libelle) {
    return en_wx(avec_esperluettes(tr_menu(libelle)));
}

wxMenuItem* Menu::Append(int id, std::string_view libelle, std::string_view aide, wxItemKind genre) {
    return wxMenu::Append(id, entree(libelle), en_wx(tr_libelle(aide)), genre);
}

wxMenuItem* Menu::AppendSubMenu(wxMenu* menu, std::string_view libelle) {
    return wxMenu::AppendSubMenu(menu, entree(libelle));
}

wxMenuItem* Menu::ajouter(std::string_view libelle, std::function<void()> action, std::string_view aide, wxItemKind genre,
                          int id) {
    wxMenuItem* item = Append(id, libelle, aide, genre);
    // Bound on this menu under the item's own id, read after Append because wxID_ANY lets wx pick
    // the number.
    Bind(wxEVT_MENU, [action = std::move(action)](wxCommandEvent&) { action(); }, item->GetId());
    return item;
}

bool MenuBar::Append(wxMenu* menu, std::string_view titre) {
    return wxMenuBar::Append(menu, entree(titre));
}

}  // namespace ui

#pragma once
// The toolbar of the main window: shortcuts to screens and commands, in the station's choice and order. Those that a
// narrow window has no room for wait in a menu at its end.

#include "config/user_prefs.h"
#include "ui/navigation/offre.h"
#include "ui/outils/widgets.h"

class BarreOutils : public ui::Panel {
public:
    /// `ouvrir` receives the identifier of what was chosen.
    BarreOutils(wxWindow* parent, std::function<void(std::string_view id)> ouvrir);

    void montrer(const Offre& offre, const UserPrefs& prefs);
    /// Both do nothing for a button that the station does not show.
    void activer(std::string_view id, bool actif);
    void renommer(std::string_view id, std::string_view libelle);

private:
    struct Bouton {
        std::string id;
        ui::Button* bouton;
        wxWindow* trait;  // before it, where a group begins; else null
    };
    void disposer();
    void ouvrir_menu();

    const std::function<void(std::string_view)> ouvrir_;
    std::vector<Bouton> boutons_;
    ui::Button* suite_;
};

/// The documents of a type, as the toolbar and its settings name them.
std::vector<UserPrefs::EntreeBarre> entrees_des_types(const Offre& offre);

#pragma once
// The sidebar of the main window: the logo, and the screens and actions that the user at work finds, by groups that fold.

#include "config/user_prefs.h"
#include "ui/navigation/offre.h"
#include "ui/outils/widgets.h"

class NavPanel : public ui::Panel {
public:
    static constexpr int LARGEUR = 220;

    /// `ouvrir` receives the identifier of what was chosen.
    NavPanel(wxWindow* parent, UserPrefs& prefs, std::function<void(std::string_view id)> ouvrir);

    /// Shows what is offered, in the station's choice and order.
    void montrer(const Offre& offre);
    /// Marks the screen in front, even when no entry stands for it.
    void set_active(std::string_view panel_id);

private:
    class Liste;

    UserPrefs& prefs_;
    Liste* liste_;
};

/// Its groups and entries: those of the catalogue, then the types of documents of each group.
std::vector<UserPrefs::GroupeLateral> groupes_lateraux(const Offre& offre, const UserPrefs& prefs);

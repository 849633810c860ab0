#pragma once
// The tabs of open screens, which the user closes and drags into his own order. Those that do not fit are reached
// through a menu of all tabs at the end of the row.

#include "ui/outils/onglets.h"

namespace ui {

class OngletsMobiles : public Onglets<wxWindow> {
public:
    struct Onglet {
        std::string libelle;
        bool fermable = true;
    };

    explicit OngletsMobiles(wxWindow* parent);
    void set_items(std::vector<Onglet> onglets, int active);
    void set_active(int i) { set_items(std::move(onglets_), i); }

    /// The user asks to close a tab (its cross, the middle button of the mouse); the owner decides.
    void on_fermeture(std::function<void(int)> rappel) { fermeture_ = std::move(rappel); }
    /// He dragged a tab to another place: both are positions, and the tab has moved already.
    void on_deplacement(std::function<void(int de, int vers)> rappel) { deplacement_ = std::move(rappel); }

private:
    struct Place {
        int x = 0, largeur = 0;  // from the side where reading starts; no width: it does not fit
        bool abrege = false;     // its text is cut
    };
    void disposer();
    void peindre(vn_theme::Contexte& p);
    int sous(wxPoint ou) const;
    bool sur_croix(int i, wxPoint ou) const;
    int depuis_le_debut(int x) const { return miroir_ ? GetClientSize().x - x : x; }
    void choisir(int i);
    void survoler(wxPoint ou);
    void glisser(wxPoint ou);
    void ouvrir_menu();
    void sur_touche(wxKeyEvent& e);

    std::vector<Onglet> onglets_;
    std::vector<Place> places_;
    int menu_ = -1;       // where the button of the menu begins; -1 while all tabs fit
    int saisi_ = -1;      // the tab that the mouse holds
    bool croix_ = false;  // the mouse is over the cross of the tab below it
    std::function<void(int)> fermeture_ = [](int) {};
    std::function<void(int, int)> deplacement_ = [](int, int) {};
};

}  // namespace ui

#pragma once
// Sizes are written for a screen at 100 %, and grow with its density and with the text of the system: a field is as high as
// what one types into it. Widgets of `ui` do so in their own `FromDIP`; `a_l_echelle` does it for a window of another class.

#include <wx/window.h>

namespace ui {

/// How many times larger than usual the system writes, beside the density of the screen.
double echelle_texte();
/// It writes larger than sizes could follow, on a screen that is too small: what is as wide as a French text is then too narrow.
bool texte_a_l_etroit();

wxSize a_l_echelle(const wxWindow& fenetre, wxSize taille);
inline wxSize a_l_echelle(const wxWindow* fenetre, wxSize taille) {
    return a_l_echelle(*fenetre, taille);
}
template <class Fenetre>
int a_l_echelle(const Fenetre& fenetre, int taille) {
    return a_l_echelle(fenetre, wxSize(taille, 0)).x;
}

template <class Base>
class AEchelle : public Base {
public:
    using Base::Base;

    wxSize FromDIP(const wxSize& taille) const { return a_l_echelle(*this, taille); }
    wxPoint FromDIP(const wxPoint& place) const {
        const wxSize px = a_l_echelle(*this, wxSize(place.x, place.y));
        return {px.x, px.y};
    }
    int FromDIP(int taille) const { return a_l_echelle(*this, taille); }
};

}  // namespace ui

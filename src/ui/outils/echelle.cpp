#include "ui/outils/echelle.h"

#include <wx/gdicmn.h>
#include <algorithm>
#include <cmath>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

static double texte_du_systeme() {
#ifdef __WXGTK__
    GdkScreen* ecran = gdk_screen_get_default();
    return ecran ? gdk_screen_get_resolution(ecran) / 96 : 1;
#else
    return 1;  // the density says it all
#endif
}

double echelle_texte() {
    const double voulue = texte_du_systeme();
    if (voulue <= 1) return 1;
    // Windows are made for 1024 × 600 at least: larger than the screen has room for, their lines would fall out of them.
    const wxSize place = wxGetDisplaySize();
    const double possible = std::min(place.x / 1024.0, place.y / 600.0);
    return std::min(voulue, std::clamp(possible, 1.0, 2.0));
}

bool texte_a_l_etroit() {
    static const bool ETROIT = texte_du_systeme() > echelle_texte() + 0.05;
    return ETROIT;
}

wxSize a_l_echelle(const wxWindow& fenetre, wxSize taille) {
    static const double ECHELLE = echelle_texte();
    const wxSize px = fenetre.FromDIP(taille);
    const auto grandir = [](int n) { return n == wxDefaultCoord ? n : static_cast<int>(std::lround(n * ECHELLE)); };
    return {grandir(px.x), grandir(px.y)};
}

}  // namespace ui

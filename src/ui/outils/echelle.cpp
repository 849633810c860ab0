#include "ui/outils/echelle.h"

#include <wx/gdicmn.h>
#include <algorithm>
#include <cmath>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

double echelle_texte() {
#ifdef __WXGTK__
    GdkScreen* ecran = gdk_screen_get_default();
    if (!ecran) return 1;
    // Windows are made for 1024 × 600 at least: larger than the screen has room for, their lines would fall out of them.
    const wxSize place = wxGetDisplaySize();
    const double possible = std::min(place.x / 1024.0, place.y / 600.0);
    return std::clamp(gdk_screen_get_resolution(ecran) / 96, 1.0, std::clamp(possible, 1.0, 2.0));
#else
    return 1;  // the density says it all
#endif
}

wxSize a_l_echelle(const wxWindow& fenetre, wxSize taille) {
    static const double ECHELLE = echelle_texte();
    const wxSize px = fenetre.FromDIP(taille);
    const auto grandir = [](int n) { return n == wxDefaultCoord ? n : static_cast<int>(std::lround(n * ECHELLE)); };
    return {grandir(px.x), grandir(px.y)};
}

}  // namespace ui

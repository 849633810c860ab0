#include "ui/outils/echelle.h"

#include <algorithm>
#include <cmath>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif

namespace ui {

double echelle_texte() {
#ifdef __WXGTK__
    const GdkScreen* ecran = gdk_screen_get_default();
    return std::clamp(ecran ? gdk_screen_get_resolution(const_cast<GdkScreen*>(ecran)) / 96 : 1.0, 1.0, 2.0);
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

#pragma once
// A card with a bar chart: a group of bars a month, a colour a series.

#include "ui/outils/widgets.h"

namespace ui {

struct Barres {
    std::string titre, sous_titre = {};  // translated
    std::vector<std::string> groupes;
    struct Serie {
        std::string nom;
        wxColour couleur;
        std::vector<double> valeurs;  // one a group
    };
    std::vector<Serie> series;
};

class Graphique : public Panel {
public:
    explicit Graphique(wxWindow* parent);
    void mettre(Barres barres);

private:
    void peindre(vn_theme::Contexte& p) const;

    Barres barres_;
};

}  // namespace ui

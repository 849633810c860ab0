#pragma once
// A card with a chart, of bars or of curves: a group of values a month, a client, a family; a colour a series. The mouse over a
// group tells its exact figures.
//
//     graphique->mettre({.titre = tr("Recettes"), .groupes = mois, .series = {{tr("Encaissé"), encaisse}}});

#include "ui/outils/widgets.h"

namespace ui {

struct Graphe {
    enum Type { BARRES, COURBE } type = BARRES;
    std::string titre, sous_titre = {};  // translated
    std::vector<std::string> groupes = {};
    struct Serie {
        std::string nom;              // translated
        std::vector<double> valeurs;  // one a group
        wxColour couleur = {};        // that of its place in the charter, unless told
    };
    std::vector<Serie> series = {};

    bool vide() const;
};

class Graphique : public Panel {
public:
    explicit Graphique(wxWindow* parent);
    /// Without any value but 0, the card says that there is nothing to show.
    void mettre(Graphe graphe);

private:
    /// Where the groups stand, for the mouse.
    struct Zone {
        double gauche = 0, largeur = 0, pas = 0;
    };
    void peindre(vn_theme::Contexte& p);
    void tracer(wxGraphicsContext& gc, const wxRect2DDouble& dans);
    void survoler(int x);

    Graphe graphe_;
    Zone zone_;
    int survole_ = -1;
};

/// An amount at a glance: "1,5 M", "45 k", "999".
std::string compact(double montant);

}  // namespace ui

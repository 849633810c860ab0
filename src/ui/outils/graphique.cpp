#include "ui/outils/graphique.h"

#include "base/nombres.h"
#include "utils/affichage.h"

#include <algorithm>
#include <cmath>

namespace ui {

using vn_theme::mesurer;

namespace {

/// A round number at or above `x`, for the top of the scale.
double sommet(double x) {
    if (x <= 0) return 1;
    const double unite = std::pow(10, std::floor(std::log10(x)));
    for (const double pas : {1.0, 2.0, 2.5, 5.0})
        if (pas * unite >= x) return pas * unite;
    return 10 * unite;
}

}  // namespace

Graphique::Graphique(wxWindow* parent) : Panel(parent) {
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); });
}

void Graphique::mettre(Barres barres) {
    barres_ = std::move(barres);
    Refresh();
}

void Graphique::peindre(vn_theme::Contexte& p) const {
    const auto dip = [this](int n) { return double(FromDIP(n)); };
    const double bord = dip(9), haut = dip(2), marge = dip(14);
    const wxRect2DDouble carte(bord, haut, p.largeur - 2 * bord, p.hauteur - haut - dip(20));
    vn_theme::card(*p.gc, carte.m_x, carte.m_y, carte.m_width, carte.m_height, dip(vn_theme::RADIUS_CARD));
    if (barres_.groupes.empty()) return;

    // The title, and at the other side the names of the series.
    double x = carte.m_x + marge, y = carte.m_y + dip(10);
    const auto titre = mesurer(*p.gc, barres_.titre, bold(10), C::TEXT);
    p.gc->DrawText(en_wx(barres_.titre), x, y);
    x += titre.l + dip(10);
    mesurer(*p.gc, barres_.sous_titre, font(9), C::TEXT2);
    p.gc->DrawText(en_wx(barres_.sous_titre), x, y + dip(1));
    x = carte.m_x + carte.m_width - marge;
    for (auto serie = barres_.series.rbegin(); serie != barres_.series.rend(); ++serie) {
        x -= mesurer(*p.gc, serie->nom, font(9), C::TEXT2).l;
        p.gc->DrawText(en_wx(serie->nom), x, y + dip(1));
        x -= dip(14);
        vn_theme::rounded(*p.gc, x, y + dip(4), dip(9), dip(9), dip(2), serie->couleur);
        x -= dip(14);
    }

    double maximum = 0;
    for (const auto& serie : barres_.series)
        for (const double valeur : serie.valeurs) maximum = std::max(maximum, valeur);
    maximum = sommet(maximum);
    const std::string echelle = affichage::quantite(maximum);
    const double gauche = carte.m_x + marge + mesurer(*p.gc, echelle, font(8), C::TEXT2).l + dip(6);
    const double droite = carte.m_x + carte.m_width - marge;
    const double sol = carte.m_y + carte.m_height - dip(26), plafond = y + titre.h + dip(12);
    for (int i = 0; i <= 2; ++i) {
        const double ligne = sol - (sol - plafond) * i / 2;
        vn_theme::rounded(*p.gc, gauche, ligne, droite - gauche, 1, 0, C::BORDER);
        const std::string repere = affichage::quantite(maximum * i / 2);
        const auto t = mesurer(*p.gc, repere, font(8), C::TEXT2);
        p.gc->DrawText(en_wx(repere), gauche - dip(6) - t.l, ligne - t.h / 2);
    }
    const double place = (droite - gauche) / double(barres_.groupes.size());
    const double largeur = std::min(place * 0.7 / double(barres_.series.size()), dip(26));
    for (std::size_t g = 0; g < barres_.groupes.size(); ++g) {
        const double milieu = gauche + place * (double(g) + 0.5);
        double barre = milieu - largeur * double(barres_.series.size()) / 2;
        for (const auto& serie : barres_.series) {
            const double hauteur = std::max(0.0, (sol - plafond) * serie.valeurs[g] / maximum);
            if (hauteur > 0) vn_theme::rounded(*p.gc, barre + 1, sol - hauteur, largeur - 2, hauteur, dip(2), serie.couleur);
            barre += largeur;
        }
        // Months that would touch one another are left out, every other one first.
        const auto t = mesurer(*p.gc, barres_.groupes[g], font(8), C::TEXT2);
        const auto pas = static_cast<std::size_t>(std::ceil((t.l + dip(6)) / place));
        if (g % std::max<std::size_t>(pas, 1) == 0) p.gc->DrawText(en_wx(barres_.groupes[g]), milieu - t.l / 2, sol + dip(5));
    }
}

}  // namespace ui

/*
 * Draws a chart of bars or curves on a card and shows the figures of the group under the mouse.
 * mettre evens out the data; each repaint lays out the title and series names in peindre, then
 * tracer picks the scale, places the group names and draws. tracer also records in zone_ where the
 * groups landed, and survoler finds the hovered group from it, so drawing and hit testing must
 * keep the same geometry. An empty zone_ means that no group can be hit.
 */
#include "ui/outils/graphique.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <algorithm>
#include <cmath>

namespace ui {

using vn_theme::mesurer;

namespace {

/// Round numbers around all values and zero, in four steps or so.
struct Echelle {
    double bas = 0, haut = 1, pas = 1;

    // Both bounds start at zero, so zero is always on the scale. A quarter of the span is rounded
    // up to 1, 2, 2.5, 5 or 10 times a power of ten, then the ends move outward to whole steps.
    // For values up to 870, 217.5 is wanted, 250 is taken and the scale runs from 0 to 1000.
    explicit Echelle(const Graphe& graphe) {
        double mini = 0, maxi = 0;
        for (const auto& serie : graphe.series)
            for (const double v : serie.valeurs) mini = std::min(mini, v), maxi = std::max(maxi, v);
        // With nothing but zeros the defaults 0 to 1 stay, sparing log10 a zero and part() a
        // division by zero.
        if (maxi <= mini) return;
        const double voulu = (maxi - mini) / 4, unite = std::pow(10, std::floor(std::log10(voulu)));
        for (const double fois : {1.0, 2.0, 2.5, 5.0, 10.0})
            if ((pas = fois * unite) >= voulu) break;
        bas = pas * std::floor(mini / pas);
        haut = pas * std::ceil(maxi / pas);
    }
    double part(double v) const { return (v - bas) / (haut - bas); }
};

/// Its top is round, its foot stands on the line of zero.
void barre(wxGraphicsContext& gc, double x, double zero, double largeur, double hauteur, double rayon, const wxColour& couleur) {
    gc.SetPen(*wxTRANSPARENT_PEN);
    gc.SetBrush(wxBrush(couleur));
    // Y grows downward: a negative height is a bar hanging below the line of zero, left square.
    if (hauteur <= 0) return gc.DrawRectangle(x, zero, largeur, -hauteur);
    // A larger radius would make the arcs overshoot the bar: one 20 wide and 3 high gets 3, not 6.
    const double r = std::min({rayon, largeur / 2, hauteur});
    auto forme = gc.CreatePath();
    forme.MoveToPoint(x, zero);
    forme.AddLineToPoint(x, zero - hauteur + r);
    forme.AddArc(x + r, zero - hauteur + r, r, M_PI, 1.5 * M_PI, true);
    forme.AddLineToPoint(x + largeur - r, zero - hauteur);
    forme.AddArc(x + largeur - r, zero - hauteur + r, r, 1.5 * M_PI, 0, true);
    forme.AddLineToPoint(x + largeur, zero);
    forme.CloseSubpath();
    gc.FillPath(forme);
}

}  // namespace

std::string compact(double montant) {
    const double a = std::abs(montant);
    // Largest threshold first, compared without the sign so that negative amounts shorten too.
    // 1500000 becomes 1.5 with one decimal, 45000 becomes 45 with none.
    for (const auto& [seuil, suffixe] : {std::pair(1e9, " Md"), {1e6, " M"}, {1e3, " k"}}) {
        if (a < seuil) continue;
        const double quotient = montant / seuil;
        return affichage::quantite(quotient, std::abs(quotient) < 10 ? 1 : 0) + tr(suffixe);
    }
    return affichage::entier(arrondi(montant));
}

// No series at all counts as empty too, since all_of holds on an empty range. tracer thus runs
// with at least one group and one series.
bool Graphe::vide() const {
    return groupes.empty() || std::ranges::all_of(series, [](const Serie& s) {
               return std::ranges::all_of(s.valeurs, [](double v) { return v == 0; });
           });
}

Graphique::Graphique(wxWindow* parent) : Panel(parent) {
    SetMinSize(FromDIP(wxSize(260, 188)));
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); });
    Bind(wxEVT_MOTION, [this](wxMouseEvent& e) { survoler(e.GetX()); });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { survoler(-1); });
}

void Graphique::mettre(Graphe graphe) {
    graphe_ = std::move(graphe);
    for (std::size_t i = 0; i < graphe_.series.size(); ++i) {
        auto& serie = graphe_.series[i];
        // Missing values become 0 and extra ones are dropped, because survoler and tracer index
        // valeurs by group without a check.
        serie.valeurs.resize(graphe_.groupes.size());
        if (!serie.couleur.IsOk()) serie.couleur = vn_theme::colour(vn_theme::CHART_SERIES[i % vn_theme::CHART_SERIES.size()]);
    }
    // The old geometry belongs to the former data; once cleared, its pas of 0 makes survoler find
    // nothing until the next paint.
    zone_ = {};
    survoler(-1);
    Refresh();
}

void Graphique::survoler(int x) {
    int groupe = -1;
    const int n = static_cast<int>(graphe_.groupes.size());
    if (x >= zone_.gauche && x <= zone_.gauche + zone_.largeur && zone_.pas > 0) {
        const double place = (x - zone_.gauche) / zone_.pas;
        // A bar group owns a whole band, hence floor; a curve point owns half a step on either
        // side, hence round. The clamp serves the right edge: with 12 bands of 50, 600 gives 12,
        // brought back to 11.
        groupe = std::clamp(static_cast<int>(graphe_.type == Graphe::COURBE ? std::round(place) : std::floor(place)), 0, n - 1);
    }
    if (groupe == survole_) return;
    survole_ = groupe;
    if (groupe < 0) return UnsetToolTip();
    const auto i = static_cast<std::size_t>(groupe);
    std::string texte = graphe_.groupes[i];
    for (const auto& serie : graphe_.series) {
        const std::string valeur = affichage::argent(serie.valeurs[i]);
        texte += "\n" + (serie.nom.empty() ? valeur : tr_valeur(serie.nom, valeur));
    }
    wxWindow::SetToolTip(en_wx(texte));
}

void Graphique::peindre(vn_theme::Contexte& p) {
    const auto dip = [this](int n) { return double(FromDIP(n)); };
    auto& gc = *p.gc;
    const double bord = dip(9), haut = dip(2), marge = dip(16);
    const wxRect2DDouble carte(bord, haut, p.largeur - 2 * bord, p.hauteur - haut - dip(20));
    if (carte.m_width <= 0 || carte.m_height <= 0) return;
    vn_theme::card(gc, carte.m_x, carte.m_y, carte.m_width, carte.m_height, dip(vn_theme::RADIUS_CARD));

    // The names of the series at the end of the line, then the title in what is left of it.
    const double debut = carte.m_x + marge, y = carte.m_y + dip(12);
    const double ligne = mesurer(gc, "0", bold(11), C::TEXT).h;
    double fin = carte.GetRight() - marge;
    // Placed from the right edge leftward, last series first, so that they read in order; fin ends
    // up as the limit for the title.
    if (graphe_.series.size() > 1)
        for (auto serie = graphe_.series.rbegin(); serie != graphe_.series.rend(); ++serie) {
            const auto t = mesurer(gc, serie->nom, font(9), C::TEXT2);
            fin -= t.l;
            gc.DrawText(a_lire(serie->nom), fin, y + (ligne - t.h) / 2);
            fin -= dip(14);
            vn_theme::rounded(gc, fin, y + (ligne - dip(8)) / 2, dip(8), dip(8), dip(4), serie->couleur);
            fin -= dip(14);
        }
    const std::string titre = vn_theme::abreger(gc, graphe_.titre, bold(11), std::max(dip(40), fin - debut));
    const auto t = mesurer(gc, titre, bold(11), C::TEXT);
    gc.DrawText(a_lire(titre), debut, y);
    const auto sous_titre = mesurer(gc, graphe_.sous_titre, font(9), C::TEXT2);
    if (debut + t.l + dip(12) + sous_titre.l <= fin)
        gc.DrawText(a_lire(graphe_.sous_titre), debut + t.l + dip(12), y + t.h - sous_titre.h - 1);

    const double dessus = y + ligne + dip(10);
    // Cleared before the early exits here and in tracer, so that a card without a plot answers no
    // hover.
    zone_ = {};
    if (graphe_.vide()) {
        if (!graphe_.titre.empty())
            vn_theme::centrer(gc, tr("Aucune donnée à représenter sur cette période"), carte, font(9), C::TEXT2);
        return;
    }
    tracer(gc, {debut, dessus, carte.GetRight() - marge - debut, carte.GetBottom() - dip(10) - dessus});
}

void Graphique::tracer(wxGraphicsContext& gc, const wxRect2DDouble& dans) {
    const auto dip = [this](int n) { return double(FromDIP(n)); };
    const Echelle echelle(graphe_);
    double axe = 0, hauteur_texte = 0;
    // A first pass only to measure: the widest figure sets the gutter left of the plot. The half
    // step of tolerance keeps the top line despite the rounding errors that the additions pile up.
    for (double v = echelle.bas; v <= echelle.haut + echelle.pas / 2; v += echelle.pas) {
        const auto t = mesurer(gc, compact(v), font(8), C::TEXT2);
        axe = std::max(axe, t.l + dip(8));
        hauteur_texte = t.h;
    }
    const double gauche = dans.m_x + axe, haut = dans.m_y + hauteur_texte / 2, largeur = dans.m_width - axe;

    const std::size_t n = graphe_.groupes.size(), series = graphe_.series.size();
    const bool courbe = graphe_.type == Graphe::COURBE;
    // Bars share the width in n bands, a curve in n - 1 intervals: 600 for 12 groups gives 50 or
    // about 54.5. A lone point takes the whole width, which avoids dividing by zero.
    const double pas = !courbe ? largeur / double(n) : n > 1 ? largeur / double(n - 1) : largeur;

    // Names under the groups: thinned out where there are many. A few stand on two lines rather than cut.
    const bool tous = !courbe && n <= 12;
    double plus_long = 0;
    std::size_t lignes = 1;
    std::vector<std::vector<std::string>> noms;
    for (const auto& nom : graphe_.groupes) plus_long = std::max(plus_long, mesurer(gc, nom, font(8), C::TEXT2).l);
    // Where one breaks, so do those of its length: months look alike.
    const double place = pas - dip(6), coupe = plus_long > place ? std::min(place, 0.7 * plus_long) : place;
    for (const auto& nom : graphe_.groupes) {
        // With a place of 44 and a longest name of 60, coupe is 42: a name 43 wide breaks as well,
        // though it would fit.
        auto& lus = noms.emplace_back(tous ? vn_theme::en_lignes(gc, nom, font(8), coupe) : std::vector{nom});
        // Beyond two lines, the second takes all the rest of the name, to be shortened below. The
        // + 1 skips the single separator after the first line.
        if (lus.size() > 2) lus = {lus[0], nom.substr(lus[0].size() + 1)};
        if (tous)
            for (auto& ligne : lus) ligne = vn_theme::abreger(gc, ligne, font(8), place);
        lignes = std::max(lignes, lus.size());
    }
    // The longest name plus a gap decides for all: 48 over a pas of 20 shows one name in three.
    const auto saut = tous ? 1 : std::max<std::size_t>(1, static_cast<std::size_t>(std::ceil((plus_long + dip(8)) / pas)));

    const double hauteur = dans.GetBottom() - hauteur_texte * double(lignes) - dip(6) - haut;
    if (largeur <= 0 || hauteur <= 0) return;
    const auto y = [&](double v) { return haut + hauteur - echelle.part(v) * hauteur; };
    for (double v = echelle.bas; v <= echelle.haut + echelle.pas / 2; v += echelle.pas) {
        vn_theme::rounded(gc, gauche, std::round(y(v)), largeur, 1, 0, C::BORDER);
        // Steps added up from a negative foot may miss zero by a hair; such a remainder is
        // labelled as plain 0.
        const std::string repere = compact(std::abs(v) < echelle.pas / 2 ? 0 : v);
        const auto t = mesurer(gc, repere, font(8), C::TEXT2);
        gc.DrawText(a_lire(repere), gauche - dip(8) - t.l, y(v) - t.h / 2);
    }

    const auto x = [&](std::size_t i) {
        return !courbe ? gauche + (double(i) + 0.5) * pas : n > 1 ? gauche + double(i) * pas : gauche + largeur / 2;
    };
    zone_ = {gauche, largeur, pas};

    if (courbe) {
        for (const auto& serie : graphe_.series) {
            auto trait = gc.CreatePath();
            for (std::size_t i = 0; i < n; ++i)
                i ? trait.AddLineToPoint(x(i), y(serie.valeurs[i])) : trait.MoveToPoint(x(i), y(serie.valeurs[i]));
            // Only a lone curve is filled, as several areas would cover one another. The area
            // closes on the line of zero, not on the foot of the plot, so negative stretches fill
            // upward.
            if (series == 1 && n > 1) {
                auto aire = gc.CreatePath();
                aire.AddPath(trait);
                aire.AddLineToPoint(x(n - 1), y(0));
                aire.AddLineToPoint(x(0), y(0));
                aire.CloseSubpath();
                gc.SetBrush(wxBrush(vn_theme::colour(vn_theme::CHART_AREA)));
                gc.FillPath(aire);
            }
            gc.SetPen(wxPen(serie.couleur, FromDIP(3)));
            gc.StrokePath(trait);
            for (std::size_t i = 0; n <= 36 && i < n; ++i) {
                gc.SetBrush(wxBrush(C::SURFACE));
                gc.SetPen(wxPen(series == 1 && i == n - 1 ? C::AMBER : serie.couleur, FromDIP(2)));
                gc.DrawEllipse(x(i) - dip(4), y(serie.valeurs[i]) - dip(4), dip(8), dip(8));
            }
        }
    } else {
        // The cap of 56 a series keeps bars from growing too wide when groups are few. With a pas
        // of 100, one series gets 56; two share 78, each 39 less a gap of 2.
        const double groupe = std::min(pas * (series == 1 ? 0.6 : 0.78), dip(56) * double(series)),
                     part = groupe / double(series);
        for (std::size_t s = 0; s < series; ++s) {
            const auto& serie = graphe_.series[s];
            // The best one of a single series stands out.
            const auto meilleur = std::ranges::max_element(serie.valeurs) - serie.valeurs.begin();
            for (std::size_t i = 0; i < n; ++i) {
                const double v = serie.valeurs[i];
                if (v == 0) continue;
                // A series without a positive value has no best one, and among equals only the
                // first is marked.
                const bool marque =
                    series == 1 && n > 1 && v > 0 && std::ssize(serie.valeurs) > 0 && static_cast<std::ptrdiff_t>(i) == meilleur;
                barre(gc, x(i) - groupe / 2 + part * double(s), y(0), std::max(1.0, series > 1 ? part - dip(2) : part),
                      y(0) - y(v), dip(6), marque ? C::AMBER : serie.couleur);
            }
        }
    }

    // Names centred near the ends may overrun the plot by 12, within the margin of 16 that peindre
    // leaves inside the card.
    const double bord = dans.m_x - dip(12), fin = dans.GetRight() + dip(12);
    for (std::size_t i = 0; i < n; i += saut)
        for (double sous = haut + hauteur + dip(6); const auto& ligne : noms[i]) {
            const auto t = mesurer(gc, ligne, font(8), C::TEXT2);
            gc.DrawText(a_lire(ligne), std::min(std::max(x(i) - t.l / 2, bord), fin - t.l), sous);
            sous += t.h;
        }
}

}  // namespace ui

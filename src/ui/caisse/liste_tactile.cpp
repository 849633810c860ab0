/*
 * Draws a sliding list of tall rows under fixed titles and turns presses, wheel and arrow keys
 * into a chosen row. A press only records the row aimed at and whether it was a double click;
 * agir() then decides between choosing, activating and ignoring a slide. The sliding offset lives
 * in glissement_, which must be measured again whenever the number of rows or the window height
 * changes. Drawing works out the column widths from the rows, then paints rows, bar and titles
 * from that same offset.
 */
#include "ui/caisse/liste_tactile.h"

#include "utils/langues.h"

using ui::C;
using vn_theme::mesurer;

static constexpr int MARGE = 8;

ListeTactile::ListeTactile(wxWindow* parent, std::vector<Colonne> colonnes, Actions actions, int hauteur_rangee, std::size_t nom)
    : Controle(parent, {}, {-1, 2 * hauteur_rangee}),
      colonnes_(std::move(colonnes)),
      actions_(std::move(actions)),
      hauteur_(FromDIP(hauteur_rangee)),
      nom_(nom) {
    Bind(wxEVT_MOTION, [this](wxMouseEvent& e) {
        if (e.LeftIsDown() && glissement_.suivre(e.GetY())) Refresh();
    });
    Bind(wxEVT_MOUSEWHEEL, [this](wxMouseEvent& e) {
        glissement_.aller(glissement_.decalage() - (e.GetWheelRotation() > 0 ? hauteur_ : -hauteur_));
        Refresh();
    });
    // The titles do not slide, so their height is taken off the window. A smaller window could
    // hide the chosen row, hence the call that brings it back into view.
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        glissement_.mesurer(nombre() * hauteur_, GetClientSize().y - hauteur_titres());
        if (choisie_ >= 0) glissement_.montrer(choisie_ * hauteur_, (choisie_ + 1) * hauteur_);
        e.Skip();
    });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        if (e.GetKeyCode() == WXK_DOWN || e.GetKeyCode() == WXK_UP)
            parcourir(e.GetKeyCode() == WXK_DOWN ? 1 : -1);
        else
            e.Skip();
    });
}

// With nothing chosen, both directions land on the first row: -1 + 1 gives 0, and -1 - 1 is
// clamped from -2 to 0. An empty list must leave first, as the upper bound of the clamp would be
// -1. The choice is announced even when the row stays the same at either end.
void ListeTactile::parcourir(int pas) {
    if (nombre() == 0) return;
    choisir(std::clamp(choisie_ + pas, 0, nombre() - 1));
    if (actions_.choix) actions_.choix();
}

// The new height is measured before choosing, because choisir() may slide the list to the row.
// Nothing is announced through actions_.choix.
void ListeTactile::remplir(std::vector<Rangee> rangees, int choisie) {
    rangees_ = std::move(rangees);
    glissement_.mesurer(nombre() * hauteur_, GetClientSize().y - hauteur_titres());
    choisir(choisie);
}

// An index out of range clears the choice. The caller is not notified; parcourir() and agir() do
// that themselves.
void ListeTactile::choisir(int i) {
    choisie_ = i >= 0 && i < nombre() ? i : -1;
    if (choisie_ >= 0) glissement_.montrer(choisie_ * hauteur_, (choisie_ + 1) * hauteur_);
    Refresh();
}

void ListeTactile::presser(const wxMouseEvent& e) {
    Controle::presser(e);
    glissement_.poser(e.GetY());
    const int y = e.GetY() - hauteur_titres();
    // With rows of 48, titles of 28 and an offset of 96, a press at 60 gives (32 + 96) / 48 = row
    // 2. A press on the titles must be set apart as -1, since it could otherwise fall on a row
    // hidden above. A press under the last row gives an index too large, which agir() refuses.
    visee_ = y < 0 ? -1 : (y + glissement_.decalage()) / hauteur_;
    deux_fois_ = e.LeftDClick();
}

void ListeTactile::agir() {
    if (glissement_.glisse() || visee_ < 0 || visee_ >= nombre()) return;
    // Worked out before choisir() changes choisie_. A double click on a row that was not yet
    // chosen therefore only chooses it.
    const bool activer = deux_fois_ && visee_ == choisie_ && actions_.activation;
    choisir(visee_);
    // A local copy, so the callable outlives the call even if the action destroys this list.
    const ui::Action action = activer ? actions_.activation : actions_.choix;
    if (action) action();
}

/// Figures get what they need, the name all the rest.
std::vector<double> ListeTactile::largeurs(vn_theme::Contexte& p) const {
    const double marge = FromDIP(MARGE);
    std::vector<double> larges(colonnes_.size());
    double reste = p.largeur - FromDIP(5);  // where the bar stands
    // Text aligned on the right already stops a margin short of its column's edge. Other text
    // would run right up to the bar, so a margin is set aside for it.
    if (colonnes_.back().alignement != Alignement::DROITE) reste -= marge;
    for (std::size_t c = 0; c < colonnes_.size(); ++c) {
        if (c == nom_) continue;
        double large =
            std::max<double>(FromDIP(colonnes_[c].mini), mesurer(*p.gc, tr(colonnes_[c].titre), ui::bold(10), C::TEXT2).l);
        // All rows are measured, not just the visible ones, so columns keep their width while the
        // list slides. A minimum of 60, a title of 40 and a widest figure of 75 give 75 plus the
        // margin. Each row must have exactly one cell per column, as cells and columns are indexed
        // together without a check.
        for (const auto& rangee : rangees_) large = std::max(large, mesurer(*p.gc, rangee.cellules[c], ui::bold(12), C::TEXT).l);
        larges[c] = large + marge;
        reste -= larges[c];
    }
    larges[nom_] = reste;
    return larges;
}

void ListeTactile::dessiner(vn_theme::Contexte& p) {
    auto& gc = *p.gc;
    const double marge = FromDIP(MARGE), titres = hauteur_titres();
    vn_theme::rounded(gc, 0, 0, p.largeur, p.hauteur, FromDIP(vn_theme::RADIUS_ITEM), C::SURFACE);
    const auto larges = largeurs(p);
    gc.Clip(0, titres, p.largeur, p.hauteur - titres);
    // Starts at the first row that shows, even partly: with rows of 48 and an offset of 100, that
    // is row 2, placed 4 above the bottom of the titles. The clip keeps that part off the titles.
    for (int i = glissement_.decalage() / hauteur_; i < nombre(); ++i) {
        const double y = titres + i * hauteur_ - glissement_.decalage();
        if (y > p.hauteur) break;
        dessiner_rangee(p, i, y, larges);
    }
    // The bar takes the share of the window in the whole content, but never less than 24 scaled
    // pixels. A window of 300 with a maximum offset of 300 gives a bar of 150, which touches the
    // bottom when the offset is 300. A maximum of 0 draws none and avoids the division.
    if (const int maximum = glissement_.maximum()) {
        const double fenetre = p.hauteur - titres, barre = std::max(fenetre * fenetre / (fenetre + maximum), 1.0 * FromDIP(24));
        vn_theme::rounded(gc, p.largeur - FromDIP(4), titres + (fenetre - barre) * glissement_.decalage() / maximum, FromDIP(4),
                          barre, FromDIP(2), C::ICON_MUTED);
    }
    // The titles lie outside the clipped area and would not appear without this.
    gc.ResetClip();
    double x = 0;
    for (std::size_t c = 0; c < colonnes_.size(); ++c) {
        const std::string titre = tr(colonnes_[c].titre);
        const auto t = mesurer(gc, titre, ui::bold(10), C::TEXT2);
        const double debut = colonnes_[c].alignement == Alignement::DROITE ? x + larges[c] - marge - t.l : x + marge;
        gc.DrawText(ui::a_lire(titre), p.x(debut, t.l), (titres - t.h) / 2);
        x += larges[c];
    }
    vn_theme::rounded(gc, 0, titres - 1, p.largeur, 1, 0, C::BORDER);
    if (rangees_.empty() && *vide_) {
        const auto lignes = vn_theme::en_lignes(gc, tr(vide_), ui::font(11), p.largeur - 2 * marge);
        const double pas = mesurer(gc, lignes.front(), ui::font(11), C::TEXT2).h;
        double y = titres + (p.hauteur - titres - pas * static_cast<double>(lignes.size())) / 2;
        for (const std::string& ligne : lignes) {
            vn_theme::centrer(gc, ligne, {0, y, p.largeur, pas}, ui::font(11), C::TEXT2);
            y += pas;
        }
    }
    anneau(p);
}

void ListeTactile::dessiner_rangee(vn_theme::Contexte& p, int i, double y, const std::vector<double>& largeurs) const {
    auto& gc = *p.gc;
    const double marge = FromDIP(MARGE);
    const Rangee& r = rangee(i);
    if (i == choisie_)
        vn_theme::rounded(gc, 0, y + 1, p.largeur, hauteur_ - 2, FromDIP(vn_theme::RADIUS_ITEM), C::SELECTED);
    else
        vn_theme::rounded(gc, marge, y + hauteur_ - 1, p.largeur - 2 * marge, 1, 0, C::BORDER);

    double x = 0;
    for (std::size_t c = 0; c < r.cellules.size(); ++c) {
        if (c == nom_) {
            dessiner_nom(p, r, x, y, largeurs[c]);
        } else {
            const wxFont police = c + 1 == r.cellules.size() ? ui::bold(12) : ui::font(11);
            const auto t = mesurer(gc, r.cellules[c], police, C::TEXT);
            const double debut = colonnes_[c].alignement == Alignement::DROITE ? x + largeurs[c] - marge - t.l : x + marge;
            gc.DrawText(ui::a_lire(r.cellules[c]), p.x(debut, t.l), y + (hauteur_ - t.h) / 2);
        }
        x += largeurs[c];
    }
}

/// In two lines when it is long; in one over its detail.
void ListeTactile::dessiner_nom(vn_theme::Contexte& p, const Rangee& r, double x, double y, double largeur) const {
    auto& gc = *p.gc;
    const wxFont nom = ui::bold(11), petit = ui::font(9);
    const double marge = FromDIP(MARGE), haut = mesurer(gc, "0", nom, C::TEXT).h,
                 bas = r.detail.empty() ? 0 : mesurer(gc, r.detail, petit, C::SUCCESS_TEXT).h;
    // A second line is allowed only without a detail and when the row can hold it: lines of 17 fit
    // twice in a row of 48, not in one of 30. The block is then centred, here starting (48 - 34) /
    // 2 = 7 below the top of the row.
    const auto lignes =
        tactile::couper(gc, r.cellules[nom_], nom, largeur - 2 * marge, r.detail.empty() && 2 * haut <= hauteur_ ? 2 : 1);
    double texte_y = y + (hauteur_ - haut * static_cast<double>(lignes.size()) - bas) / 2;
    for (const auto& ligne : lignes) {
        gc.DrawText(ui::a_lire(ligne), p.x(x + marge, mesurer(gc, ligne, nom, C::TEXT).l), texte_y);
        texte_y += haut;
    }
    if (!r.detail.empty())
        gc.DrawText(ui::a_lire(r.detail), p.x(x + marge, mesurer(gc, r.detail, petit, C::SUCCESS_TEXT).l), texte_y);
}

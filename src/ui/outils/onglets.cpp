/*
 * Draws two tab bars, a row and a scrolling column, and turns mouse and keys into a page index
 * handed to the registered callbacks. In both, choisir is the user's way in: it calls set_active
 * and then the callbacks, while set_active alone stays silent. The row works out its borders at
 * each paint, and the mouse is read against the borders of the last one. The column builds its
 * list of rows whenever its tabs or folded sections change, and painting, pointing, scrolling and
 * the arrow keys all read that list.
 */
#include "ui/outils/onglets.h"

#include "base/textes.h"
#include "ui/outils/application.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

#include <numeric>

namespace ui {
template <class Base>
void Onglets<Base>::ecrire(wxGraphicsContext& gc, int i, const std::string& libelle, const wxFont& police,
                           const wxColour& normale, const wxRect2DDouble& dans, bool centre) {
    // A greyed tab ignores the colour it is given: the active one takes the ordinary secondary
    // colour so that it still stands out from the other greyed ones.
    const bool grise = grises_.contains(i);
    const wxColour& couleur = !grise ? normale : i == active_ ? C::TEXT2 : C::ICON_MUTED;
    const std::string texte = tr_libelle(libelle);
    const vn_theme::Taille t = vn_theme::mesurer(gc, texte, police, couleur);
    // Both are zero for an ordinary tab, so the block to place is then the text alone.
    const int cadenas = grise ? this->FromDIP(12) : 0, ecart = grise ? this->FromDIP(5) : 0;
    const double total = t.l + ecart + cadenas;
    // Text, gap and lock are placed as one block: a text of 60 with a gap of 5 and a lock of 12
    // makes 77, which starts 61.5 into a box 200 wide when centred. Uncentred, it sits against the
    // side where reading starts.
    double x = centre ? dans.m_x + (dans.m_width - total) / 2 : miroir_ ? dans.GetRight() - total : dans.m_x;
    const double y = dans.m_y + (dans.m_height - t.h) / 2;
    // In a mirrored bar the lock stands left of the text, so the text moves right by the lock and
    // the gap.
    gc.DrawText(a_lire(texte), x + (miroir_ ? cadenas + ecart : 0), y);
    if (grise)
        gc.DrawBitmap(get_icon("lock", 12, couleur).GetBitmapFor(this), miroir_ ? x : x + t.l + ecart,
                      dans.m_y + (dans.m_height - cadenas) / 2, cadenas, cadenas);
}

// A row above the pages ----------------------------------------------------------------------------------------

TabBar::TabBar(wxWindow* parent, std::vector<std::string> libelles) : Onglets(parent, 0), libelles_(std::move(libelles)) {
    SetMinSize({-1, FromDIP(36)});
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); }, vn_theme::SURFACE);
    const auto survoler = [this](int i) {
        // The mouse sends many moves within one tab; only a change of tab is worth a repaint.
        if (survolee_ == i) return;
        survolee_ = i;
        Refresh();
    };
    Bind(wxEVT_MOTION, [=, this](wxMouseEvent& e) { survoler(sous(e.GetX())); });
    Bind(wxEVT_LEAVE_WINDOW, [=](wxMouseEvent&) { survoler(-1); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) { choisir(sous(e.GetX())); });
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        // Right gives 1, Left gives -1 and other keys 0. In a mirrored row tab 0 is at the right
        // end, so the sign turns and Right leads to the previous index.
        const int pas = (e.GetKeyCode() == WXK_RIGHT) - (e.GetKeyCode() == WXK_LEFT);
        const int i = active_ + (miroir_ ? -pas : pas);
        if (!pas) {
            // With wxWANTS_CHARS the Tab key arrives here instead of moving the focus, so the move
            // has to be made by hand or the keyboard would be stuck in the bar.
            if (e.GetKeyCode() == WXK_TAB)
                Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward);
            else
                e.Skip();
        } else if (i >= 0 && i < static_cast<int>(libelles_.size())) {
            // Reached only for an index that exists: at either end the arrow does nothing and does
            // not wrap round.
            choisir(i);
        }
    });
}

void TabBar::set_libelle(int i, const std::string& libelle) {
    // The index is not checked, so it must be that of an existing tab. The new text may change the
    // widths of all tabs, which the repaint works out.
    libelles_[static_cast<std::size_t>(i)] = libelle;
    Refresh();
}

void TabBar::set_active(int i) {
    // The inner max keeps the upper bound from falling below the lower one when there are no tabs;
    // active_ is then 0.
    active_ = std::clamp(i, 0, std::max(0, static_cast<int>(libelles_.size()) - 1));
    Refresh();
}

void TabBar::choisir(int i) {
    set_active(i);
    // Passes active_ rather than i, since set_active may have brought i back into range. The
    // callbacks run even when the tab was already active.
    prevenir(active_);
}

int TabBar::sous(int x) const {
    const double ou = miroir_ ? GetClientSize().x - x : x;
    // Finds the first border beyond the point; the tab is the one before it. With borders 0, 100,
    // 200, 300 and a point at 150, that is border 2, hence tab 1. A point past the end gives the
    // last tab, and with no borders yet the clamp gives 0.
    const auto apres = std::ranges::upper_bound(bords_, ou);
    return std::clamp(static_cast<int>(apres - bords_.begin()) - 1, 0, std::max(0, static_cast<int>(libelles_.size()) - 1));
}

int TabBar::milieu(int i) const {
    const auto debut = static_cast<std::size_t>(i);
    // A tab needs both its borders, so the answer is 0 before the first paint and for an index
    // past the last tab.
    if (debut + 1 >= bords_.size()) return 0;
    const int ou = static_cast<int>((bords_[debut] + bords_[debut + 1]) / 2);
    return miroir_ ? GetClientSize().x - ou : ou;
}

/// A text in two lines as short as can be.
static std::vector<std::string> en_deux_lignes(wxGraphicsContext& gc, const std::string& texte, const wxFont& police,
                                               double& largeur) {
    // Tries a break at each space and keeps the one whose wider half is the narrowest. A text
    // without a space stays on one line, and largeur receives the width of the widest line kept.
    std::vector<std::string> lignes{texte};
    largeur = vn_theme::mesurer(gc, texte, police, C::TEXT).l;
    for (auto blanc = texte.find(' '); blanc != std::string::npos; blanc = texte.find(' ', blanc + 1)) {
        const std::string debut = texte.substr(0, blanc), fin = texte.substr(blanc + 1);
        const double large =
            std::max(vn_theme::mesurer(gc, debut, police, C::TEXT).l, vn_theme::mesurer(gc, fin, police, C::TEXT).l);
        // The strict comparison keeps the first of equally good breaks.
        if (large < largeur) largeur = large, lignes = {debut, fin};
    }
    return lignes;
}

/// Equal tabs, unless a text needs more than its share.
void TabBar::repartir(vn_theme::Contexte& p) {
    // Measured in bold, the widest form a tab takes, so that widths do not shift when another tab
    // becomes active. A greyed tab asks for 29 instead of 12: the 17 more are the lock and its gap
    // in ecrire.
    std::vector<double> besoins;
    for (std::size_t i = 0; i < libelles_.size(); ++i)
        besoins.push_back(vn_theme::mesurer(*p.gc, tr_libelle(libelles_[i]), bold(9), C::TEXT).l +
                          FromDIP(grises_.contains(static_cast<int>(i)) ? 29 : 12));
    const auto somme = [&] { return std::accumulate(besoins.begin(), besoins.end(), 0.0); };
    // An empty lignes_ is what tells peindre that one line is enough.
    lignes_.clear();
    if (somme() > p.largeur) {
        for (std::size_t i = 0; i < libelles_.size(); ++i) {
            // Replaces the need of the tab, through the reference, by that of its two-line form.
            // No lock is drawn in that form, so none is counted.
            lignes_.push_back(en_deux_lignes(*p.gc, tr_libelle(libelles_[i]), bold(8), besoins[i]));
            besoins[i] += FromDIP(6);
        }
        // Still too wide: all needs shrink in the same proportion. Needs of 150 and 250 in a width
        // of 300 become 112.5 and 187.5, and peindre shortens the lines that no longer fit.
        if (const double trop = somme() / p.largeur; trop > 1)
            for (double& besoin : besoins) besoin /= trop;
    }
    const double n = std::max<double>(1, static_cast<double>(besoins.size())), part = p.largeur / n;
    // Needs of 140, 60 and 40 in a width of 300 do not all fit a share of 100, so the spare 60 is
    // split in three and the tabs become 160, 80 and 60. Either way they fill the whole width.
    const bool egales = std::ranges::all_of(besoins, [&](double besoin) { return besoin <= part; });
    const double reste = (p.largeur - somme()) / n;
    bords_ = {0};
    for (const double besoin : besoins) bords_.push_back(bords_.back() + (egales ? part : besoin + reste));
}

void TabBar::peindre(vn_theme::Contexte& p) {
    auto& gc = *p.gc;
    const int n = static_cast<int>(libelles_.size());
    const double h = p.hauteur;
    // Must come before the drawing: it fills the borders and lines read below. Doing it at each
    // paint also covers a new size, label or lock.
    repartir(p);
    vn_theme::rounded(gc, 0, h - 1, p.largeur, 1, 0, C::BORDER);
    for (int i = 0; i < n; ++i) {
        // Borders count from the side where reading starts; only here are they turned into a place
        // from the left.
        const double debut = bords_[static_cast<std::size_t>(i)], l = bords_[static_cast<std::size_t>(i) + 1] - debut,
                     x = miroir_ ? p.largeur - debut - l : debut;
        const bool active = i == active_;
        if (active) {
            vn_theme::rounded(gc, x, 0, l, h, 0, C::BG);
            vn_theme::rounded(gc, x + 6, h - 3, l - 12, 3, 2, C::ACCENT);
            if (HasFocus() && au_clavier()) vn_theme::anneau(gc, {x, 0, l, h});
        } else if (i == survolee_) {
            vn_theme::rounded(gc, x + 2, 2, l - 4, h - 4, 6, C::SURFACE_ALT);
        }
        const wxColour& couleur = active ? C::INFO_TEXT : C::TEXT2;
        if (lignes_.empty()) {
            ecrire(gc, i, libelles_[static_cast<std::size_t>(i)], active ? bold(9) : font(9), couleur, {x, 0, l, h}, true);
            continue;
        }
        const auto& lignes = lignes_[static_cast<std::size_t>(i)];
        const wxFont police = active ? bold(8) : font(8);
        // The height of one digit serves for every line, so that lines with and without tall
        // letters stay evenly spaced. In a height of 36, two lines of 12 start at 6.
        const double haute = vn_theme::mesurer(gc, "0", police, couleur).h;
        double y = (h - haute * static_cast<double>(lignes.size())) / 2;
        for (const std::string& ligne : lignes) {
            vn_theme::centrer(gc, vn_theme::abreger(gc, ligne, police, l - 2), {x, y, l, haute}, police,
                              grises_.contains(i) ? C::ICON_MUTED : couleur);
            y += haute;
        }
    }
}

// A column beside them -----------------------------------------------------------------------------------------

namespace {
// Sizes before scaling with FromDIP, except PAS, the scroll step, which is in plain pixels: scroll
// positions are multiplied or divided by it as it stands.
constexpr int RANGEE = 30, TITRE = 26, LARGEUR = 210, MARGE_TEXTE = 22, PAS = 8;
}

VerticalTabBar::VerticalTabBar(wxWindow* parent, std::vector<Onglet> onglets) : Onglets(parent, wxVSCROLL) {
    SetScrollRate(0, PAS);
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); }, vn_theme::BG);
    Bind(wxEVT_MOTION, [this](wxMouseEvent& e) { survoler(e.GetPosition()); });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { survoler({-1, -1000}); });
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& e) {
        SetFocus();
        cliquer(e.GetPosition());
    });
    Bind(wxEVT_KEY_DOWN, &VerticalTabBar::sur_touche, this);
    set_items(std::move(onglets));
}

void VerticalTabBar::set_items(std::vector<Onglet> onglets) {
    onglets_ = std::move(onglets);
    // The copy is needed: the method clears repliees_ before it reads its argument.
    set_sections_repliees(Sections(repliees_));
}

void VerticalTabBar::set_sections_repliees(const Sections& sections) {
    // Keeps only the names that some tab bears, so a section that has gone is forgotten. The
    // on_repli callbacks are not told, as the user did not do it.
    repliees_.clear();
    for (const Onglet& o : onglets_)
        if (sections.contains(o.section)) repliees_.insert(o.section);
    construire();
}

void VerticalTabBar::construire() {
    rangees_.clear();
    int y = 0;
    const auto ajouter = [&](int page, const std::string& texte, int hauteur) {
        rangees_.push_back({page, texte, y, FromDIP(hauteur)});
        y += FromDIP(hauteur);
    };
    // A heading is added when the section differs from that of the tab before, so the tabs of a
    // section must be adjacent or its heading comes twice. For sections none, A, A, B with A
    // folded, the rows are tab 0, heading A, heading B and tab 3, at 0, 30, 56 and 82 before
    // scaling.
    std::string courante;
    for (std::size_t i = 0; i < onglets_.size(); ++i) {
        const Onglet& o = onglets_[i];
        if (!o.section.empty() && o.section != courante) ajouter(-1, o.section, TITRE);
        courante = o.section;
        if (o.section.empty() || !repliees_.contains(o.section)) ajouter(static_cast<int>(i), o.libelle, RANGEE);
    }
    // Large letters, and other languages, take more room.
    int largeur = FromDIP(LARGEUR);
    const wxFont police = bold(10);
    for (const Rangee& r : rangees_) {
        int l = 0, h = 0;
        GetTextExtent(en_wx(tr_libelle(r.texte)), &l, &h, nullptr, nullptr, &police);
        largeur = std::max(largeur, l + 2 * FromDIP(MARGE_TEXTE));
    }
    // The column grows with its longest text from 210 up to 315 before scaling, and no further.
    largeur = std::min(largeur, FromDIP(LARGEUR * 3 / 2));
    SetMinSize({largeur, -1});
    SetVirtualSize(largeur, y + FromDIP(8));
    Refresh();
}

void VerticalTabBar::set_active(int i) {
    i = std::clamp(i, -1, static_cast<int>(onglets_.size()) - 1);
    // Comes before the early return, so that choosing the active tab again still opens its folded
    // section, and before rendre_visible, which finds only tabs that have a row.
    if (i >= 0 && repliees_.erase(onglets_[static_cast<std::size_t>(i)].section)) construire();
    if (i == active_) return;
    active_ = i;
    rendre_visible(i);
    Refresh();
}

void VerticalTabBar::rendre_visible(int i) {
    const int hauteur = GetClientSize().y;
    // Before the bar is shown and given a real height, there is no view to scroll within.
    if (!IsShownOnScreen() || hauteur < 2 * FromDIP(RANGEE)) return;
    const int vu = GetViewStart().y * PAS;
    for (const Rangee& r : rangees_) {
        if (r.page != i) continue;
        if (r.haut < vu) Scroll(0, r.haut / PAS);
        // Scroll counts in steps of 8 pixels, and the added step makes up for the division
        // rounding down. A row from 120 to 150 in a view 100 high needs 50: 50 / 8 + 1 is 7 steps,
        // or 56 pixels.
        if (r.haut + r.hauteur > vu + hauteur) Scroll(0, (r.haut + r.hauteur - hauteur) / PAS + 1);
    }
}

void VerticalTabBar::choisir(int i) {
    set_active(i);
    prevenir(i);
}

const VerticalTabBar::Rangee* VerticalTabBar::sous(int y) const {
    // The mouse gives a place in the window while rows are kept in the whole scrolled height.
    y += GetViewStart().y * PAS;
    for (const Rangee& r : rangees_)
        if (y >= r.haut && y < r.haut + r.hauteur) return &r;
    return nullptr;
}

void VerticalTabBar::survoler(wxPoint ou) {
    const Rangee* r = sous(ou.y);
    const int page = r ? r->page : -1;
    // Page -1 stands both for a heading and for no row at all; the name of the section tells them
    // apart, and one heading from the next.
    const std::string section = r && r->page < 0 ? r->texte : "";
    if (page == survolee_ && section == section_survolee_) return;
    survolee_ = page;
    section_survolee_ = section;
    SetCursor(r ? wxCursor(wxCURSOR_HAND) : wxNullCursor);
    Refresh();
}

void VerticalTabBar::cliquer(wxPoint ou) {
    const Rangee* r = sous(ou.y);
    if (!r) return;
    if (r->page >= 0) return choisir(r->page);
    // A copy, because construire empties the list that r points into.
    const std::string section = r->texte;
    if (!repliees_.erase(section)) repliees_.insert(section);
    construire();
    // Goes through a copy of the list, so a callback may register another without upsetting the
    // loop.
    for (const auto& rappel : std::vector(replis_)) rappel(Sections(repliees_));
    // The rows have moved under a mouse that has not, so what it points at is looked up again.
    survoler(ou);
}

void VerticalTabBar::sur_touche(wxKeyEvent& e) {
    const int touche = e.GetKeyCode();
    if (touche == WXK_TAB) {
        Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward);
        return;
    }
    if (touche != WXK_UP && touche != WXK_DOWN) {
        e.Skip();
        return;
    }
    // The active tab may sit in a folded section: its neighbours are those of its place among the pages.
    int voisine = -1;
    // Rows come in page order, so Up keeps the last page before the active one and Down the first
    // after it. With active page 3 folded away and pages 0, 1 and 5 in view, Up gives 1 and Down
    // gives 5.
    for (const Rangee& r : rangees_) {
        if (r.page < 0) continue;
        if (touche == WXK_UP && r.page < active_) voisine = r.page;
        if (touche == WXK_DOWN && r.page > active_ && voisine < 0) voisine = r.page;
    }
    if (voisine >= 0) choisir(voisine);
}

void VerticalTabBar::peindre(vn_theme::Contexte& p) {
    auto& gc = *p.gc;
    const double l = p.largeur, decalage = GetViewStart().y * PAS;
    // From here on rows are drawn at their place in the whole height, and the shift brings the
    // visible part into the window.
    gc.Translate(0, -decalage);
    p.miroir = miroir_;
    for (const Rangee& r : rangees_) {
        if (r.page < 0) {
            const wxColour& couleur = r.texte == section_survolee_ ? C::INFO_TEXT : C::TEXT2;
            const std::string texte = majuscules(tr_libelle(r.texte));
            const vn_theme::Taille t = vn_theme::mesurer(gc, texte, bold(8), couleur);
            const double y = r.haut + r.hauteur - t.h - 5, cy = y + t.h / 2;
            gc.DrawText(a_lire(texte), p.x(26, t.l), y);
            gc.SetPen(*wxTRANSPARENT_PEN);
            gc.SetBrush(wxBrush(couleur));
            wxGraphicsPath triangle = gc.CreatePath();
            // The triangle points sideways for a folded section and down for an open one.
            if (repliees_.contains(r.texte)) {
                triangle.MoveToPoint(p.x(14), cy - 4), triangle.AddLineToPoint(p.x(19), cy),
                    triangle.AddLineToPoint(p.x(14), cy + 4);
            } else {
                triangle.MoveToPoint(p.x(12), cy - 2), triangle.AddLineToPoint(p.x(20), cy - 2),
                    triangle.AddLineToPoint(p.x(16), cy + 3);
            }
            triangle.CloseSubpath();
            gc.FillPath(triangle);
            continue;
        }
        const bool active = r.page == active_;
        if (active) {
            vn_theme::rounded(gc, 0, r.haut, l, r.hauteur, 0, C::SURFACE);
            vn_theme::rounded(gc, p.x(0, 3), r.haut + 4, 3, r.hauteur - 8, 1.5, C::ACCENT);
            if (HasFocus() && au_clavier()) vn_theme::anneau(gc, {0, double(r.haut), l - 1, double(r.hauteur)});
        } else if (r.page == survolee_) {
            vn_theme::rounded(gc, 4, r.haut + 2, l - 8, r.hauteur - 4, 6, C::BG_STRONG);
        }
        ecrire(gc, r.page, r.texte, active ? bold(10) : font(10), active ? C::INFO_TEXT : C::TEXT,
               {double(FromDIP(MARGE_TEXTE)), double(r.haut), l - 2 * FromDIP(MARGE_TEXTE), double(r.hauteur)}, false);
    }
    // Starting at the scroll offset cancels the shift above, so the border covers the visible
    // height wherever the column is scrolled.
    vn_theme::rounded(gc, p.x(l - 1, 1), decalage, 1, p.hauteur, 0, C::BORDER);
}

}  // namespace ui

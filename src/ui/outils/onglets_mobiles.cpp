/*
 * Shows a row of tabs that can be picked, closed and dragged, with a menu for reaching the ones
 * that do not fit. disposer works out the place of each tab after a change of tabs, active tab or
 * size, and painting and pointing both read those places. A press picks a tab and holds it, moves
 * then swap it with its neighbours, and the release lets it go; closing is only asked of the
 * owner, who must supply the new list through set_items.
 */
#include "ui/outils/onglets_mobiles.h"

#include "ui/outils/application.h"
#include "ui/outils/icons.h"
#include "utils/langues.h"

#include <numeric>

namespace ui {

namespace {
constexpr int HAUTEUR = 38, BORD = 6, MARGE_TEXTE = 14, CROIX = 18, LARGEUR_MIN = 120, LARGEUR_MAX = 240, MENU = 34;
// Answer of sous for the menu button, kept apart from the tab positions and from -1, which means
// nothing is there.
constexpr int SUR_LE_MENU = -2;
}  // namespace

OngletsMobiles::OngletsMobiles(wxWindow* parent) : Onglets(parent, 0) {
    SetMinSize({-1, FromDIP(HAUTEUR)});
    vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); }, vn_theme::BG);
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        disposer();
        e.Skip();
    });
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& e) {
        const int i = sous(e.GetPosition());
        if (i == SUR_LE_MENU) return ouvrir_menu();
        // A press on the cross neither picks nor holds the tab, which leaves the release free to
        // ask for the closing.
        if (i < 0 || sur_croix(i, e.GetPosition())) return;
        choisir(i);
        saisi_ = i;
        // With the mouse captured, moves and the release still arrive here when the pointer leaves
        // the row during a drag.
        if (!HasCapture()) CaptureMouse();
    });
    Bind(wxEVT_MOTION, [this](wxMouseEvent& e) { saisi_ < 0 ? survoler(e.GetPosition()) : glisser(e.GetPosition()); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) {
        if (HasCapture()) ReleaseMouse();
        // Ends the hold and tells in one step whether there was one; a release after a hold never
        // closes a tab, even if it falls on a cross.
        if (std::exchange(saisi_, -1) >= 0) return;
        if (const int i = sous(e.GetPosition()); i >= 0 && sur_croix(i, e.GetPosition())) fermeture_(i);
    });
    // wxWidgets requires a window that captures the mouse to handle the loss of it; the drag
    // simply ends where it stands.
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { saisi_ = -1; });
    Bind(wxEVT_MIDDLE_UP, [this](wxMouseEvent& e) {
        if (const int i = sous(e.GetPosition()); i >= 0 && onglets_[i].fermable) fermeture_(i);
    });
    Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { survoler({-1, -1}); });
    Bind(wxEVT_KEY_DOWN, &OngletsMobiles::sur_touche, this);
}

void OngletsMobiles::set_items(std::vector<Onglet> onglets, int active) {
    onglets_ = std::move(onglets);
    active_ = active;
    // The old position under the mouse may mean another tab in the new list, or none.
    survolee_ = -1;
    disposer();
}

/// Each tab is as wide as its text, a little narrower where that makes them all fit. Else as many show as there is room
/// for, the active one among them.
void OngletsMobiles::disposer() {
    const int place = GetClientSize().x - 2 * FromDIP(BORD), n = static_cast<int>(onglets_.size());
    // Done before the early return so that places_ is always as long as onglets_. A tab not placed
    // below keeps a width of 0, which means it is not shown.
    places_.assign(onglets_.size(), {});
    menu_ = -1;
    Refresh();
    if (!n) return;
    std::vector<int> besoins;
    for (const Onglet& o : onglets_) {
        int l = 0, h = 0;
        const wxFont police = bold(10);
        GetTextExtent(en_wx(tr_libelle(o.libelle)), &l, &h, nullptr, nullptr, &police);
        // Measured in bold, so that a tab keeps its width when it becomes active.
        besoins.push_back(l + FromDIP(2 * MARGE_TEXTE + (o.fermable ? CROIX : 0)) + 2);
    }
    std::vector<int> largeurs = besoins;
    const auto somme = [&](int debut, int fin) { return std::accumulate(largeurs.begin() + debut, largeurs.begin() + fin, 0); };
    if (somme(0, n) > place)
        for (int& l : largeurs) l = std::min(l, FromDIP(LARGEUR_MAX));
    int premier = 0, dernier = n;
    // Four tabs in 600 get at most 150 each, above the minimum of 120, so all of them show. Those
    // that need less keep their own width and leave the rest empty.
    if (somme(0, n) > place && place / n >= FromDIP(LARGEUR_MIN)) {
        for (int& l : largeurs) l = std::min(l, place / n);
    } else if (somme(0, n) > place) {
        // Not all can show: the menu takes the end of the row. The first visible tab moves on only
        // until the active one fits. With six tabs of 200 in a place of 500, 466 are left, so if
        // tab 4 is active the row starts at tab 3 and shows 3 and 4.
        menu_ = FromDIP(BORD) + place - FromDIP(MENU);
        while (premier < active_ && somme(premier, active_ + 1) > menu_ - FromDIP(BORD)) ++premier;
        // Starts after the active tab, or after the first when none is active, then adds tabs
        // while there is room.
        dernier = std::max(active_, premier) + 1;
        while (dernier < n && somme(premier, dernier + 1) <= menu_ - FromDIP(BORD)) ++dernier;
    }
    int x = FromDIP(BORD);
    // A width below the need marks the text as cut, which calls for shortening and a tooltip.
    for (int i = premier; i < dernier; x += largeurs[i++]) places_[i] = {x, largeurs[i], largeurs[i] < besoins[i]};
}

int OngletsMobiles::sous(wxPoint ou) const {
    // The point may be outside during a drag, or be the {-1, -1} sent when the mouse leaves.
    if (!GetClientRect().Contains(ou)) return -1;
    const int x = depuis_le_debut(ou.x);
    if (menu_ >= 0 && x >= menu_) return SUR_LE_MENU;
    for (std::size_t i = 0; i < places_.size(); ++i)
        if (x >= places_[i].x && x < places_[i].x + places_[i].largeur) return static_cast<int>(i);
    return -1;
}

bool OngletsMobiles::sur_croix(int i, wxPoint ou) const {
    const Place& p = places_[i];
    // The whole height of the tab's end counts as the cross. The position must be that of an
    // existing tab.
    return onglets_[i].fermable && depuis_le_debut(ou.x) >= p.x + p.largeur - FromDIP(CROIX + BORD);
}

void OngletsMobiles::choisir(int i) {
    // Picking the active tab again calls no one.
    if (i == active_) return;
    set_active(i);
    prevenir(i);
}

void OngletsMobiles::survoler(wxPoint ou) {
    const int i = sous(ou);
    const bool croix = i >= 0 && sur_croix(i, ou);
    if (i == survolee_ && croix == croix_) return;
    survolee_ = i, croix_ = croix;
    // Only a shortened text needs a tooltip with the full one.
    if (i >= 0 && places_[i].abrege)
        wxWindow::SetToolTip(en_wx(tr_libelle(onglets_[i].libelle)));
    else
        UnsetToolTip();
    Refresh();
}

/// The tab changes places with a neighbour once the mouse is past the middle of it.
void OngletsMobiles::glisser(wxPoint ou) {
    const int x = depuis_le_debut(ou.x), n = static_cast<int>(onglets_.size());
    if (saisi_ >= n) return;  // closed while it was dragged
    for (const int pas : {-1, 1}) {
        const int voisin = saisi_ + pas;
        if (voisin < 0 || voisin >= n) continue;
        const Place& p = places_[voisin];
        // A neighbour without a width is out of view and has no middle to cross. One on the right,
        // starting at 200 and 100 wide, changes places once the mouse reaches 250.
        if (!p.largeur || (pas < 0 ? x > p.x + p.largeur / 2 : x < p.x + p.largeur / 2)) continue;
        std::swap(onglets_[saisi_], onglets_[voisin]);
        // The held position already follows the tab when the owner is told of the move.
        deplacement_(std::exchange(saisi_, voisin), voisin);
        // Lays the row out again, so the next move of the mouse is measured against the new
        // places; each move makes one swap at most.
        return set_active(voisin);
    }
}

void OngletsMobiles::ouvrir_menu() {
    Menu menu;
    for (std::size_t i = 0; i < onglets_.size(); ++i)
        menu.ajouter(
                onglets_[i].libelle, [this, i] { choisir(static_cast<int>(i)); }, {}, wxITEM_RADIO)
            ->Check(static_cast<int>(i) == active_);
    // PopupMenu returns only once the menu is closed, so a local one lives long enough.
    PopupMenu(&menu, miroir_ ? GetClientSize().x - menu_ : menu_, GetClientSize().y);
}

void OngletsMobiles::sur_touche(wxKeyEvent& e) {
    const int pas = (e.GetKeyCode() == WXK_RIGHT) - (e.GetKeyCode() == WXK_LEFT);
    // In a mirrored row Right leads to the previous position, as tab 0 is at the right end.
    const int i = active_ + (miroir_ ? -pas : pas);
    if (e.GetKeyCode() == WXK_TAB)
        Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward);
    else if (!pas)
        e.Skip();
    else if (i >= 0 && i < static_cast<int>(onglets_.size()))
        choisir(i);
}

void OngletsMobiles::peindre(vn_theme::Contexte& p) {
    auto& gc = *p.gc;
    p.miroir = miroir_;
    const double haut = FromDIP(BORD), h = p.hauteur - 2 * haut, croix = FromDIP(CROIX);
    for (std::size_t i = 0; i < onglets_.size(); ++i) {
        const auto& [debut, largeur, abrege] = places_[i];
        if (!largeur) continue;
        const bool active = static_cast<int>(i) == active_, survolee = static_cast<int>(i) == survolee_;
        // The drawn shape leaves 2 free on each side, so that neighbours do not touch, while the
        // mouse finds the full width.
        const double l = largeur - FromDIP(4), x = p.x(debut + FromDIP(2), l);
        if (active || survolee)
            vn_theme::rounded(gc, x, haut, l, h, FromDIP(vn_theme::RADIUS_ITEM), active ? C::SURFACE : C::BG_STRONG);
        if (active && HasFocus() && au_clavier()) vn_theme::anneau(gc, {x, haut, l, h}, FromDIP(vn_theme::RADIUS_ITEM));

        const wxFont police = active ? bold(10) : font(10);
        const bool fermable = onglets_[i].fermable;
        // What remains for the text between its margins and before the cross: a closable tab of
        // 150 has 150 - 28 - 18, or 104.
        const double place = l - 2 * FromDIP(MARGE_TEXTE - 2) - (fermable ? croix : 0);
        const std::string libelle = tr_libelle(onglets_[i].libelle);
        const std::string texte = abrege ? vn_theme::abreger(gc, libelle, police, place) : libelle;
        const vn_theme::Taille t = vn_theme::mesurer(gc, texte, police, active ? C::TEXT : C::TEXT2);
        gc.DrawText(a_lire(texte), p.x(debut + FromDIP(MARGE_TEXTE), t.l), (p.hauteur - t.h) / 2);
        if (!fermable || (!active && !survolee)) continue;
        const double cx = p.x(debut + largeur - FromDIP(BORD + 2) - croix, croix), cy = (p.hauteur - croix) / 2;
        if (survolee && croix_) vn_theme::rounded(gc, cx, cy, croix, croix, croix / 2, active ? C::BG_STRONG : C::SURFACE);
        const double marque = FromDIP(10), retrait = (croix - marque) / 2;
        gc.DrawBitmap(get_icon("close", 10, survolee && croix_ ? C::TEXT : C::TEXT2).GetBitmapFor(this), cx + retrait,
                      cy + retrait, marque, marque);
    }
    // The button exists only while some tabs are out of view.
    if (menu_ < 0) return;
    const double cote = FromDIP(12), l = FromDIP(MENU - 4), x = p.x(menu_ + FromDIP(2), l);
    if (survolee_ == SUR_LE_MENU) vn_theme::rounded(gc, x, haut, l, h, FromDIP(vn_theme::RADIUS_ITEM), C::BG_STRONG);
    gc.DrawBitmap(get_icon("down", 12, C::TEXT2).GetBitmapFor(this), x + (l - cote) / 2, (p.hauteur - cote) / 2, cote, cote);
}

}  // namespace ui

/*
 * Draws the sidebar: the logo, and below it a scrolling list of groups that fold and entries that
 * open screens. groupes_lateraux() crosses the offer with the preferences of the station; Liste
 * turns the outcome into rows with a position and a height, and painting, mouse and keyboard all
 * work on those rows. NavPanel::montrer() must be called again when the offer or the choice of
 * entries changes, whereas folding lays the rows out anew by itself. Positions are kept in pixels
 * of the whole list, so the scroll offset is added to what the mouse gives and taken off when
 * drawing.
 */
#include "ui/accueil/nav_panel.h"

#include "config/produit.h"
#include "ui/outils/cartes.h"
#include "ui/outils/modale.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/statbmp.h>
#include <algorithm>

using namespace catalogue_navigation;
using ui::C;
using GroupeLateral = UserPrefs::GroupeLateral;

std::vector<GroupeLateral> groupes_lateraux(const Offre& offre, const UserPrefs& prefs) {
    const auto& ordre = prefs.sidebar_order;
    // A type absent from the order gets its length as rank: with three placed types, ranks are 0
    // to 2 and an unplaced one has 3. It thus falls behind them, and the stable sort keeps the
    // unplaced in the order of the offer.
    const auto rang = [&](const auto& type) { return std::find(ordre.begin(), ordre.end(), type.panel_id) - ordre.begin(); };
    auto types = offre.types();
    std::stable_sort(types.begin(), types.end(), [&](const auto& a, const auto& b) { return rang(a) < rang(b); });
    // A type that the station never placed shows until somebody hides it.
    std::erase_if(types, [&](const auto& type) {
        const bool masque = rang(type) < std::ssize(ordre) && !prefs.is_sidebar_item_visible(type.panel_id);
        return masque || !offre.contient_groupe(type.menu_groupe) || !offre.contient(type.panel_id);
    });

    std::vector<GroupeLateral> groupes = prefs.get_ordered_sidebar_groups(offre.groupe_en_tete());
    for (GroupeLateral& groupe : groupes) {
        // The main group comes without a name from the preferences; it needs its own here, to be
        // asked of the offer and matched with the group of a type.
        if (groupe.id.empty()) groupe.id = GROUPE_PRINCIPAL;
        // A group emptied here stays in the list for now, so that types joining it below find it
        // at its place.
        std::erase_if(groupe.entrees, [&](const auto& e) { return !offre.contient_groupe(groupe.id) || !offre.contient(e.id); });
    }
    const auto contient = [](const auto& liste, const auto& cle) {
        return std::find(liste.begin(), liste.end(), cle) != liste.end();
    };
    for (const auto& type : types) {
        const std::string& cle = type.menu_groupe;
        auto groupe = std::find_if(groupes.begin(), groupes.end(), [&](const auto& g) { return g.id == cle; });
        if (groupe == groupes.end()) {  // hidden, or only its entries of the catalogue are
            // Ordered by the station yet not among the visible ones, the group was hidden on
            // purpose and its types go with it. In the other cases it is made anew, at the end.
            if (contient(prefs.sidebar_group_order, cle) && !contient(prefs.sidebar_group_visible, cle)) continue;
            // The iterator is taken again from insert(), for the vector may have moved.
            groupe = groupes.insert(groupes.end(), {cle, libelle_groupe(GROUPES_LATERAUX, cle), {}});
        }
        groupe->entrees.push_back({type.panel_id, type.liste, cle});
    }
    // Last, once the types are in: a heading with nothing under it is not shown.
    std::erase_if(groupes, [](const auto& groupe) { return groupe.entrees.empty(); });
    return groupes;
}

namespace {

// Sizes before scaling, which go through FromDIP(), except PAS: it is the scroll step in real
// pixels, and every conversion between scroll units and pixels multiplies or divides by it as it
// stands.
constexpr int TITRE = 34, ENTREE = 32, FIN = 12, PAS = 12, MARGE = 10, MARQUE = 11;

/// The mark of the product, and its name in white and blue.
wxWindow* logo(wxWindow* parent) {
    auto* logo = new ui::Panel(parent);
    logo->SetLayoutDirection(wxLayout_LeftToRight);  // a name reads so in every language
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    if (auto* marque = ui::marque_produit(logo, 30)) rangee->Add(marque, 0, wxRIGHT, ui::a_l_echelle(logo, ui::ECART));
    const std::string nom = produit::actuel().nom;
    // Cut after two bytes, "Vernalis" giving "Ve" and "rnalis". The name must have at least two,
    // and the cut must not fall inside an accented letter.
    for (const auto& [partie, couleur] :
         {std::pair{nom.substr(0, 2), C::SIDEBAR_ATXT}, {nom.substr(2), vn_theme::colour(vn_theme::BLUE_LIGHT)}}) {
        auto* texte = new ui::StaticText(logo, "", ui::black(14), couleur);
        // Set as plain text, so that an ampersand in the name shows instead of marking a shortcut.
        texte->SetLabelText(partie);
        rangee->Add(texte, 0, wxALIGN_CENTER_VERTICAL);
    }
    logo->SetSizer(rangee);
    return logo;
}

}  // namespace

/// The groups and their entries, drawn. The arrow keys move a cursor, Enter or the space bar opens what it is on.
class NavPanel::Liste : public ui::AEchelle<wxScrolledCanvas> {
public:
    // wxWANTS_CHARS brings the arrows, Enter and Tab to sur_touche(), which must therefore move
    // the focus on Tab itself. The reading direction is taken from the parent, since the one of
    // the list may be forced just below.
    Liste(wxWindow* parent, UserPrefs& prefs, std::function<void(std::string_view)> ouvrir)
        : AEchelle(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL | wxWANTS_CHARS | wxBORDER_NONE),
          prefs_(prefs),
          ouvrir_(std::move(ouvrir)),
          miroir_(parent->GetLayoutDirection() == wxLayout_RightToLeft) {
#ifndef __WXMSW__  // where its scroll bar would be drawn on one side, and have its room on the other
        SetLayoutDirection(wxLayout_LeftToRight);
#endif
        SetBackgroundColour(C::SIDEBAR_BG);
        ui::assombrir(this);
        SetScrollRate(0, PAS);
#ifdef __WXMSW__  // whose own is white on navy
        ShowScrollbars(wxSHOW_SB_NEVER, wxSHOW_SB_NEVER);
        EnableScrolling(false, false);  // it is drawn anew: what is moved would take the bar along
        Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent& e) {
            e.Skip();
            if (!sur_l_ascenseur(e)) return;
            // How far below the top of the bar it was gripped, so that it doesn't jump to the
            // pointer at the first move.
            tire_ = e.GetY() - ascenseur().GetY();
            CaptureMouse();
        });
        // The system may take the mouse away with no button released; the drag must end then too.
        Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { tire_.reset(); });
#endif
        vn_theme::a_peindre(this, [this](vn_theme::Contexte& p) { peindre(p); }, vn_theme::SIDE_BG);
        Bind(wxEVT_MOTION, [this](wxMouseEvent& e) {
            if (!tire_) return survoler(sous(e.GetY()));
            // The reverse of ascenseur(): in a view of 600 pixels on a list of 1200, a bar pulled
            // to 150 gives 150 * 1200 / 600 / 12 = 25 steps, that is 300 pixels down.
            Scroll(0, (e.GetY() - *tire_) * GetVirtualSize().y / std::max(1, GetClientSize().y) / PAS);
            Refresh();
        });
        Bind(wxEVT_LEAVE_WINDOW, [this](wxMouseEvent&) { survoler(-1); });
        Bind(wxEVT_LEFT_UP, [this](wxMouseEvent& e) {
            // Rows act when the button is released. A release that ends a drag must not also open
            // the row under the pointer.
            if (!std::exchange(tire_, std::nullopt)) return activer(sous(e.GetY()));
            // The capture may already be lost, and wxWidgets does not accept a release without
            // one.
            if (HasCapture()) ReleaseMouse();
        });
        Bind(wxEVT_KEY_DOWN, &Liste::sur_touche, this);
        // The cursor of the keyboard is drawn only while the list has the focus, so gaining or
        // losing it calls for a repaint.
        for (const auto& evenement : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
            Bind(evenement, [this](wxFocusEvent& e) { Refresh(), e.Skip(); });
    }

    void montrer(std::vector<GroupeLateral> groupes) {
        groupes_ = std::move(groupes);
        disposer();
    }
    void set_active(std::string_view id) {
        if (id == active_) return;
        // Kept even when no row bears it, as in a folded group: the entry will show as active once
        // its group unfolds.
        active_ = id;
        const auto rangee = std::find_if(rangees_.begin(), rangees_.end(), [&](const Rangee& r) { return r.id == id; });
        // Headings have an empty identifier, so an empty one would find the first of them and
        // scroll to it.
        if (!id.empty() && rangee != rangees_.end()) rendre_visible(*rangee);
        Refresh();
    }

private:
    struct Rangee {
        std::string id;  // empty for the heading of a group
        std::string libelle;
        std::string groupe;
        int haut, hauteur;
    };

    // Must follow every change of the groups or of their folding. At normal scale, an open group
    // of three entries takes 34 + 3 * 32 = 130 pixels, so the next heading starts at 130; rows
    // touch, with no gap between them.
    void disposer() {
        rangees_.clear();
        int y = 0;
        const auto ajouter = [&](const std::string& id, const std::string& libelle, const std::string& groupe, int hauteur) {
            rangees_.push_back({id, libelle, groupe, y, FromDIP(hauteur)});
            y += FromDIP(hauteur);
        };
        for (const auto& groupe : groupes_) {
            ajouter("", groupe.libelle, groupe.id, TITRE);
            if (!prefs_.is_sidebar_group_collapsed(groupe.id))
                for (const auto& entree : groupe.entrees)  // the mark stands for the sign before some labels
                    ajouter(entree.id, std::string(langues::coeur(entree.libelle).coeur), groupe.id, ENTREE);
        }
        SetVirtualSize(-1, y + FromDIP(FIN));
        // The row numbers have changed: the hovered one is forgotten until the mouse moves, and
        // the cursor is brought back within the list. It becomes -1 on an empty list, which
        // activer() ignores, and the next arrow key puts it on a row.
        survolee_ = -1;
        curseur_ = std::min(curseur_, static_cast<int>(rangees_.size()) - 1);
        Refresh();
    }

    /// Where it shows what is in view of the whole; empty where nothing is out of view.
    wxRect ascenseur() const {
        const wxSize vu = GetClientSize();
        const int tout = GetVirtualSize().y, large = FromDIP(6);
        if (tout <= vu.y) return {};
        // Height and position keep the proportions of the view: 600 pixels out of 1200 make a bar
        // of 300, which starts at 150 when the list is 300 down. Mirrored, it stands on the left.
        return {miroir_ ? large / 2 : vu.x - large - large / 2, GetViewStart().y * PAS * vu.y / tout, large, vu.y * vu.y / tout};
    }
    // Widened by 4 on either side, the thin bar is easier to grip. Without a bar the rectangle has
    // no height and contains no point, however wide it grows.
    bool sur_l_ascenseur(const wxMouseEvent& e) const { return ascenseur().Inflate(FromDIP(4), 0).Contains(e.GetPosition()); }

    // Takes a height in the window, as the mouse gives it. The answer is -1 below the last row.
    int sous(int y) const {
        y += GetViewStart().y * PAS;
        for (std::size_t i = 0; i < rangees_.size(); ++i)
            if (y >= rangees_[i].haut && y < rangees_[i].haut + rangees_[i].hauteur) return static_cast<int>(i);
        return -1;
    }
    // The text starts at 3 * MARGE + MARQUE = 41 and stops 16 short of the right edge, 6 inside
    // the coloured background: 57 in all, which leaves 183 of a width of 240. The tooltip and the
    // shortening of labels share this measure.
    int place_du_texte() const { return GetClientSize().x - FromDIP(4 * MARGE + MARQUE + 6); }
    void survoler(int i) {
        if (i == survolee_) return;
        survolee_ = i;
        SetCursor(i < 0 ? wxNullCursor : wxCursor(wxCURSOR_HAND));
        const std::string libelle = i < 0 ? "" : tr_libelle(rangees_[static_cast<std::size_t>(i)].libelle);
        int l = 0, h = 0;
        // Measured in bold, the weight of the active entry, so that a label cut short in either
        // weight gets its tooltip. One that fits clears the tooltip of the row before.
        const wxFont police = ui::bold(10);
        GetTextExtent(en_wx(libelle), &l, &h, nullptr, nullptr, &police);
        SetToolTip(l > place_du_texte() ? en_wx(libelle) : wxString());
        Refresh();
    }
    void activer(int i) {
        if (i < 0) return;
        curseur_ = i;
        // A copy, because opening a screen may have the list shown anew, and disposer() empties
        // the rows.
        const Rangee rangee = rangees_[static_cast<std::size_t>(i)];
        if (!rangee.id.empty()) return ouvrir_(rangee.id);
        // It folds all the same on a station that can't remember it.
        sans_echec("ui.accueil.nav_panel", [&] { prefs_.toggle_sidebar_group_collapsed(rangee.groupe); });
        disposer();
    }

    // The cursor stops on headings too, so that a group can be folded from the keyboard. Up and
    // Down halt at the ends instead of going round; any other key is passed on.
    void sur_touche(wxKeyEvent& e) {
        const int touche = e.GetKeyCode(), derniere = static_cast<int>(rangees_.size()) - 1;
        if (touche == WXK_TAB)
            Navigate(e.ShiftDown() ? wxNavigationKeyEvent::IsBackward : wxNavigationKeyEvent::IsForward);
        else if (touche == WXK_RETURN || touche == WXK_NUMPAD_ENTER || touche == WXK_SPACE)
            activer(curseur_);
        else if (touche == WXK_UP || touche == WXK_DOWN || touche == WXK_HOME || touche == WXK_END)
            deplacer(touche == WXK_HOME  ? 0
                     : touche == WXK_END ? derniere
                                         : std::clamp(curseur_ + (touche == WXK_UP ? -1 : 1), 0, derniere));
        else
            e.Skip();
    }
    void deplacer(int i) {
        if (rangees_.empty()) return;
        curseur_ = i;
        rendre_visible(rangees_[static_cast<std::size_t>(i)]);
        Refresh();
    }
    void rendre_visible(const Rangee& r) {
        const int vu = GetViewStart().y * PAS, hauteur = GetClientSize().y;
        if (hauteur < 2 * r.hauteur) return;                                     // not laid out yet
        if (r.haut < vu) Scroll(0, std::max(0, r.haut - FromDIP(TITRE)) / PAS);  // with the heading above it
        // The division rounds down, hence one step more: a row ending at 632 in a view of 600
        // gives 32 / 12 = 2 steps, 24 pixels, which would leave 8 of it hidden.
        if (r.haut + r.hauteur > vu + hauteur) Scroll(0, (r.haut + r.hauteur - hauteur) / PAS + 1);
    }

    void peindre(vn_theme::Contexte& p) {
        p.miroir = miroir_;
        const int decalage = GetViewStart().y * PAS;
        // From here on, rows are drawn at their position in the whole list.
        p.gc->Translate(0, -decalage);
        for (std::size_t i = 0; i < rangees_.size(); ++i) {
            const Rangee& r = rangees_[i];
            // Rows entirely above or below the view are passed over.
            if (r.haut + r.hauteur < decalage || r.haut > decalage + p.hauteur) continue;
            const bool designee =
                IsEnabled() && (static_cast<int>(i) == survolee_ || (HasFocus() && static_cast<int>(i) == curseur_));
            r.id.empty() ? peindre_titre(p, r, designee) : peindre_entree(p, r, designee);
        }
#ifdef __WXMSW__
        // The bar is placed relative to the window, so the shift made above is added back, and it
        // comes last to lie over the rows.
        if (const wxRect barre = ascenseur(); !barre.IsEmpty())
            vn_theme::rounded(*p.gc, barre.x, barre.y + decalage, barre.width, barre.height, barre.width / 2.0, C::SIDEBAR_ICON);
#endif
    }
    void peindre_titre(vn_theme::Contexte& p, const Rangee& r, bool designee) const {
        const std::string texte = (prefs_.is_sidebar_group_collapsed(r.groupe) ? "▸ " : "▾ ") + tr_libelle(r.libelle);
        const auto t = vn_theme::mesurer(*p.gc, texte, ui::bold(9), designee ? C::SIDEBAR_ATXT : C::SIDEBAR_SECT);
        // p.x() takes the width as well as the offset, as it needs both to place the text from the
        // other edge when mirrored.
        p.gc->DrawText(ui::a_lire(texte), p.x(FromDIP(12), t.l), r.haut + r.hauteur - t.h - FromDIP(4));
    }
    void peindre_entree(vn_theme::Contexte& p, const Rangee& r, bool designee) const {
        const bool active = r.id == active_ && ui::parait_actif(this);
        // The same margin on both sides, so this background needs no mirroring, unlike the mark
        // and the text.
        const double marge = FromDIP(MARGE), l = p.largeur - 2 * marge, rayon = FromDIP(vn_theme::RADIUS_ITEM);
        if (active || designee)
            vn_theme::rounded(*p.gc, marge, r.haut + 1, l, r.hauteur - 2, rayon, active ? C::SIDEBAR_ACT : C::SIDEBAR_BTN);
        const double marque = FromDIP(MARQUE), debut = 2 * marge;
        vn_theme::rounded(*p.gc, p.x(debut, marque), r.haut + (r.hauteur - marque) / 2, marque, marque, FromDIP(3),
                          active ? C::SIDEBAR_ATXT : C::SIDEBAR_ICON);
        const wxFont police = ui::font(10, active ? ui::Poids::BOLD : ui::Poids::SEMIBOLD);
        const double x = debut + marque + marge;
        const std::string texte = vn_theme::abreger(*p.gc, tr_libelle(r.libelle), police, place_du_texte());
        const auto t = vn_theme::mesurer(*p.gc, texte, police,
                                         !ui::parait_actif(this) ? C::SIDEBAR_ICON
                                         : active || designee    ? C::SIDEBAR_ATXT
                                                                 : C::SIDEBAR_TEXT);
        p.gc->DrawText(ui::a_lire(texte), p.x(x, t.l), r.haut + (r.hauteur - t.h) / 2);
    }

    UserPrefs& prefs_;
    const std::function<void(std::string_view)> ouvrir_;
    const bool miroir_;
    std::vector<GroupeLateral> groupes_;
    // Derived from groupes_ and the folding, and rebuilt by disposer(); survolee_ and curseur_ are
    // indexes into it. The active entry is kept by identifier instead, and so outlives a rebuild.
    std::vector<Rangee> rangees_;
    std::string active_;
    int survolee_ = -1, curseur_ = 0;
    std::optional<int> tire_;  // where the scroll bar was taken, while it is
};

NavPanel::NavPanel(wxWindow* parent, UserPrefs& prefs, std::function<void(std::string_view)> ouvrir)
    : Panel(parent),
      prefs_(prefs) {
    SetBackgroundColour(C::SIDEBAR_BG);
    SetMinSize({FromDIP(LARGEUR), -1});
    // A child window, destroyed by this panel. Both use the same preferences, which must outlive
    // them.
    liste_ = new Liste(this, prefs, std::move(ouvrir));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(logo(this), 0, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    pile->Add(liste_, 1, wxEXPAND);
    SetSizer(pile);
}

void NavPanel::montrer(const Offre& offre) {
    // The preferences are read afresh at each call, so this is also how a change of hidden or
    // reordered entries comes to show.
    liste_->montrer(groupes_lateraux(offre, prefs_));
}

void NavPanel::set_active(std::string_view panel_id) {
    liste_->set_active(panel_id);
}

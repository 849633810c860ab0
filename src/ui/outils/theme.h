#pragma once
// The look of every screen: named colours, fonts, spacing, and the small styled pieces that forms are made of.
// A screen has one primary button. The black weight is for titles, big figures and totals.

#include "ui/outils/vn_theme.h"

#include <wx/colour.h>
#include <string>
#include <string_view>

class wxWindow;

namespace ui {

/// The colours of the program, by use. Each is a token of the charter.
struct C {
    using Couleur = const wxColour;
    static inline Couleur BG = vn_theme::colour(vn_theme::BG);
    static inline Couleur SURFACE_ALT = BG, HEADER_BG = BG, INLINE_BG = BG, ROW_HOVER = BG, TOOLBAR_HOVER = BG;
    static inline Couleur BG_STRONG = vn_theme::colour(vn_theme::BG_STRONG);
    static inline Couleur SURFACE = vn_theme::colour(vn_theme::SURFACE);
    static inline Couleur CARD = SURFACE, WHITE = SURFACE, TOOLBAR_BG = SURFACE, ACCENT_TEXT = SURFACE;
    static inline Couleur ROW_EVEN = SURFACE, ROW_ODD = SURFACE;
    static inline Couleur SELECTED = vn_theme::colour(vn_theme::SELECTED_BG), ACCENT_LIGHT = SELECTED;
    static inline Couleur BORDER = vn_theme::colour(vn_theme::LINE);

    static inline Couleur TEXT = vn_theme::colour(vn_theme::TEXT), TOOLBAR_TEXT = TEXT;
    static inline Couleur TEXT2 = vn_theme::colour(vn_theme::TEXT_MUTED);
    static inline Couleur TEXT3 = vn_theme::colour(vn_theme::PLACEHOLDER);  // too pale for words: outlines, marks
    static inline Couleur ICON_MUTED = vn_theme::colour(vn_theme::ICON_MUTED);

    static inline Couleur ACCENT = vn_theme::colour(vn_theme::BLUE), INFO = ACCENT, BORDER_FOCUS = ACCENT;
    static inline Couleur ACCENT_HOVER = vn_theme::colour(vn_theme::BLUE_DARK);
    static inline Couleur AMBER = vn_theme::colour(vn_theme::AMBER), WARNING = AMBER;
    static inline Couleur VIOLET = vn_theme::colour(vn_theme::VIOLET);
    static inline Couleur SUCCESS = vn_theme::colour(vn_theme::SUCCESS);
    static inline Couleur DANGER = vn_theme::colour(vn_theme::DANGER);

    // Words and marks of a state: dark on a pale background of the same hue, and readable on white.
    static inline Couleur SUCCESS_LIGHT = vn_theme::colour(tag(vn_theme::Etat::SUCCESS).fond);
    static inline Couleur SUCCESS_TEXT = vn_theme::colour(tag(vn_theme::Etat::SUCCESS).texte), GREEN = SUCCESS_TEXT;
    static inline Couleur WARNING_LIGHT = vn_theme::colour(tag(vn_theme::Etat::WARNING).fond);
    static inline Couleur WARNING_TEXT = vn_theme::colour(tag(vn_theme::Etat::WARNING).texte), GOLD = WARNING_TEXT;
    static inline Couleur INFO_LIGHT = vn_theme::colour(tag(vn_theme::Etat::INFO).fond);
    static inline Couleur INFO_TEXT = vn_theme::colour(tag(vn_theme::Etat::INFO).texte);
    static inline Couleur DANGER_LIGHT = vn_theme::colour(tag(vn_theme::Etat::DANGER).fond);
    static inline Couleur DANGER_TEXT = vn_theme::colour(tag(vn_theme::Etat::DANGER).texte), RED = DANGER_TEXT;

    static inline Couleur SIDEBAR_BG = vn_theme::colour(vn_theme::SIDE_BG), STATUS_BG = SIDEBAR_BG;
    static inline Couleur SIDEBAR_BTN = vn_theme::colour(vn_theme::SIDE_HOVER_BG), SIDEBAR_SEP = SIDEBAR_BTN;
    static inline Couleur SIDEBAR_ACT = vn_theme::colour(vn_theme::SIDE_ACTIVE_BG);
    static inline Couleur SIDEBAR_ATXT = vn_theme::colour(vn_theme::SIDE_ACTIVE_FG);
    static inline Couleur SIDEBAR_TEXT = vn_theme::colour(vn_theme::SIDE_TEXT);
    static inline Couleur SIDEBAR_SECT = SIDEBAR_TEXT, STATUS_TEXT = SIDEBAR_TEXT;
    static inline Couleur SIDEBAR_ICON = vn_theme::colour(vn_theme::SIDE_ICON);
};

using vn_theme::Poids;

/// The charter's font in whole points.
wxFont font(double points = 11, Poids poids = Poids::SEMIBOLD, bool italique = false);
inline wxFont bold(double points = 10) {
    return font(points, Poids::BOLD);
}
inline wxFont black(double points = 13) {
    return font(points, Poids::BLACK);
}

/// Spacing, in pixels at 100 %: sizers take these and nothing else, so that screens line up.
inline constexpr int ECART = 8;   // between two widgets that belong together
inline constexpr int MARGE = 16;  // around the content of a window or card, and between its blocks

/// The colour of a status word ("réglée", "Rupture", "BROUILLON"), muted for an unknown one.
const wxColour& status_color(std::string_view mot);

}  // namespace ui

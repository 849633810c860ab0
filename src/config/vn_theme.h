#pragma once
// The graphic charter: the only place where its colours, radii and fonts are written. Screens take their colours
// from `ui::C`, drawn widgets and printed documents read these tokens, and `ui/outils/vn_theme.h` paints with them.

#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace vn_theme {

struct Couleur {
    std::uint8_t r = 0, v = 0, b = 0;

    constexpr Couleur() = default;
    /// From "#RRGGBB"; a constant that is badly written does not compile.
    constexpr Couleur(std::string_view code) {
        if (code.starts_with('#')) code.remove_prefix(1);
        if (code.size() != 6) throw std::invalid_argument("couleur");
        const auto canal = [&](int i) { return static_cast<std::uint8_t>(chiffre(code[i]) * 16 + chiffre(code[i + 1])); };
        r = canal(0), v = canal(2), b = canal(4);
    }
    constexpr Couleur(const char* code) : Couleur(std::string_view(code)) {}
    friend constexpr bool operator==(const Couleur&, const Couleur&) = default;

private:
    static constexpr int chiffre(char c) {
        if (c >= '0' && c <= '9') return c - '0';
        if (c >= 'A' && c <= 'F') return c - 'A' + 10;
        if (c >= 'a' && c <= 'f') return c - 'a' + 10;
        throw std::invalid_argument("couleur");
    }
};

inline constexpr Couleur NAVY = "#0B2545";
inline constexpr Couleur BLUE = "#1565D8";  // the accent
inline constexpr Couleur BLUE_DARK = "#0E4CA8";
inline constexpr Couleur BLUE_LIGHT = "#8DB8FF";  // on dark backgrounds
inline constexpr Couleur AMBER = "#F5A524";
inline constexpr Couleur VIOLET = "#7C3AED";

inline constexpr Couleur BG = "#EEF4FF";         // windows, secondary buttons, rows under the mouse
inline constexpr Couleur BG_STRONG = "#DCE8FF";  // secondary buttons under the mouse
inline constexpr Couleur SURFACE = "#FFFFFF";    // cards, fields
inline constexpr Couleur SELECTED_BG = "#DCE8F9";
inline constexpr Couleur LINE = "#E2E8F0";

inline constexpr Couleur TEXT = NAVY;
inline constexpr Couleur TEXT_MUTED = "#586880";  // reads at 4.5 to 1 on every pale background above
inline constexpr Couleur PLACEHOLDER = "#C9D5E6";
inline constexpr Couleur ICON_MUTED = "#9FB2CC";  // muted icons, disabled texts

inline constexpr Couleur SUCCESS = "#17A673";
inline constexpr Couleur WARNING = AMBER;
inline constexpr Couleur DANGER = "#E5484D";

inline constexpr Couleur SIDE_BG = NAVY;
inline constexpr Couleur SIDE_TEXT = "#B8C7DD";
inline constexpr Couleur SIDE_ICON = "#5F7BA6";
inline constexpr Couleur SIDE_HOVER_BG = "#16365F";
inline constexpr Couleur SIDE_ACTIVE_BG = BLUE;
inline constexpr Couleur SIDE_ACTIVE_FG = SURFACE;

inline constexpr Couleur CHART_AREA = "#E3EDFA";
/// Series number i takes the colour i modulo 6.
inline constexpr std::array<Couleur, 6> CHART_SERIES = {BLUE, AMBER, SUCCESS, BLUE_LIGHT, BLUE_DARK, VIOLET};

/// A state, shown as dark text on a pale background of the same hue.
enum class Etat { SUCCESS, WARNING, INFO, DANGER };
struct Teinte {
    Couleur fond, texte;
};
constexpr Teinte tag(Etat etat) {
    switch (etat) {
        case Etat::SUCCESS: return {"#DCF2EA", "#0F7A54"};
        case Etat::WARNING: return {"#FEF2DE", "#9A6000"};
        case Etat::DANGER: return {"#FBE4E4", "#B4232A"};
        case Etat::INFO: break;
    }
    return {"#DCE8F9", "#0E4CA8"};
}

// Corner radii, in pixels at 100 %.
inline constexpr int RADIUS_PANEL = 16;
inline constexpr int RADIUS_CARD = 12;
inline constexpr int RADIUS_BUTTON = 10;
inline constexpr int RADIUS_ITEM = 8;

inline constexpr const char* FACE = "Lato";
inline constexpr const char* FALLBACK_FACE = "Segoe UI";
/// Resources, one a weight: medium, semibold, bold, black.
inline constexpr std::array<const char*, 4> FICHIERS_POLICE = {"assets/polices/Lato-Medium.ttf",
                                                               "assets/polices/Lato-Semibold.ttf", "assets/polices/Lato-Bold.ttf",
                                                               "assets/polices/Lato-Black.ttf"};

}  // namespace vn_theme

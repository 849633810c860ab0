#pragma once
// The look of every printed page. Nothing is filled with a dark colour, so that pages save ink and read well in black
// and white: bands are pale under NAVY texts, BLEU is for thin rules.

#include "config/vn_theme.h"

#include <string_view>

namespace charte_impression {

using vn_theme::Couleur;

inline constexpr Couleur NAVY = vn_theme::NAVY;                      // texts, titles, frames
inline constexpr Couleur BLEU = vn_theme::BLUE;                      // rules under headers, above totals
inline constexpr Couleur ATTENUE = vn_theme::TEXT_MUTED;             // notes, footers
inline constexpr Couleur TRAIT = vn_theme::PLACEHOLDER;              // thin separators
inline constexpr Couleur VERT = tag(vn_theme::Etat::SUCCESS).texte;  // amounts that add
inline constexpr Couleur ROUGE = tag(vn_theme::Etat::DANGER).texte;  // amounts that subtract
inline constexpr Couleur BLANC = "#FFFFFF";
inline constexpr Couleur FOND = vn_theme::BG;               // column headings, boxes, section rows
inline constexpr Couleur FOND_TOTAL = vn_theme::BG_STRONG;  // the grand total
inline constexpr Couleur FILIGRANE = vn_theme::LINE;        // watermarks

// The faces: regular, bold, semibold, black. Each is a file of `assets/polices`; where one of the four can't be read,
// pages are set in Helvetica.
inline constexpr std::string_view F = "Lato-Medium";
inline constexpr std::string_view FB = "Lato-Bold";
inline constexpr std::string_view FS = "Lato-Semibold";
inline constexpr std::string_view FN = "Lato-Black";

}  // namespace charte_impression

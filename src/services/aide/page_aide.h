#pragma once
// A page of the manual for the plain view of the program, and for paper: both know tables and colours, and nothing of the style
// that a browser gives it.

#include <string>
#include <string_view>

namespace page_aide {

/// The anchor before the sub-title or the first word that was looked for.
constexpr std::string_view PREMIER_TROUVE = "trouve";

/// One topic, or another page, by itself. Words that hold one of `cherche` stand out, whatever their case and accents; so does a
/// sub-title, by its rank from 1.
std::string html(std::string_view id, std::string_view cherche = {}, int sous_titre = 0);

}  // namespace page_aide

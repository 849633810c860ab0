#pragma once
// Is it asked how something is done, which the manual tells, or how much, which the figures do? All that decides it stands in one
// table: what people say when they want the one or the other, and how much each of these tips the scales.

#include <string_view>

namespace assistant::usage {

enum Demande { COMBIEN, ON_NE_SAIT, COMMENT };

/// `suite`: it goes on with a page of the manual, « et si c'était hier ».
Demande demande(std::string_view question, bool suite = false);

}  // namespace assistant::usage

#pragma once
#include <wx/gdicmn.h>

namespace ui {

/// The size of a widget until it is laid out. Without one the toolkit would measure it as it is made, and again once it has its
/// font, its text and its entries.
inline const wxSize SANS_MESURE(1, 1);

}  // namespace ui

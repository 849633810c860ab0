#pragma once
// What a field does when the keyboard leaves it: it reads what was typed, and writes it as such things are written. Who only
// looks into another window, as the help, comes back to a field as it was, with its half-typed word.

#include <wx/window.h>
#include <functional>

namespace ui {

/// The action runs when the keyboard stands elsewhere in the same window.
void en_quittant(wxWindow* champ, std::function<void()> action);

}  // namespace ui

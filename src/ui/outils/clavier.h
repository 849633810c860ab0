#pragma once
// What the keyboard types, and when it leaves.

#include <wx/window.h>
#include <functional>

namespace ui {

/// What a field does when the keyboard leaves it: it reads what was typed, and writes it as such things are written. The action
/// runs when the keyboard stands elsewhere in the same window: who only looks into another one, as the help, comes back to a
/// field as it was, with its half-typed word.
void en_quittant(wxWindow* champ, std::function<void()> action);

/// Whether a search field has the keyboard: what is scanned there is looked for.
bool cherche(const wxWindow* clavier);

/// What a key types, as the keyboard of the station has it: digits stand under Shift on a French one. 0 for none.
wxChar caractere(const wxKeyEvent& e);

}  // namespace ui

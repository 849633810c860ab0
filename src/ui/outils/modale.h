#pragma once

class wxWindow;

namespace ui {

/// A window waits for its user's answer: what would change those behind it comes later.
bool une_modale();
/// How a widget is drawn: as its window has it. On Windows a dialog switches off all that lies behind it, which keeps its look.
bool parait_actif(const wxWindow* widget);

}  // namespace ui

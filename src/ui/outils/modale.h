#pragma once

#include <wx/weakref.h>
#include <wx/window.h>

namespace ui {

/// A window waits for its user's answer: what would change those behind it comes later.
bool une_modale();
/// How a widget is drawn: as its window has it. On Windows a dialog switches off all that lies behind it, which keeps its look.
bool parait_actif(const wxWindow* widget);

/// While it lives, boxes come and go; who had the keyboard has it again afterwards. Windows would give it to the first button of
/// the window, which Enter then presses.
class ClavierRendu {
public:
#ifdef __WXMSW__
    ~ClavierRendu() {
        if (tient_ && tient_->IsEnabled() && tient_->IsShownOnScreen()) tient_->SetFocus();
    }

private:
    const wxWeakRef<wxWindow> tient_ = wxWindow::FindFocus();
#else
    ClavierRendu() {}
#endif
};

}  // namespace ui

#pragma once
// What the user sees while his base opens: without it he may think that nothing happened, and start the program again.
// It is drawn before the event loop runs, so each change is painted at once. It leaves by itself when a dialog opens.

#include "ui/outils/fenetres.h"

#include <wx/timer.h>

namespace ui {
class Panel;
class StaticText;
}  // namespace ui

class SplashScreen : public ui::Frame {
public:
    explicit SplashScreen(std::string_view etape);

    /// Shows it, with what is being done now.
    void set_status(std::string_view etape);

private:
    void peindre_maintenant();

    ui::StaticText* etape_;
    ui::Panel* barre_;
    wxTimer animation_;
    int avance_ = 0;
    bool peinte_ = false;
};

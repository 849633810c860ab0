/*
 * Shows a small borderless window with the product's logo, the current start-up step and a moving
 * bar. The start-up work blocks the event loop, so each new step repaints the window by hand and
 * waits briefly until the bar has really been drawn. The timer moves the bar whenever events do
 * get through.
 */
#include "ui/accueil/splash_screen.h"

#include "config/produit.h"
#include "ui/outils/cartes.h"

#include <wx/stopwatch.h>

using ui::C;

SplashScreen::SplashScreen(std::string_view etape)
    : Frame(nullptr, produit::actuel().nom, wxFRAME_NO_TASKBAR | wxSTAY_ON_TOP | wxBORDER_NONE),
      animation_(this) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_TRANSIENT);  // no dialog opens from it: on Windows it would go with it
    auto* page = new ui::Panel(this);
    page->SetBackgroundColour(C::WHITE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->AddStretchSpacer();
    const auto poser = [&](wxWindow* widget, int dessus) {
        pile->Add(widget, 0, wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(dessus));
    };
    wxWindow* logo = ui::logo_produit(page, 56);
    if (!logo) {
        auto* nom = new ui::StaticText(page, "", ui::black(22));
        nom->SetLabelText(produit::actuel().nom);
        logo = nom;
    }
    poser(logo, 0);
    poser(new ui::StaticText(page, "Gestion Commerciale & Comptable", ui::font(10), C::TEXT2), 14);
    etape_ = new ui::StaticText(page, etape, ui::font(10), C::TEXT2, wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE);
    // A fixed width with no automatic resizing keeps the centred text in place as the steps
    // change.
    etape_->SetMinSize(FromDIP(wxSize(320, -1)));
    poser(etape_, 28);
    barre_ = new ui::Panel(page);
    barre_->SetMinSize(FromDIP(wxSize(260, 6)));
    vn_theme::a_peindre(
        barre_,
        [this](vn_theme::Contexte& p) {
            // The segment goes there and back in 40 steps. At a width of 260 it measures 78 and
            // has 182 to travel: step 10 puts it at 91, step 20 at 182, and step 30 at 91 again on
            // its way back.
            const double segment = p.largeur * 0.3, course = p.largeur - segment;
            const double aller = avance_ % 40 / 20.0, x = course * (aller > 1 ? 2 - aller : aller);
            vn_theme::rounded(*p.gc, 0, 0, p.largeur, p.hauteur, p.hauteur / 2, C::BG_STRONG);
            vn_theme::rounded(*p.gc, x, 0, segment, p.hauteur, p.hauteur / 2, C::ACCENT);
            // Tells the loop in peindre_maintenant that the bar has reached the screen.
            peinte_ = true;
        },
        vn_theme::SURFACE);
    poser(barre_, 10);
    pile->AddStretchSpacer();
    page->SetSizer(pile);

    SetBackgroundColour(C::BORDER);  // its outline, on a desktop as white as it is
    auto* bord = new wxBoxSizer(wxVERTICAL);
    bord->Add(page, 1, wxEXPAND | wxALL, 1);
    SetSizer(bord);
    SetClientSize(FromDIP(wxSize(360, 270)));
    Layout();
    CentreOnScreen();
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { ++avance_, barre_->Refresh(); });
    animation_.Start(80);
    peindre_maintenant();
}

void SplashScreen::set_status(std::string_view etape) {
    etape_->SetLabel(etape);
    // The timer may not have fired during the work, so each step also pushes the bar on.
    avance_ += 3;
    peindre_maintenant();
}

void SplashScreen::peindre_maintenant() {
    // Cleared first, so that only a paint from this call ends the loop below. That loop gives up
    // after about 150 ms, so a desktop that doesn't paint the window can't hold up the start.
    peinte_ = false;
    Show();
    Raise();
    Refresh();
    // The desktop maps the window in its own time; work that blocks comes next.
    const wxStopWatch montre;
    do {
        Update();
        wxSafeYield(this, true);
    } while (!peinte_ && montre.Time() < 150);
}

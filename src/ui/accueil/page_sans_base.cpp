/*
 * Fills the window with a short invitation and up to three buttons while no base is open. The
 * buttons are rebuilt each time the page is shown, and each hands the name of a command to the
 * callback given at construction, which does the work.
 */
#include "ui/accueil/page_sans_base.h"

#include "ui/accueil/changement_base.h"
#include "utils/langues.h"

PageSansBase::PageSansBase(wxWindow* parent, Ouvrir ouvrir)
    : Panel(parent),
      ouvrir_(std::move(ouvrir)),
      voies_(new ui::Panel(this)) {
    for (wxWindow* fond : {static_cast<wxWindow*>(this), static_cast<wxWindow*>(voies_)}) fond->SetBackgroundColour(ui::C::BG);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->AddStretchSpacer(2);
    pile->Add(new ui::StaticText(this, "Aucune base ouverte", ui::black(18)), 0, wxALIGN_CENTER_HORIZONTAL);
    pile->Add(new ui::StaticText(this, "Créez la base de votre société, ou ouvrez celle que vous avez déjà.", ui::font(11),
                                 ui::C::TEXT2),
              0, wxALIGN_CENTER_HORIZONTAL | wxTOP | wxBOTTOM, FromDIP(ui::MARGE));
    pile->Add(voies_, 0, wxALIGN_CENTER_HORIZONTAL);
    pile->AddStretchSpacer(3);
    SetSizer(pile);
    Bind(wxEVT_SHOW, [this](wxShowEvent& e) {
        // The last base may have changed since the page was hidden, and its button with it.
        if (e.IsShown()) composer();
        e.Skip();
    });
    composer();
}

/// The first button is what one most likely wants.
void PageSansBase::composer() {
    voies_->DestroyChildren();
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto bouton = [&](std::string_view libelle, const char* commande) {
        // The command waits until the click has been handled, because it may show this page again,
        // and composer destroys the buttons. The row is still empty for the first button, which
        // makes it the primary one.
        auto* voie = new ui::Button(voies_, libelle,
                                    {.action = [this, commande] { CallAfter([=, this] { ouvrir_(commande); }); },
                                     .habit = rangee->IsEmpty() ? ui::Habit::PRIMAIRE : ui::Habit::SECONDAIRE});
        rangee->Add(voie, 0, rangee->IsEmpty() ? 0 : wxLEFT, FromDIP(ui::ECART));
        return voie;
    };
    // SetLabelText keeps an ampersand in the base's name from being read as a keyboard shortcut.
    if (const std::string nom = changement_base::nom_derniere(); !nom.empty())
        bouton("", "derniere_base")->SetLabelText(tr("Ouvrir « {nom} »", {{"nom", nom}}));
    bouton("Créer une société...", "nouvelle_base");
    bouton("Ouvrir une base...", "ouvrir_base");
    voies_->SetSizer(rangee);
    Layout();
}

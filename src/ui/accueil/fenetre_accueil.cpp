/*
 * Builds the common body of the welcome windows: a column with the product's mark and name, a
 * title and a sentence, then whatever the derived window adds. The order of calls matters: `champ`
 * and `poser` stack widgets downwards, and `finir` comes last to add the message line and the
 * buttons. `dire` writes to that line, so it needs a window with at least one field, already
 * finished.
 */
#include "ui/accueil/fenetre_accueil.h"

#include "config/produit.h"
#include "ui/outils/cartes.h"
#include "ui/outils/icons.h"

#include <wx/statbmp.h>

using ui::C;

static constexpr int LARGEUR = 400;

FenetreAccueil::FenetreAccueil(wxWindow* parent, std::string_view titre_fenetre, std::string_view titre,
                               std::string_view sous_titre)
    : Dialog(parent, titre_fenetre),
      corps_(new ui::Panel(this)) {
    SetBackgroundColour(C::SURFACE);
    ui::appliquer_icone(this);
    corps_->SetSizer(new wxBoxSizer(wxVERTICAL));
    // Only the width is fixed; -1 leaves the height to what the column holds.
    corps_->SetMinSize(FromDIP(wxSize(LARGEUR, -1)));

    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    if (auto* image = ui::marque_produit(corps_, 32)) rangee->Add(image, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(10));
    auto* nom = new ui::StaticText(corps_, "", ui::bold(15));
    nom->SetLabelText(produit::actuel().nom);
    rangee->Add(nom, 0, wxALIGN_CENTER_VERTICAL);
    corps_->GetSizer()->Add(rangee, 0, wxTOP, FromDIP(ui::ECART));

    poser(new ui::StaticText(corps_, titre, ui::black(20)), 18);
    auto* phrase = new ui::StaticText(corps_, sous_titre, ui::font(10), C::TEXT2);
    // Without the wrap, a long sentence would widen the whole window beyond `LARGEUR`.
    phrase->Wrap(FromDIP(LARGEUR));
    poser(phrase, 4);
}

void FenetreAccueil::poser(wxWindow* widget, int ecart_dessus) {
    corps_->GetSizer()->Add(widget, 0, wxEXPAND | wxTOP, FromDIP(ecart_dessus));
}

ui::TextCtrl* FenetreAccueil::champ(std::string_view libelle, long style) {
    poser(new ui::FieldLabel(corps_, libelle), 18);
    auto* champ = new ui::TextCtrl(corps_, {}, style);
    champ->SetFont(ui::font(11));
    champ->SetMinSize(FromDIP(wxSize(-1, 38)));
    poser(champ, 6);
    // Tells `finir` that something can be refused here, so a message line is needed.
    avec_champs_ = true;
    return champ;
}

void FenetreAccueil::finir(const std::vector<wxWindow*>& boutons) {
    if (avec_champs_) {
        message_ = new ui::StaticText(corps_, "", ui::font(10), C::DANGER_TEXT);
        message_->SetMinSize(FromDIP(wxSize(-1, 20)));
        poser(message_, 12);
    }
    composer(nullptr, corps_, boutons);
    Centre();
}

void FenetreAccueil::dire(std::string_view message) {
    // The text is wrapped before it is measured: one line keeps the 20 reserved by `finir`, while
    // three lines of 16 pixels ask for 48.
    message_->SetLabelText(message);
    message_->Wrap(corps_->GetClientSize().x);
    message_->SetMinSize({-1, std::max(FromDIP(20), message_->GetBestSize().y)});
    // A long message makes the window grow rather than push the buttons out of it.
    GetSizer()->SetSizeHints(this);
}

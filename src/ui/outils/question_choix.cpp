/*
 * Builds three modal boxes on the stack, runs each to its end and turns the way it was closed into
 * a plain value: a position, a yes or no, or a text. Giving up has a value of its own, -1, false
 * or an empty string, so callers need no other signal. The box for a text also watches the keys of
 * its field, to tell a barcode scanned by mistake from a text confirmed with Enter.
 */
#include "ui/outils/question_choix.h"

#include "ui/outils/formulaire.h"
#include "ui/outils/rafale.h"

#include <algorithm>

int demander_choix(wxWindow* parent, std::string_view titre, std::string_view question, const std::vector<std::string>& reponses,
                   std::size_t proposee) {
    ui::Dialog dialogue(parent, titre);
    dialogue.SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(&dialogue);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* texte = new ui::StaticText(corps, question, ui::font(11));
    texte->Wrap(ui::a_l_echelle(corps, 520));
    pile->Add(texte, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::MARGE));
    std::vector<ui::RadioButton*> boutons;
    for (const std::string& reponse : reponses) {
        // The first button opens the group and the others join it, so that ticking one unticks the
        // rest.
        boutons.push_back(new ui::RadioButton(corps, reponse, boutons.empty() ? wxRB_GROUP : 0));
        pile->Add(boutons.back(), 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::ECART));
    }
    corps->SetSizer(pile);
    dialogue.composer(new ui::Entete(&dialogue, titre), corps,
                      {new ui::Button(&dialogue, "Annuler", {.id = wxID_CANCEL}),
                       new ui::Button(&dialogue, "Continuer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
    // A position past the last answer is ignored here: nothing is ticked or focused by this code,
    // and the toolkit's own default holds.
    if (proposee < boutons.size()) {
        boutons[proposee]->SetValue(true);
        boutons[proposee]->SetFocus();
    }
    if (dialogue.ShowModal() != wxID_OK) return -1;
    const auto choisi = std::ranges::find_if(boutons, [](const ui::RadioButton* b) { return b->GetValue(); });
    // With no answers at all, "Continuer" gives -1 as well.
    return choisi == boutons.end() ? -1 : static_cast<int>(choisi - boutons.begin());
}

// `actuel` stays empty, so a text has to be typed before the box can be confirmed.
DemandeTexte demande_d_annulation(const char* valider, const std::string& question) {
    return {.question = question, .valider = valider, .renoncer = "Revenir", .defait = true};
}

bool demander_entre(wxWindow* parent, std::string_view titre, std::string_view question, const DeuxVoies& voies) {
    ui::Dialog boite(parent, titre);
    boite.SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(&boite);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* texte = new ui::StaticText(corps, question);
    texte->Wrap(ui::a_l_echelle(corps, 420));
    pile->Add(texte, 0, wxEXPAND);
    corps->SetSizer(pile);
    // A short question would make a cramped box: the panel keeps the width of its wrapped text,
    // but never less than 320 scaled units.
    corps->SetMinSize({std::max(corps->GetBestSize().x, ui::a_l_echelle(corps, 320)), -1});
    using ui::Habit;
    // RIEN is the default: a caller who gives only the two verbs gets a red button for the act,
    // and the focus on the other one.
    const auto conseil = voies.conseil;
    auto* laisser = new ui::Button(
        &boite, voies.laisser, {.habit = conseil == DeuxVoies::LAISSER ? Habit::PRIMAIRE : Habit::SECONDAIRE, .id = wxID_CANCEL});
    auto* faire = new ui::Button(&boite, voies.faire,
                                 {.habit = conseil == DeuxVoies::RIEN    ? Habit::DANGER
                                           : conseil == DeuxVoies::FAIRE ? Habit::PRIMAIRE
                                                                         : Habit::SECONDAIRE,
                                  .id = wxID_OK});
    boite.composer(nullptr, corps, {laisser, faire});
    (conseil == DeuxVoies::FAIRE ? faire : laisser)->SetFocus();
    return boite.ShowModal() == wxID_OK;
}

std::string demander_texte(wxWindow* parent, std::string_view titre, std::string_view libelle, const DemandeTexte& demande) {
    ui::Dialog dialogue(parent, titre);
    dialogue.SetBackgroundColour(ui::C::SURFACE);
    auto* corps = new ui::Panel(&dialogue);
    auto* saisie = new FormField(corps, libelle);
    ui::TextCtrl* champ = saisie->ctrl();
    champ->mettre(demande.actuel);
    champ->SetMaxLength(200);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    if (!demande.question.empty()) {
        auto* texte = new ui::StaticText(corps, demande.question, ui::font(11));
        texte->Wrap(ui::a_l_echelle(corps, 420));
        pile->Add(texte, 0, wxEXPAND | wxBOTTOM, ui::a_l_echelle(corps, ui::MARGE));
    }
    pile->Add(saisie, 0, wxEXPAND);
    corps->SetSizer(pile);
    corps->SetMinSize(ui::a_l_echelle(corps, wxSize(420, -1)));
    const auto habit = demande.defait ? ui::Habit::DANGER : ui::Habit::PRIMAIRE;
    dialogue.composer(nullptr, corps,
                      {new ui::Button(&dialogue, demande.renoncer, {.id = wxID_CANCEL}),
                       new ui::Button(&dialogue, demande.valider, {.habit = habit, .id = wxID_OK})});
    // Without a text nothing would happen, and its user would believe that it did.
    dialogue.Bind(
        wxEVT_BUTTON,
        [&](wxCommandEvent& e) {
            // Skipping lets the dialog go on and close with wxID_OK. An empty field doesn't skip,
            // so the box stays open with its error.
            if (!champ->valeur().empty()) return e.Skip();
            saisie->set_error("Ce champ est obligatoire.");
            champ->SetFocus();
        },
        wxID_OK);
    // Who has typed why means it, whatever the colour of the button; a scanner knows of no reason.
    ScanEgare scan;
    // The hook sees a key before the field does: what `scan` remembers as the earlier text doesn't
    // contain that key yet. Other keys must be skipped, or nothing could be typed.
    champ->Bind(wxEVT_CHAR_HOOK, [&](wxKeyEvent& e) {
        if (e.GetKeyCode() != WXK_RETURN && e.GetKeyCode() != WXK_NUMPAD_ENTER) {
            scan.frapper(*champ, e);
            return e.Skip();
        }
        // A scanner ends with Enter too. That Enter confirms nothing: the field gets its earlier
        // text back and the box stays open.
        if (!scan.lu(*champ, e).empty()) return scan.effacer(*champ);
        // Enter goes through the same handler as the button, so an empty text is refused here too.
        wxCommandEvent valider(wxEVT_BUTTON, wxID_OK);
        dialogue.ProcessWindowEvent(valider);
    });
    dialogue.CentreOnParent();
    champ->SetFocus();
    champ->SelectAll();
    // An empty text can't be confirmed, which leaves the empty string free to mean that the user
    // gave up.
    return dialogue.ShowModal() == wxID_OK ? champ->valeur() : std::string();
}

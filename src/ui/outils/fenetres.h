#pragma once
// Frames and dialogs. Before it is shown, each is brought within the usable area of its screen (`ecran.h`).
//
//     class FicheUnite : public ui::Dialog {
//     public:
//         explicit FicheUnite(wxWindow* parent) : Dialog(parent, "Unité de mesure") {
//             auto* corps = new ui::Panel(this);
//             …
//             composer(new ui::Entete(this, "Unité de mesure", "KG"), corps,
//                      {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}),
//                       new ui::Button(this, "Enregistrer", {.habit = ui::Habit::PRIMAIRE, .id = wxID_OK})});
//         }
//     };

#include "ui/outils/capacites.h"
#include "ui/outils/i18n_wx.h"

#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/timer.h>
#include <vector>

namespace ui {

class Frame : public Traduit<wxFrame> {
public:
    Frame(wxWindow* parent, std::string_view titre, long style = wxDEFAULT_FRAME_STYLE);
    bool Show(bool montrer = true) override;

    /// The status bar tells this for a moment, then again what it tells at rest.
    void annoncer(const wxString& texte);
    void mettre_au_repos(const wxString& texte);

private:
    wxString repos_;
    wxTimer fin_;
};

class Dialog : public Traduit<wxDialog>, public AvecAide {
public:
    Dialog(wxWindow* parent, std::string_view titre, long style = wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER);
    bool Show(bool montrer = true) override;
    int ShowModal() override;
    /// Without a topic of its own, F1 opens that of the window under it.
    const char* help_id() const override { return aide_; }

    /// Lays the dialog out: a head (or none), a body that takes the room, and a foot of buttons at the right, the
    /// first of them at the left when `a_gauche` is given. Sizes the dialog to its content. Gives the row of buttons.
    wxSizer* composer(wxWindow* entete, wxWindow* corps, const std::vector<wxWindow*>& boutons, wxWindow* a_gauche = nullptr);

protected:
    const char* aide_ = "";
};

/// The head of a dialog: its title in black, and details under it.
class Entete : public Traduit<wxPanel> {
public:
    Entete(wxWindow* parent, std::string_view titre, std::string_view details = {});
    /// A child of it that stands beside the title.
    void accoler(wxWindow* enfant);

private:
    wxSizer* ligne_titre_;
};

/// Draws a panel as the head of a dialog: white, blue along its top, a line under it.
void entete_charte(wxPanel* panneau);

}  // namespace ui

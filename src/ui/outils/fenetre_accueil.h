#pragma once
// The windows that receive a user, before any work: a picture beside a title, what to do, and the fields for it.

#include "ui/outils/widgets.h"

class FenetreAccueil : public ui::Dialog {
protected:
    FenetreAccueil(wxWindow* parent, std::string_view titre_fenetre, std::string_view titre, std::string_view sous_titre,
                   int largeur = 400);

    /// What comes next from top to bottom; widgets are made as children of `corps()`.
    ui::Panel* corps() const { return corps_; }
    void poser(wxWindow* widget, int ecart_dessus = 0);
    void poser(wxSizer* widgets, int ecart_dessus = 0);
    /// A field with its label, higher than those of forms.
    ui::TextCtrl* champ(std::string_view libelle, long style = 0);
    /// After the last widget: a line for messages when there are fields, and the buttons.
    void finir(const std::vector<wxWindow*>& boutons, wxWindow* a_gauche = nullptr);
    /// Under the fields, until the next one.
    void dire(std::string_view message);

private:
    ui::Panel* corps_;
    ui::StaticText* message_ = nullptr;
    bool avec_champs_ = false;
};

#pragma once
// Where a station chooses how its invoices, quotes, delivery notes, tickets and labels look. Nothing is written before
// "Enregistrer".

#include "impression/modeles_documents.h"
#include "ui/outils/formulaire.h"

class wxColourPickerCtrl;

class ModelesDocumentsDialog : public ui::Dialog {
public:
    /// Throws ErreurMetier when the templates of the station can't be read.
    explicit ModelesDocumentsDialog(wxWindow* parent);

private:
    wxWindow* creer_galerie(wxWindow* parent);
    wxWindow* creer_reglages(wxWindow* parent);
    void choisir_logo();

    /// Shows the template of the present type.
    void charger();
    ModeleDocument saisi() const;
    /// Keeps what is shown for the present type. False after a box that says what is wrong with it.
    bool retenir();
    void changer_type();
    void changer_style();
    void rafraichir_miniatures();
    void reinitialiser();
    void apercu();
    void enregistrer();

    modeles_documents::Modeles modeles_;
    std::size_t type_ = 0;
    std::string mise_en_page_;

    ui::Panel *galerie_, *reglages_;
    std::vector<ui::ToggleButton*> miniatures_;
    ui::StaticText* choisie_;
    ui::Choice *types_, *styles_, *formats_, *dispositions_;
    FormField* logo_;
    wxColourPickerCtrl *primaire_, *secondaire_;
    ui::CheckBox* paysage_;
    ui::SpinCtrlDouble *marge_, *largeur_, *hauteur_;
};

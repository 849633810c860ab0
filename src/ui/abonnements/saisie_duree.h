#pragma once
// A duration as people type it: a number, and a unit from the day to the year.

#include "modules/abonnements_model.h"
#include "ui/outils/formulaire.h"

class SaisieDuree : public FieldBox {
public:
    /// `minimum` 0 stands for none.
    SaisieDuree(wxWindow* parent, std::string_view libelle, int minimum, ui::Action change = {});

    void mettre(const abonnements_model::Duree& duree);
    abonnements_model::Duree duree() const;
    bool Enable(bool actif = true) override;
    /// The field that the keyboard goes to.
    void SetFocus() override { nombre_->SetFocus(); }

private:
    ui::SpinCtrl* nombre_;
    ui::Choice* unite_;
};

/*
 * Joins a number and a unit into one duration field; decomposer_duree converts on the way in and
 * composer_duree on the way out, so callers handle only a Duree.
 */
#include "ui/abonnements/saisie_duree.h"

using namespace abonnements_model;

SaisieDuree::SaisieDuree(wxWindow* parent, std::string_view libelle, int minimum, ui::Action change) : FieldBox(parent, libelle) {
    auto* zone = new ui::Panel(this);
    ui::Entrees unites;
    for (const UniteSaisie& u : UNITES_SAISIE) unites.emplace_back(u.libelle);
    nombre_ = new ui::SpinCtrl(zone, minimum, 999, minimum);
    unite_ = new ui::Choice(zone, unites);
    mettre({"MOIS", minimum});
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(nombre_, 1, wxEXPAND | wxRIGHT, FromDIP(6));
    rangee->Add(unite_, 1, wxEXPAND);
    zone->SetSizer(rangee);
    poser(zone);
    // The events are bound after the first mettre, so the starting value does not run `change`.
    if (!change) return;
    nombre_->Bind(wxEVT_SPINCTRL, [change](wxSpinEvent&) { change(); });
    nombre_->Bind(wxEVT_TEXT, [change](wxCommandEvent&) { change(); });
    unite_->Bind(wxEVT_CHOICE, [change](wxCommandEvent&) { change(); });
}

void SaisieDuree::mettre(const Duree& duree) {
    const Duree saisie = decomposer_duree(duree);
    nombre_->SetValue(static_cast<int>(saisie.nombre));
    // A unit absent from UNITES_SAISIE leaves the selection where it was.
    for (std::size_t i = 0; i < UNITES_SAISIE.size(); ++i)
        if (saisie.unite == UNITES_SAISIE[i].code) unite_->SetSelection(static_cast<int>(i));
}

Duree SaisieDuree::duree() const {
    // With no unit selected, GetSelection gives -1 and the first unit is used.
    return composer_duree(nombre_->GetValue(), UNITES_SAISIE[static_cast<std::size_t>(std::max(unite_->GetSelection(), 0))].code);
}

bool SaisieDuree::Enable(bool actif) {
    return nombre_->Enable(actif) && unite_->Enable(actif);
}

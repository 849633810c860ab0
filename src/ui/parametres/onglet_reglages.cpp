/*
 * Carries a settings tab from its layout to its saving. A subclass fills the zone or its own
 * pages, then calls finir(), which lays them out and runs rempli(); recharger() runs it again
 * after each reload. enregistrer() reads the fields, asks for confirmation, writes, then reloads.
 */
#include "ui/parametres/onglet_reglages.h"

#include "services/droits/rbac.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

using ui::C;

OngletReglages::OngletReglages(wxWindow* parent, DatabaseWorker& db, Ressource ressource)
    : Panel(parent),
      db_(db),
      modifiable_(rbac().can(ressource, "UPDATE")),
      saisies_(db),
      ressource_(ressource) {
    SetBackgroundColour(C::SURFACE);
}

// Created on first use, together with contenu_. The finir() without argument relies on both, so
// zone() must have been called before it.
ecran::ZoneDefilante* OngletReglages::zone() {
    if (!zone_) {
        zone_ = new ecran::ZoneDefilante(this);
        zone_->SetBackgroundColour(C::SURFACE);
        contenu_ = new wxBoxSizer(wxVERTICAL);
    }
    return zone_;
}

void OngletReglages::finir() {
    auto* marge = new wxBoxSizer(wxVERTICAL);
    marge->Add(contenu_, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    zone_->SetSizer(marge);
    zone_->FitInside();
    finir(zone_);
}

void OngletReglages::finir(wxWindow* pages) {
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(pages, 1, wxEXPAND);
    SetSizer(pile);
    rempli();
}

void OngletReglages::recharger() {
    saisies_.recharger();
    rempli();
}

bool OngletReglages::enregistrer() {
    if (!modifiable_) return false;
    try {
        auto ecritures = saisies_.lire();
        if (ecritures && !confirmer()) return false;
        // Two failures meet here: fields that could not be read, which leave nothing to write, and
        // a refused write, whose refusal is first shown on the fields. Either way the refused
        // field is brought into view before it takes the focus.
        if (!ecritures || !reglages_service::enregistrer(db_, ressource_, *ecritures)) {
            if (ecritures) saisies_.montrer_refus(*ecritures);
            if (ChampFiche* refuse = saisies_.refuse()) {
                montrer(refuse->controle());
                refuse->controle()->SetFocus();
            }
            return false;
        }
        recharger();
        enregistre();
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT);
        return false;
    }
    return true;
}

#include "ui/parametres/onglet_reglages.h"

#include "services/droits/rbac.h"
#include "ui/outils/refus.h"
#include "utils/langues.h"

using ui::C;

static constexpr int DUREE_ETAT = 3000;  // ms

OngletReglages::OngletReglages(wxWindow* parent, DatabaseWorker& db, Ressource ressource)
    : Panel(parent),
      db_(db),
      modifiable_(rbac().can(ressource, "UPDATE")),
      saisies_(db),
      ressource_(ressource),
      zone_(new ecran::ZoneDefilante(this)),
      contenu_(new wxBoxSizer(wxVERTICAL)) {
    SetBackgroundColour(C::SURFACE);
    zone_->SetBackgroundColour(C::SURFACE);
    effacement_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { dire(""); });
}

void OngletReglages::finir() {
    auto* marge = new wxBoxSizer(wxVERTICAL);
    marge->Add(contenu_, 1, wxEXPAND | wxALL, FromDIP(ui::MARGE));
    zone_->SetSizer(marge);
    zone_->FitInside();
    finir(zone_);
}

void OngletReglages::finir(wxWindow* pages) {
    auto* pied = new wxBoxSizer(wxHORIZONTAL);
    auto* bouton = new ui::Button(this, "✓  Enregistrer", {.action = [this] { enregistrer(); }, .habit = ui::Habit::PRIMAIRE});
    bouton->SetToolTip("Ctrl+S");
    bouton->Enable(modifiable_);
    pied->AddStretchSpacer();
    pied->Add(etat_ = new ui::StaticText(this, "", ui::bold(9), C::SUCCESS_TEXT), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT,
              FromDIP(ui::MARGE));
    pied->Add(bouton);

    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(pages, 1, wxEXPAND);
    pile->Add(new ui::Divider(this), 0, wxEXPAND);
    pile->Add(pied, 0, wxEXPAND | wxALL, FromDIP(10));
    SetSizer(pile);
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        if (e.GetModifiers() == wxMOD_CONTROL && e.GetKeyCode() == 'S')
            enregistrer();
        else
            e.Skip();
    });
    rempli();
}

void OngletReglages::recharger() {
    saisies_.recharger();
    rempli();
}

bool OngletReglages::enregistrer() {
    if (!modifiable_) return false;
    dire("");
    try {
        auto ecritures = saisies_.lire();
        if (ecritures && !confirmer()) return false;
        if (!ecritures || !reglages_service::enregistrer(db_, ressource_, *ecritures)) {
            if (ecritures) saisies_.montrer_refus(*ecritures);
            if (ChampFiche* refuse = saisies_.refuse()) {
                montrer(refuse->controle());
                refuse->controle()->SetFocus();
            }
            return false;
        }
        recharger();
    } catch (...) {
        refus::montrer(this, refus::ENREGISTREMENT);
        return false;
    }
    dire(tr("✓ Enregistré"));
    effacement_.StartOnce(DUREE_ETAT);
    return true;
}

void OngletReglages::dire(const std::string& texte) {
    etat_->SetLabelText(texte);
    Layout();
}

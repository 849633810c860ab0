#pragma once
// The tab of the parameters where a company says whether it is liable to taxes, over the list of their types.

#include "services/tarification/taxes_service.h"
#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"

#include <wx/timer.h>
#include <array>

class TypeTaxePanel;

class ParametresTaxesPanel : public ui::Panel, public Rechargeable, public AvecSaisie {
public:
    ParametresTaxesPanel(wxWindow* parent, DatabaseWorker& db);
    void recharger() override;
    bool modifie() const override { return saisi() != montre_; }
    bool enregistrer() override;

private:
    /// What is chosen on screen.
    taxes_service::Regime saisi() const;
    wxSizer* construire_regime();
    /// The taxes in use, of which one can be the exception. They follow the list below.
    void charger_taxes();
    void activer();
    void dire(const std::string& texte, const wxColour& couleur);

    DatabaseWorker& db_;
    const bool modifiable_;
    std::array<ui::RadioButton*, 3> regimes_{};  // in the order of REGIMES
    ui::Choice *taxe_ = nullptr, *domaine_ = nullptr;
    std::vector<std::string> codes_;  // of the entries of `taxe_`; the first one is none
    taxes_service::Regime montre_;    // as the base holds it
    ui::Button* enregistrer_ = nullptr;
    ui::StaticText* etat_ = nullptr;
    TypeTaxePanel* types_ = nullptr;
    wxTimer effacement_;
};

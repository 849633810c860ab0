#pragma once
// The ticket printer of this station: how it is reached, its paper, its drawer. It can be tried before anything is saved.

#include "impression/imprimante_tickets.h"
#include "ui/outils/application.h"
#include "ui/outils/widgets.h"

class ImprimanteTicketsDialog : public ui::Dialog {
public:
    /// Ends with wxID_OK once the settings are saved.
    explicit ImprimanteTicketsDialog(wxWindow* parent);

private:
    imprimante_tickets::Reglages saisis() const;
    void montrer(const imprimante_tickets::Reglages& reglages);
    /// Only what the mode and the connection use can be typed.
    void activer();
    void proposer_imprimantes();
    void essayer(const char* titre, const std::function<void()>& envoi);
    void enregistrer();

    ui::Choice *mode_, *liaison_, *largeur_, *page_codes_;
    ui::ComboBox* imprimante_;
    ui::TextCtrl *hote_, *port_, *peripherique_;
    ui::CheckBox *couper_, *tiroir_;
    ui::Button *essai_, *ouvrir_;
    ui::Retours retours_;
};

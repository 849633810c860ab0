#pragma once
// The fields that every payment window shares: when, how, how much, and what to remember of it.

#include "db/base_model.h"
#include "modules/societe_model.h"
#include "ui/outils/formulaire.h"

/// Cash that is taken or paid at a desk is counted with that of a till: who holds it must know. Empty for another mode.
std::string dire_le_tiroir(DatabaseWorker& db, const std::string& mode);

class SaisieReglement : public ui::Panel {
public:
    /// `a_cote` makes a field of the window's own, that stands beside the bank's name.
    using Voisin = std::function<wxWindow*(wxWindow* parent)>;
    /// `change` runs when the user has typed another amount.
    SaisieReglement(wxWindow* parent, DatabaseWorker& db, ui::Action change, const Voisin& a_cote = {});

    /// On the amount, which is what one most often changes.
    void SetFocus() override { montant_->ctrl()->SetFocus(); }
    double montant() const;
    void mettre_montant(double montant);
    /// Selects `convenu`, the mode of the invoice itself; without any, the one that the options give such a payment.
    void proposer_mode(societe_model::Paiement paiement, const Value& convenu = {});
    /// The columns of `reglements` that the fields hold.
    Row valeurs() const;

    /// Why it can't be saved yet, with the keyboard on the field at fault; empty when it can.
    std::string refus();

private:
    void suivre_le_mode();

    DatabaseWorker& db_;
    const std::vector<modeles::Choix> modes_;
    ui::DatePicker* date_;
    ui::Choice* mode_;
    FormField *montant_, *reference_, *banque_, *notes_;
    ui::StaticText* tiroir_;  // where cash goes, or comes from
};

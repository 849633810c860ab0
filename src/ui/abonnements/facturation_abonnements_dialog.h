#pragma once
// The periods that are due, to be ticked: each becomes one invoice, or is marked not to be billed.

#include "services/abonnements/abonnements_facturation.h"
#include "ui/outils/widgets.h"

class ListeACocher;

class FacturationAbonnementsDialog : public ui::Dialog {
public:
    /// Those of one contract, or of all.
    FacturationAbonnementsDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t abonnement = 0);

private:
    using Echeances = std::vector<abonnements_facturation::Echeance>;

    void charger();
    bool est_facturable(int i) const { return echeances_[static_cast<std::size_t>(i)].motif_refus.empty(); }
    void totaliser();
    /// What is ticked; `facturables` leaves out what can't be billed.
    Echeances cochees(bool facturables) const;
    void ignorer();
    void facturer();

    DatabaseWorker& db_;
    const std::int64_t abonnement_;
    Echeances echeances_;
    ui::DatePicker* jusqu_au_;
    ui::Choice* sens_ = nullptr;
    ui::StaticText *resume_, *total_;
    ListeACocher* liste_;
    ui::Button *ignorer_, *facturer_;
};

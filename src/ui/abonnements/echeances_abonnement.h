#pragma once
// The pages of a contract's sheet that follow what it billed: its periods with their invoices, and the reminders that were made.

#include "db/database_worker.h"
#include "ui/outils/virtual_list_ctrl.h"

class EcheancesAbonnement : public ui::Panel {
public:
    /// `change` runs once an act may have changed the contract or its invoices.
    /// `enregistree` makes sure that what is billed is what the sheet shows; false when its user goes on typing.
    EcheancesAbonnement(wxWindow* parent, DatabaseWorker& db, std::function<bool()> enregistree, ui::Action change);

    /// A contract, empty before it is saved.
    void montrer(const Row& abonnement, bool modifiable);

private:
    const Row* facture() const;  // the selected period, while its invoice exists
    void suivre();
    void facturer();
    void ouvrir();
    void liberer();

    DatabaseWorker& db_;
    const std::function<bool()> enregistree_;
    const ui::Action change_;
    Row abonnement_;
    bool modifiable_ = false;
    std::int64_t a_facturer_ = 0;
    ui::StaticText* resume_;
    VirtualListCtrl* liste_;
    ui::Button *facturer_, *regler_, *ouvrir_, *envoyer_, *liberer_;
};

/// The reminders of a contract.
class RappelsAbonnement : public ui::Panel {
public:
    RappelsAbonnement(wxWindow* parent, DatabaseWorker& db);
    void montrer(const Row& abonnement);

private:
    DatabaseWorker& db_;
    VirtualListCtrl* liste_;
};

#pragma once
// What is left of a payment, shared out over the invoices that the user ticks.

#include "base/row.h"
#include "ui/outils/widgets.h"

class DatabaseWorker;
class ListeFactures;

class AffecterSoldeDialog : public ui::Dialog {
public:
    AffecterSoldeDialog(wxWindow* parent, DatabaseWorker& db, const Row& reglement);

private:
    void lire();
    void montrer_plan();
    void affecter();

    DatabaseWorker& db_;
    Row reglement_;
    double solde_ = 0;
    ui::StaticText* information_;
    ListeFactures* factures_;
    ui::StaticText *resume_, *refus_;
    ui::Button* affecter_;
};

#pragma once
// Money that goes from one wallet to another: a deposit at the bank, a mobile account filled from the till.

#include "services/reglements/tresorerie_service.h"
#include "ui/outils/formulaire.h"

class TransfertDialog : public ui::Dialog {
public:
    TransfertDialog(wxWindow* parent, DatabaseWorker& db);

private:
    void transferer();

    DatabaseWorker& db_;
    const std::vector<tresorerie_service::Portefeuille> portefeuilles_;
    ui::Choice *de_, *vers_;
    FormField *montant_, *frais_, *note_;
    ui::StaticText* etat_;
};

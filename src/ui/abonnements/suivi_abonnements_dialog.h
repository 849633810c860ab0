#pragma once
// What subscriptions ask of their users, on four pages: invoices to remind, to dun, to pay, and contracts near their end.

#include "db/database_worker.h"
#include "services/tiers/envoi_service.h"
#include "ui/outils/onglets.h"
#include "ui/outils/virtual_list_ctrl.h"

class SuiviAbonnementsDialog : public ui::Dialog {
public:
    enum Onglet { A_RAPPELER, A_RELANCER, A_PAYER, FINS };
    SuiviAbonnementsDialog(wxWindow* parent, DatabaseWorker& db, Onglet onglet = A_RAPPELER);

private:
    struct Page;
    wxWindow* construire(int i);
    void montrer(int i);
    void charger();
    /// The selected row, or a word that there is none.
    const Row* choisie();

    void envoyer(const std::string& titre, const char* nature, const std::function<envoi_service::Message()>& ecrire);
    void noter(const char* nature);
    void regler();
    void suspendre();
    void ouvrir();

    DatabaseWorker& db_;
    ui::TabBar* onglets_;
    ui::Simplebook* livre_;
    std::vector<VirtualListCtrl*> listes_;
    std::vector<std::vector<ui::Button*>> boutons_;  // of each list: they act on its rows
};

#pragma once
// Clearing stocks, orders, invoices and the trail of changes (`services/donnees/purge_service.h`), after two questions, a
// backup and a code to type.

#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/lecture.h"

class PurgePanel : public PanneauDonnees {
public:
    PurgePanel(wxWindow* parent, Contexte contexte);
    void a_l_affichage() override { actualiser(); }

private:
    void actualiser();
    void purger(bool factures);
    void purger_journal();

    ui::StaticText *documents_, *journal_;
    ui::Choice* retention_;
    ui::Button* purger_journal_;
    ui::Lecture compte_, journal_lu_;
};

/// Has the user save the open base before something that can't be undone. False when there is no such backup.
bool exiger_sauvegarde(wxWindow* parent, DatabaseWorker& db);

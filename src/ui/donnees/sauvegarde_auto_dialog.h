#pragma once
// The automatic backup of this station (`services/donnees/sauvegarde_service.h`): its settings, and one made at once.

#include "services/donnees/sauvegarde_service.h"
#include "ui/outils/application.h"
#include "ui/outils/widgets.h"

class SauvegardeAutoDialog : public ui::Dialog {
public:
    SauvegardeAutoDialog(wxWindow* parent, DatabaseWorker& db);

private:
    sauvegarde_service::Reglages saisis() const;
    void actualiser();
    void parcourir();
    void sauvegarder_maintenant();
    void enregistrer();

    DatabaseWorker& db_;
    const std::string refus_;  // why the open base can't be saved so
    ui::Retours retours_;
    ui::CheckBox* active_;
    ui::TextCtrl* dossier_;
    ui::Choice* periode_;
    ui::SpinCtrl* conserver_;
    ui::StaticText* etat_;
    ui::Button* maintenant_;
};

/// Says whether this station saves by itself, and opens the dialog. Its texts break at `pli`.
class BandeauSauvegardeAuto : public ui::Panel {
public:
    BandeauSauvegardeAuto(wxWindow* parent, DatabaseWorker& db, int pli);

private:
    void actualiser();

    const int pli_;
    ui::StaticText* etat_;
};

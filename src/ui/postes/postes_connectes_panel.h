#pragma once
// Who works on the base now, and on what. An administrator may write to all of them, or have the program of one stop. The main
// window has it read again (`ui/accueil/veille.h`).

#include "db/database_worker.h"
#include "services/postes/commandes.h"
#include "ui/outils/capacites.h"
#include "ui/outils/tb_list_ctrl.h"

class PostesConnectesPanel : public ui::Panel, public Rechargeable, public AvecColonnes, public AvecAide {
public:
    PostesConnectesPanel(wxWindow* parent, DatabaseWorker& db);

    void recharger() override;
    ListeColonnes* get_customizable_list() override { return liste_; }
    const char* help_id() const override { return "postes-connectes"; }
    void SetFocus() override { liste_->SetFocus(); }

private:
    const Row* choisi() const;
    void ordonner(commandes::Action action);

    DatabaseWorker& db_;
    ui::StaticText* compte_;
    TbListCtrl* liste_;
    std::vector<ui::Button*> ordres_;
    std::vector<Row> postes_;
    std::optional<std::vector<TbListCtrl::Ligne>> lignes_;  // as last shown
};

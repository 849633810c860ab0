#pragma once
// The phones of the company, for administrators: this station's gateway, the phones that are paired, and what they sent to be
// looked at.

#include "ui/outils/ecran.h"
#include "ui/outils/tb_list_ctrl.h"

#include "db/database_worker.h"

class AppareilsMobilesDialog : public ui::Dialog {
public:
    AppareilsMobilesDialog(wxWindow* parent, DatabaseWorker& db);

private:
    /// A list, and below it what can be done with its rows.
    struct Page {
        wxWindow* panneau;
        wxSizer* boutons;
    };
    Page page(TbListCtrl*& liste, const std::string& vide, const std::vector<TbListCtrl::Colonne>& colonnes,
              long style = wxLC_SINGLE_SEL);
    ui::Button* bouton(const Page& page, const char* libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE);
    wxSizer* rangee_passerelle(wxWindow* corps);
    void page_telephones();
    void page_comptages();
    void page_fiches();

    void charger();
    void suivre();
    const Row* choisi(const TbListCtrl* liste, const std::vector<Row>& lignes) const;
    /// Runs what a button asks for, shows a refusal under this title, and reads all again.
    void agir(const char* titre, const ui::Action& action);

    void basculer_passerelle();
    void fixer_caisse();
    void valider_comptages();
    void importer();

    DatabaseWorker& db_;
    std::map<std::int64_t, std::string> caisses_;  // those in use
    std::vector<Row> telephones_, comptages_, lots_;
    ui::Simplebook* pages_;
    ui::StaticText *a_traiter_, *etat_, *empreinte_;
    ui::Button* bascule_;
    TbListCtrl *liste_telephones_, *liste_comptages_, *liste_lots_;
    ui::Button *caisse_, *revoquer_, *supprimer_, *valider_, *rejeter_comptage_, *importer_, *rejeter_lot_;
};

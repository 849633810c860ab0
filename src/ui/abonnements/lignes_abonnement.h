#pragma once
// The page of a contract's sheet that holds what is billed every period.

#include "db/database_worker.h"
#include "modules/abonnements_model.h"
#include "modules/documents_model.h"
#include "ui/outils/virtual_list_ctrl.h"

class LignesAbonnement : public ui::Panel {
public:
    /// What the price of a new line depends on.
    struct Contrat {
        Sens sens = Sens::VENTE;
        std::int64_t tiers_id = 0;
        abonnements_model::Duree periode = {};
    };
    /// Works on `lignes`, rows of `lignes_abonnements` that its host keeps and saves. `article_ajoute` runs after one came.
    LignesAbonnement(wxWindow* parent, DatabaseWorker& db, std::vector<Row>& lignes, std::function<Contrat()> contrat,
                     ui::Action article_ajoute);

    /// They changed, or may no longer.
    void montrer(bool modifiable);

private:
    void ajouter_article();
    void editer(long place);
    /// Opens a line and keeps it once it is confirmed.
    bool saisir(Row ligne, long place = -1);
    void suivre();

    DatabaseWorker& db_;
    std::vector<Row>& lignes_;
    const std::function<Contrat()> contrat_;
    const ui::Action article_ajoute_;
    const bool reserves_;  // to the articles of subscription families
    bool modifiable_ = false;
    VirtualListCtrl* liste_;
    ui::Button *article_, *libre_, *modifier_, *retirer_;
    ui::StaticText* total_;
};

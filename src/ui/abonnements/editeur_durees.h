#pragma once
// The durations of a subscription, each with its price, or its discount, and the commitment that it asks for. Lines live in the
// editor until its host reads and saves them.

#include "services/abonnements/abonnements_durees.h"
#include "ui/outils/virtual_list_ctrl.h"

class PageToolBar;

class EditeurDurees : public ui::Panel {
public:
    enum Mode { PRIX, BAREME };
    /// `proposer` adds a button that fills the table.
    EditeurDurees(wxWindow* parent, Mode mode, bool modifiable, std::function<abonnements_durees::Lignes()> proposer = {});

    void mettre(abonnements_durees::Lignes lignes);
    const abonnements_durees::Lignes& lignes() const { return lignes_; }

private:
    void montrer();
    void suivre();
    void editer(std::optional<std::size_t> place);
    std::optional<std::size_t> choisie() const;

    const Mode mode_;
    const bool modifiable_;
    abonnements_durees::Lignes lignes_;
    VirtualListCtrl* liste_;
    ui::Button *modifier_, *retirer_;
};

/// The grid of one article. True once it was saved.
bool editer_grille(wxWindow* parent, DatabaseWorker& db, const std::string& article_code, const std::string& designation);

#pragma once
// The documents of one type, the latest first, under tabs by what is left to do with them. Each opens in its own window
// (`piece_dialog.h`); what one does with a whole document is in the strip and under the right button.

#include "services/documents/filtres_documents.h"
#include "ui/documents/actions_pieces.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/onglets.h"

class PiecesPanel : public BaseCrudPanel {
public:
    PiecesPanel(wxWindow* parent, DatabaseWorker& db, const std::string& type_document);
    void on_print() override;

    void recharger() override;
    void on_delete() override;
    /// The columns that the user chooses, of every document of the tab.
    void on_export() override;

protected:
    void garnir_barre(PageToolBar& barre) override;
    void garnir_filtres(PageToolBar& barre) override;
    void filtrer(modeles::Recherche& recherche) override;
    std::string filters_summary() const override;
    /// Of one party, what he owes in all: a return or an advance that names no invoice lowers none of the list.
    std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override;
    std::string libelle_total(std::int64_t total) override;
    bool peut_ouvrir(const Row& piece) const override;
    void set_sel(const Row* piece) override;

private:
    std::string numero() const;  // of the selected document, empty without one
    /// Read after the list: the tabs tell how many documents they hold.
    void compter_onglets();
    bool se_regle(const Row& piece) const;
    void apercu();
    void regler();
    void envoyer();
    void transformer();
    void suivre(const std::optional<PieceCreee>& creee);
    void montrer_menu();

    const std::string type_;
    const std::vector<filtres_documents::Onglet> onglets_;
    int onglet_ = 0;
    ui::Lecture comptes_;
    std::string du_;  // by the party chosen
    std::vector<modeles::Choix> tiers_, commerciaux_;
    ui::TabBar* barre_ = nullptr;
    SearchableComboBox* tiers_choisi_ = nullptr;
    ui::Choice *periode_ = nullptr, *commercial_ = nullptr;
    std::vector<ui::Button*> sur_une_piece_;  // that a selected document enables
    ui::Button* regler_ = nullptr;            // while something remains due on it
};

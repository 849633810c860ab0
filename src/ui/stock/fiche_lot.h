#pragma once
// The record of a lot: what its packaging says, where it came from, and whether it may still be sold.

#include "ui/articles/champ_article.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/outils/formulaire.h"

class FicheLot : public FicheDialog {
public:
    FicheLot(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    Row corrections() const override;
    bool confirmer_suppression() override;

private:
    double en_stock() const;
    void proposer_peremption();
    void compter_les_jours();

    FieldBox* boite_article_ = nullptr;
    ChampArticle* article_ = nullptr;
    ui::StaticText *echeance_ = nullptr, *stock_ = nullptr;
};

/// Its record holds the expiry date of goods that are still there: says so, and gives true.
bool refuser_suppression_lot(wxWindow* parent, double en_stock);

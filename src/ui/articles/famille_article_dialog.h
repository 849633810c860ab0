#pragma once
// The sheet of a family of articles: what its new articles start with, and what it passes on to those that it has.

#include "ui/outils/fiche_dialog.h"
#include "ui/outils/widgets.h"

class GrilleTaxes;

class FamilleArticleDialog : public FicheDialog {
public:
    FamilleArticleDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    void initialiser(Row& valeurs) override;
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    void ecrire_parts(BaseModel& famille) override;

private:
    /// The box stands for another mark than the family has.
    bool abonnement_change() const;
    bool confirmer_abonnement();
    /// The articles of a subscription have no stock to follow.
    void suivre_abonnement();

    void montrer_taxes();

    ui::CheckBox* abonnement_ = nullptr;
    // Once their page was shown:
    GrilleTaxes* taxes_ = nullptr;
    ui::StaticText* attente_ = nullptr;  // what applies while none is ticked
    bool repercuter_pos_ = false;
};

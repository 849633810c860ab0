/*
 * Fills in the hooks of FicheDialog so that one page can hold a PorteePromotion, declared here by
 * name alone. The private checks serve confirmer_enregistrement, where false holds the save back.
 */
#pragma once
// The sheet of a promotion: what it takes off, when, and on which articles or families.

#include "ui/outils/fiche_dialog.h"

class PorteePromotion;

class PromotionDialog : public FicheDialog {
public:
    PromotionDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    void initialiser(Row& valeurs) override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    void recevoir_code(const std::string& lu) override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    void ecrire_parts(BaseModel& promotion) override;

private:
    bool confirmer_portee();
    bool confirmer_prix_unique(const Row& saisies);
    void suivre_portee();

    // Null until creer_widget has run; its parent window owns it.
    PorteePromotion* portee_ = nullptr;
};

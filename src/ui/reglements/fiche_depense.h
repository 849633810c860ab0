#pragma once
// The sheet of an expense. What it saves as validated is paid at once, where the options ask for it.

#include "services/reglements/depenses_service.h"
#include "ui/outils/fiche_dialog.h"

class FicheDepense : public FicheDialog {
public:
    /// `projet_code` is proposed for a new one.
    FicheDepense(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {},
                 std::string projet_code = {});

protected:
    std::vector<modeles::Choix> choix(const ChampDef& def) const override;
    void initialiser(Row& valeurs) override;
    wxWindow* creer_bouton() override;
    void fiche_changee() override;
    bool confirmer_enregistrement(const Row& saisies) override;
    Row corrections() const override { return corrections_; }
    void ecrire_parts(BaseModel& depense) override;

private:
    bool est_deja_payee(const Row& depense);
    void joindre_justificatif();
    void ouvrir_justificatif();

    const std::string projet_code_;
    bool montant_demande_ = false;
    std::string apercu_;     // the number proposed
    std::string reglement_;  // the number of its payment, when it is paid at once
    std::string jour_;       // when that one takes the money out
    Accord accord_;          // of who pays more than the wallet holds
    Row corrections_;
    std::vector<std::string> projets_;  // that it leaves or joins
};

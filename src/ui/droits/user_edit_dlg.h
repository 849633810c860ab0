#pragma once
// The account of a user: who he is, how he logs in, and the depots where he works. His roles are given beside the list of
// users (`auth_dialog.h`).

#include "ui/outils/fiche_dialog.h"

class DepotDroitsGrid;
class FormField;

class UserEditDlg : public FicheDialog {
public:
    UserEditDlg(wxWindow* parent, DatabaseWorker& db, const Value& cle = {});

protected:
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    bool parts_modifiees() const override;
    bool confirmer_enregistrement(const Row& saisies) override;
    void ecrire_parts(BaseModel& utilisateur) override;
    bool confirmer_suppression() override;

private:
    FormField *mot_de_passe_ = nullptr, *confirmation_ = nullptr;
    DepotDroitsGrid* depots_ = nullptr;
    std::string hash_;  // of the new password: slow to make, so before the record is written
};

/// "Supprimer l'utilisateur « awa » ?"
bool confirmer_suppression_utilisateur(wxWindow* parent, const Row& utilisateur);

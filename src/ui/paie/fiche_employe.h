#pragma once
// The record of an employee, with the pay items that are his own and the roles that he holds.

#include "ui/outils/fiche_dialog.h"

class ProfilsEmploye;
class RubriquesEmploye;

class FicheEmploye : public FicheDialog {
public:
    FicheEmploye(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    std::string nom() const override;
    void initialiser(Row& valeurs) override;
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    /// His pay items are read when one looks at them.
    bool attend_sa_page(const ChampDef& /*def*/) const override { return true; }
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    bool parts_modifiees() const override;
    void ecrire_parts(BaseModel& employe) override;

private:
    void reconnaitre(const char* colonne);
    void montrer_rubriques();
    void montrer_salaire();

    bool identite_ = false, contrat_ = false;  // their pages are made
    RubriquesEmploye* rubriques_ = nullptr;
    ProfilsEmploye* profils_ = nullptr;
};

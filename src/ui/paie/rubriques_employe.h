#pragma once
// The pay items that an employee has of his own, and how much each is for him.

#include "db/base_model.h"
#include "services/paie/paie_service.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/outils/widgets.h"

class RubriquesEmploye : public ui::Panel {
public:
    RubriquesEmploye(wxWindow* parent, DatabaseWorker& db);

    /// Reads those of an employee.
    void montrer(const std::string& employe);
    /// That of his contract, as it is being typed.
    void montrer_salaire(double salaire);

    bool modifiees() const { return siennes_ != lues_; }
    /// In the block that saves him.
    void ecrire(const std::string& employe) const;

private:
    using Siennes = std::map<std::string, std::optional<double>>;  // code and value; none: that of the pay item

    const paie_service::Rubrique* trouver(const std::string& code) const;
    void ajouter();
    void retirer();
    void rafraichir();

    DatabaseWorker& db_;
    std::vector<paie_service::Rubrique> rubriques_, proposees_;
    Siennes lues_, siennes_;
    double salaire_ = 0;
    ui::Choice* choix_;
    ui::TextCtrl* valeur_;
    VirtualListCtrl* liste_;
};

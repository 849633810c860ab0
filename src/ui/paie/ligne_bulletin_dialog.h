#pragma once
// One line of a payslip, typed or corrected by hand.

#include "services/paie/paie_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/widgets.h"

class LigneBulletinDialog : public ui::Dialog {
public:
    /// `ligne` is the one to change; none for another. `autres` are those that its payslip holds beside.
    LigneBulletinDialog(wxWindow* parent, DatabaseWorker& db, std::string_view employe_code,
                        const std::optional<paie_service::Ligne>& ligne, const std::vector<paie_service::Ligne>& autres);

    /// Once the window has ended with OK.
    const paie_service::Ligne& ligne() const { return ligne_; }

private:
    const paie_service::Rubrique* rubrique() const;
    void choisir();
    void recalculer();
    void valider();

    const paie_service::Contexte contexte_;
    const std::vector<paie_service::Rubrique> rubriques_;
    paie_service::Ligne ligne_;
    std::unique_ptr<ChampFiche> choix_, libelle_, base_, taux_, montant_;
};

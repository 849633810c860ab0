#pragma once
// What a supplier is paid, shared out at once over the invoices that the user ticks.

#include "db/base_model.h"
#include "services/reglements/affectation_service.h"
#include "ui/outils/widgets.h"

class ListeFactures;
class SaisieReglement;
class SearchableComboBox;

namespace ui {
class KpiCard;
}

class ReglementFournisseurDialog : public ui::Dialog {
public:
    ReglementFournisseurDialog(wxWindow* parent, DatabaseWorker& db);

    /// The number of the payment, empty until it is written.
    const std::string& get_result_numero() const { return numero_; }

private:
    struct Repartition {
        double montant;
        affectation_service::Plan plan;  // what it leaves is a deposit
    };

    void changer_fournisseur();
    void suivre_coches();
    void montrer_figures();
    std::optional<Repartition> repartir();
    std::optional<Repartition> repartir_exces(double montant, const affectation_service::Plan& soldees, double solde);
    void valider();

    DatabaseWorker& db_;
    std::vector<Row> fournisseurs_;
    SearchableComboBox* fournisseur_;
    std::vector<ui::KpiCard*> cartes_;
    ui::StaticText *information_, *etat_;
    ListeFactures* factures_;
    SaisieReglement* saisie_;
    std::string numero_;
};

#pragma once
// The unsettled invoices of a party, to be ticked: the oldest first, each with what remains due on it.

#include "services/reglements/affectation_service.h"
#include "ui/outils/cartes.h"

class ListeFactures : public ui::ListCtrl {
public:
    /// `change` runs when the user ticks an invoice or unticks it.
    ListeFactures(wxWindow* parent, ui::Action change);

    void mettre(std::vector<affectation_service::Facture> factures);
    const std::vector<affectation_service::Facture>& factures() const { return factures_; }
    std::vector<affectation_service::Facture> cochees() const;
    /// What remains due on all of them.
    static double du(const std::vector<affectation_service::Facture>& factures);

private:
    std::vector<affectation_service::Facture> factures_;
    bool remplit_ = false;
};

/// Cards in a row, on a band that lets them stand out. Those with a detail need a `hauteur` of 108.
wxWindow* bande_de_cartes(wxWindow* parent, const std::vector<ui::Indicateur>& indicateurs,
                          std::vector<ui::KpiCard*>* cartes = {}, int hauteur = 92);

#pragma once
// The payment of one invoice: what a client brings for it, or what a supplier is paid.

#include "base/row.h"
#include "ui/outils/widgets.h"

class DatabaseWorker;
class SaisieReglement;

namespace ui {
class KpiCard;
}

class ReglerFactureDialog : public ui::Dialog {
public:
    /// `facture` is the header of the invoice: sold or bought, it says so itself.
    ReglerFactureDialog(wxWindow* parent, DatabaseWorker& db, const Row& facture);

    /// The number of the payment, empty until it is written.
    const std::string& get_result_numero() const { return numero_; }

private:
    void montrer_solde();
    void valider();
    void relire();

    DatabaseWorker& db_;
    const Row facture_;
    double restant_;
    std::vector<ui::KpiCard*> cartes_;
    SaisieReglement* saisie_;
    ui::TextCtrl* solde_ = nullptr;
    ui::StaticText* etat_;
    std::string numero_;
};

/// Reads the invoice and opens its payment, or says why it can't be paid. Gives the number of the payment, empty without one.
std::string regler_facture(wxWindow* parent, DatabaseWorker& db, const std::string& numero);

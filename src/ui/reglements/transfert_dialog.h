#pragma once
// Money that goes from one wallet to another: a deposit at the bank, a mobile account filled from the till. The owner stands
// among them, for what he puts in or takes out, and so does what a wallet held before its first movement.

#include "services/reglements/tresorerie_service.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/lecture.h"

class TransfertDialog : public ui::Dialog {
public:
    TransfertDialog(wxWindow* parent, DatabaseWorker& db);

    /// What it wrote: money that comes into a wallet, money that leaves one, or both.
    bool entre() const;
    bool sort() const;

private:
    enum class Bout { PORTEFEUILLE, PROPRIETAIRE, SOLDE_DE_DEPART };
    Bout bout(const ui::Choice* choix) const;
    struct Soldes {
        std::vector<tresorerie_service::Portefeuille> portefeuilles;
        double hors_tiroirs;
    };
    void montrer(const Soldes& soldes);
    void adapter();
    void transferer();

    DatabaseWorker& db_;
    const std::vector<tresorerie_service::Portefeuille> portefeuilles_;
    ui::Choice *de_, *vers_;
    FormField *montant_, *frais_, *note_;
    ui::StaticText* etat_;
    ui::Lecture soldes_;
};

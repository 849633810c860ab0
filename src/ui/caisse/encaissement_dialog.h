#pragma once
// What the client hands over for a sale, mode by mode; and what he gets back.

#include "services/caisse/catalogue_pos.h"
#include "services/caisse/tickets_service.h"
#include "services/societe/montants.h"
#include "ui/caisse/dialogue_tactile.h"
#include "ui/outils/capacites.h"

class ListeTactile;

/// At most three notes or coins beyond what is due, the smallest first: 12,500, 13,000 and 14,000 for 12,300.
std::vector<double> montants_rapides(double reste);

class EncaissementDialog : public DialogueTactile {
public:
    EncaissementDialog(wxWindow* parent, DatabaseWorker& db, double total, const Montants& montants);

    /// After wxID_OK: they cover the total.
    const std::vector<tickets_service::Paiement>& paiements() const { return paiements_; }

private:
    wxSizer* creer_modes();
    wxSizer* creer_recu();
    wxSizer* creer_pave();
    double reste() const;
    void choisir(std::size_t mode);
    void proposer();
    /// False when he had mistyped it.
    bool ajouter(double montant);
    void retirer();
    void montrer();
    void valider() override;

    const double total_;
    const Montants& montants_;
    const std::vector<catalogue_pos::ModePaiement> modes_;
    std::size_t mode_ = 0;
    std::vector<tickets_service::Paiement> paiements_;
    std::vector<tactile::Bouton*> boutons_modes_, rapides_;
    std::vector<double> montants_rapides_;
    ui::TextCtrl* reference_;
    ListeTactile* recu_;
    tactile::Bouton* retirer_;
    ui::StaticText *conseil_, *solde_libelle_, *solde_;
};

/// The change, in figures that one reads from afar. The next scan begins the next sale.
class VenteTermineeDialog : public DialogueTactile, public SansAvis {
public:
    VenteTermineeDialog(wxWindow* parent, const Ticket& ticket, const Montants& montants);

    /// True when the ticket is to be printed.
    bool imprimer() { return ShowModal() == wxID_YES; }
    bool cede_au_scan() override { return true; }

private:
    void valider() override { EndModal(wxID_OK); }
};

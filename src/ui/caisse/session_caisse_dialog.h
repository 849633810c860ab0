#pragma once
// A cash session seen from the office: its figures, the movements of its drawer, and what may be done with it.

#include "services/caisse/sessions_caisse.h"
#include "services/societe/montants.h"
#include "ui/outils/cartes.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/virtual_list_ctrl.h"

class SessionCaisseDialog : public ui::Dialog {
public:
    SessionCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id);
    /// The session that took the place of this one, to be shown next; 0 when none did.
    std::int64_t suivante() const { return suivante_; }

private:
    wxWindow* creer_corps();
    wxWindow* creer_formulaire(wxWindow* parent);
    wxWindow* creer_papiers();
    /// Reads the session again, and offers what it allows.
    void montrer();
    void activer();
    /// Runs it, shows what became of the session, or why it was refused.
    void agir(const char* refus, const ui::Action& acte);
    /// The drawer holds that much, or its user says to go on.
    bool contient(double montant);
    void ajouter();
    void corriger();
    bool abandonner_les_attentes();
    void compter(bool definitif);
    void rouvrir();
    void imprimer_journal();

    DatabaseWorker& db_;
    const std::int64_t session_id_;
    const Montants montants_;
    const bool modifiable_;
    Row session_;
    std::int64_t suivante_ = 0;

    ui::Pilule* etat_;
    ui::StaticText *fond_, *solde_;
    VirtualListCtrl* mouvements_;
    ui::Panel* formulaire_ = nullptr;
    ui::Choice* type_ = nullptr;
    FormField *montant_ = nullptr, *categorie_ = nullptr, *beneficiaire_ = nullptr, *libelle_ = nullptr;
    ui::Button *corriger_, *rouvrir_, *pause_, *cloture_;
    ui::StaticText* issues_;  // what its three ways out do
};

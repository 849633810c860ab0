#pragma once
// The tickets of the till: seen again, invoiced, cancelled, with the X and Z of their sessions. They never change.

#include "modules/pos_model.h"
#include "services/societe/montants.h"
#include "ui/outils/base_crud_panel.h"

class TicketsPanel : public BaseCrudPanel {
public:
    /// With a session, those of this one alone, under a finger.
    explicit TicketsPanel(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id = 0);

    /// Also offers the acts that the company's modules and the user's rights leave.
    void recharger() override;
    /// At the till the list has it: what is scanned there looks for no ticket.
    void SetFocus() override { session_id_ ? liste_->SetFocus() : BaseCrudPanel::SetFocus(); }
    /// Double click, or Enter: the ticket itself.
    void on_edit() override;

protected:
    void garnir_creation(PageToolBar& barre) override;
    void garnir_filtres(PageToolBar& barre) override;
    void filtrer(modeles::Recherche& recherche) override;
    std::string filters_summary() const override;
    std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override;
    std::string libelle_total(std::int64_t total) override;
    void set_sel(const Row* choisie) override;

private:
    std::int64_t session_du_rapport(const std::vector<Row>& tickets) const;
    /// Says what went wrong under the name of the act, and reads the list again when it went well.
    void agir(const char* titre, const ui::Action& acte);
    void facturer();
    void annuler();
    void montrer_rapport();

    const std::int64_t session_id_;
    const Montants montants_;
    pos_model::ResumeTickets resume_;
    ui::Choice *periode_ = nullptr, *statut_ = nullptr;
    ui::Button *voir_ = nullptr, *facturer_ = nullptr, *annuler_ = nullptr, *rapport_ = nullptr;
};

/// Those of one session, in a window of their own.
void montrer_tickets(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id);

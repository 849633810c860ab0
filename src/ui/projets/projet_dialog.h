#pragma once
// The sheet of a project, which one opens to know whether it earns money: what it is, what is attached to it, and what that comes
// to. Its record alone waits for the button that saves.

#include "services/projets/pieces_projet.h"
#include "ui/outils/fiche_dialog.h"

class SectionPieces;

namespace ui {
class KpiCard;
class Panel;
}  // namespace ui

/// Says how many pieces it would leave. A closed one is refused.
bool confirmer_suppression_projet(wxWindow* parent, const BaseModel& projet);

class ProjetDialog : public FicheDialog {
public:
    ProjetDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    bool figee() const override;
    void initialiser(Row& valeurs) override;
    wxWindow* creer_bandeau() override;
    wxWindow* creer_bouton() override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void page_garnie(std::string_view titre) override;
    void fiche_changee() override;
    bool ecrire(BaseModel& fiche, const std::vector<std::string>& colonnes) override;
    bool reste_ouverte() const override { return cree_; }
    bool confirmer_suppression() override { return confirmer_suppression_projet(this, fiche()); }

private:
    wxWindow* creer_recapitulatif(wxWindow* parent);
    void montrer_pieces();
    void montrer_recapitulatif();
    void montrer_budget();
    void cloturer();

    const bool rentabilite_;  // he may see it
    bool cree_ = false;       // just now: it stays for its first pieces
    ui::StaticText *etat_ = nullptr, *marge_ = nullptr;
    ui::Button* cloturer_ = nullptr;
    std::vector<SectionPieces*> sections_;

    // What it earns
    pieces_projet::Recapitulatif recapitulatif_;
    std::vector<ui::KpiCard*> cartes_;
    std::vector<std::pair<ui::StaticText*, ui::StaticText*>> montants_;
    ui::StaticText *libelle_marge_ = nullptr, *taux_ = nullptr, *budget_ = nullptr;
    wxWindow* jauge_ = nullptr;
    double consomme_ = 0;  // of the budget, from 0 to 1
};

#pragma once
// The options of subscriptions: what a new contract starts with, what is announced, which families are theirs, the place they
// have in the company, and the scale of their durations. Nothing is written before "Enregistrer".

#include "services/abonnements/abonnements_durees.h"
#include "services/articles/articles_abonnement.h"
#include "ui/outils/onglets.h"

class EditeurDurees;
class SaisieDuree;

class OptionsAbonnementsDialog : public ui::Dialog {
public:
    OptionsAbonnementsDialog(wxWindow* parent, DatabaseWorker& db);

private:
    wxWindow* page_contrats(wxWindow* parent);
    wxWindow* page_suivi(wxWindow* parent);
    wxWindow* page_familles(wxWindow* parent);
    wxWindow* page_activite(wxWindow* parent);
    wxWindow* page_durees(wxWindow* parent);
    wxWindow* nombre(wxWindow* parent, const char* cle, const char* libelle, int min, int max);
    ui::CheckBox* case_(wxWindow* parent, const char* cle, const char* libelle, const char* aide = "");

    void montrer(const Row& reglages);
    Row collecter() const;
    void montrer_page(int i);
    void suivre_activite();
    void cocher_famille(std::size_t i);
    void resumer_familles();
    std::set<std::string> familles_cochees() const;
    void retablir();
    void enregistrer();

    DatabaseWorker& db_;
    const bool peut_regler_, peut_familles_;
    std::vector<abonnements_model::Periodicite> periodicites_ = abonnements_model::PERIODICITES;
    std::vector<articles_abonnement::Famille> familles_;
    std::set<std::string> familles_lues_;
    abonnements_durees::Lignes bareme_lu_;

    ui::TabBar* onglets_;
    ui::Simplebook* livre_;
    std::map<std::string, ui::SpinCtrl*> nombres_;
    std::map<std::string, ui::CheckBox*> cases_;
    ui::Choice *periodicite_, *terme_;
    ui::CheckListBox* liste_familles_;
    ui::StaticText* resume_familles_;
    std::vector<ui::RadioButton*> ventes_classiques_;
    SaisieDuree* prix_;
    EditeurDurees* bareme_;
};

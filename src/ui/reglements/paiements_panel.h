#pragma once
// The payments of one direction, whatever made them: money received, or money paid out.

#include "ui/outils/base_crud_panel.h"

class PaiementsPanel : public BaseCrudPanel {
public:
    void recharger() override;
    void on_new() override;
    void on_delete() override;

protected:
    /// `sens` is one of `reglements_model`.
    PaiementsPanel(wxWindow* parent, DatabaseWorker& db, const ListeDef& def, const char* sens);

    void garnir_barre(PageToolBar& barre) override;
    void garnir_filtres(PageToolBar& barre) override;
    void filtrer(modeles::Recherche& recherche) override;
    std::string filters_summary() const override;
    std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override;
    std::string libelle_total(std::int64_t total) override;
    void completer_impression(Tableau& tableau, const std::vector<Row>& lignes, const std::vector<int>& colonnes) override;
    void set_sel(const Row* choisie) override;

private:
    bool recus() const;
    void lire_tiers();

    const std::string sens_;
    std::vector<std::string> types_;
    std::vector<modeles::Choix> modes_;
    std::vector<Row> tiers_;  // those of the filter, after "(Sans tiers)"
    double montant_ = 0;      // of all that match
    double deplace_ = 0;      // of the others, which only moved from one wallet to another
    ui::Lecture lecture_tiers_;
    Value dernier_;  // the latest payment when they were read
    ui::Choice *type_ = nullptr, *mode_ = nullptr, *statut_ = nullptr;
    SearchableComboBox* tiers_choisi_ = nullptr;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    ui::Button* recu_ = nullptr;
};

class PaiementsRecusPanel : public PaiementsPanel {
public:
    PaiementsRecusPanel(wxWindow* parent, DatabaseWorker& db);
};
class PaiementsEmisPanel : public PaiementsPanel {
public:
    PaiementsEmisPanel(wxWindow* parent, DatabaseWorker& db);
};

#pragma once
// The sheet of a price category: what it is, and the articles and clients that it holds.

#include "ui/outils/fiche_dialog.h"

class AffectationsPanel;

class TypeTarifDialog : public FicheDialog {
public:
    TypeTarifDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {});

protected:
    wxWindow* creer_widget(const ChampDef& def, wxWindow* parent) override;
    wxWindow* creer_page(std::string_view cle, wxWindow* parent) override;
    void recevoir_code(const std::string& lu) override;
    void fiche_changee() override;
    bool confirmer_suppression() override;

private:
    void suivre_actif();
    void dire_le_defaut();

    ui::StaticText* defaut_actuel_ = nullptr;
    std::vector<AffectationsPanel*> affectations_;
};

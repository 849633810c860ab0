#pragma once
// The types of taxes. A company exempt from all taxes sees them and changes none.

#include "ui/outils/base_crud_panel.h"

class TypeTaxePanel : public BaseCrudPanel {
public:
    /// `avec_bandeau`: the list itself says why nothing can be changed.
    explicit TypeTaxePanel(wxWindow* parent, DatabaseWorker& db, bool avec_bandeau = true);
    void recharger() override;
    /// What follows the list: it may show other types now.
    std::function<void()> apres_chargement = [] {};

private:
    const bool avec_bandeau_;
};

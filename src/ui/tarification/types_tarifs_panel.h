#pragma once
// The price categories, with the number of articles and clients of each.

#include "ui/outils/base_crud_panel.h"

class TypesTarifsPanel : public BaseCrudPanel {
public:
    TypesTarifsPanel(wxWindow* parent, DatabaseWorker& db);
    void on_edit() override;

protected:
    std::string libelle_total(std::int64_t total) override;
};

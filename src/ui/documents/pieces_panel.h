#pragma once
// The documents of one type, the latest first. Each opens in its own window (`piece_dialog.h`).

#include "ui/outils/base_crud_panel.h"

class PiecesPanel : public BaseCrudPanel {
public:
    PiecesPanel(wxWindow* parent, DatabaseWorker& db, const std::string& type_document);

    void on_delete() override;

protected:
    void garnir_barre(PageToolBar& barre) override;
    void set_sel(const Row* piece) override;

private:
    const std::string type_;
    ui::Button *regler_ = nullptr, *envoyer_ = nullptr, *relancer_ = nullptr;
};

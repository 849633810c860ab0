#pragma once
// The plain list of articles, by default depot and by family. Its records open in the sheet that all screens share.

#include "ui/outils/base_crud_panel.h"

namespace archives {

class ArticlePanel : public BaseCrudPanel {
public:
    ArticlePanel(wxWindow* parent, DatabaseWorker& db);

protected:
    void garnir_creation(PageToolBar& barre) override;
    void garnir_filtres(PageToolBar& barre) override;
    void filtrer(modeles::Recherche& recherche) override;
    void set_sel(const Row* choisie) override;

private:
    struct Filtre {
        std::vector<modeles::Choix> entrees;  // after the one that stands for all
        ui::Choice* choix = nullptr;

        std::string code() const;
    };
    Filtre depot_, famille_;
    ui::Button* interroger_ = nullptr;
};

}  // namespace archives

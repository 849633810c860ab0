#pragma once
// Paper for a physical count: sheets to fill in by hand, and the stock with its value. Both list exactly the articles that a
// count takes.

#include "services/stock/inventaire_service.h"
#include "ui/outils/widgets.h"

struct Tableau;

enum class ModeInventaire { VALORISE, COMPTAGE };

class InventaireImpressionDialog : public ui::Dialog {
public:
    InventaireImpressionDialog(wxWindow* parent, DatabaseWorker& db, ModeInventaire mode);

private:
    enum Portee { TOUS, FAMILLE, SELECTION };

    std::string depot() const;
    Portee portee() const;
    std::vector<std::string> cochees() const;
    void suivre_portee();
    void charger_articles();
    void cocher(bool tous);
    void compter();
    std::string filtres() const;
    void apercu();

    DatabaseWorker& db_;
    const ModeInventaire mode_;
    const std::vector<modeles::Choix> depots_, familles_;
    std::vector<std::string> codes_;  // of the articles to tick

    ui::Choice *depot_, *famille_;
    std::vector<ui::RadioButton*> portees_;
    ui::CheckListBox* articles_;
    ui::StaticText* compte_;
    ui::Button *tout_, *rien_;
    ui::CheckBox *jamais_, *theorique_ = nullptr;
};

/// What is printed of these articles; a counting sheet shows what should be there only when `theorique` says so.
Tableau tableau_inventaire(ModeInventaire mode, const std::vector<inventaire_service::Article>& articles, bool theorique);

#pragma once
// An entry, an exit or a transfer typed by hand. The service refuses what can't be, and the window stays with what was typed.

#include "services/stock/mouvements_service.h"
#include "ui/articles/champ_article.h"
#include "ui/outils/formulaire.h"
#include "ui/outils/rafale.h"

class MouvementSaisieDialog : public ui::Dialog {
public:
    MouvementSaisieDialog(wxWindow* parent, DatabaseWorker& db, mouvements_service::Genre genre);

    /// Of what was written: several when an exit took goods of several lots.
    const std::vector<std::string>& numeros() const { return numeros_; }

private:
    /// The lot that comes in; or the one that leaves, else those that expire first.
    wxWindow* rangee_lot(wxWindow* parent);
    void lister_lots();
    std::string lot_sorti() const;
    /// A depot field, on the one at this place at first.
    ui::Choice* choix_depot(wxSizer* rangee, wxWindow* parent, const char* libelle, std::size_t place);
    std::string depot(const ui::Choice* choix) const;
    void suivre_article();
    void nommer_l_unite();
    void montrer_stock();
    /// Another article, scanned while a number has the keyboard, is no quantity: the window writes one movement.
    bool refuser_scan(FormField& champ, const wxKeyEvent& touche);
    std::vector<std::string> ecrire(double quantite);
    bool attend_son_cout();
    void valider();

    DatabaseWorker& db_;
    const mouvements_service::Genre genre_;
    std::vector<modeles::Choix> depots_;
    lots_service::SuiviArticle suivi_;
    std::vector<std::string> numeros_;

    ui::Panel* corps_;
    FieldBox* boite_article_;
    ChampArticle* article_;
    ui::DatePicker* date_;
    ui::Choice *depot_, *destination_ = nullptr;
    FormField *quantite_, *prix_ = nullptr, *lot_ = nullptr, *motif_;
    ui::DatePicker* peremption_ = nullptr;
    ui::Choice* lot_sorti_ = nullptr;
    std::vector<lots_service::Lot> lots_;  // in the depot
    wxWindow* ligne_lot_ = nullptr;
    ui::StaticText* stock_;
    ScanEgare scan_;
    bool sans_cout_dit_ = false;
};

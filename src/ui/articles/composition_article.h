#pragma once
// What a composed article is made of, entered on its sheet: the page that lists the components, and the line that sums it up
// beside the type of the article. Both work on one `Composition`, written with the record.

#include "services/documents/articles_composes_service.h"
#include "ui/outils/tb_list_ctrl.h"

#include <wx/spinctrl.h>

struct Composition {
    std::vector<articles_composes_service::Composant> lignes = {};
    bool modifiee = false;
    std::string verrou = {};  // why it can no longer change, ready to show

    /// That of a stored article, unlocked; an empty code stands for a new one.
    static Composition lire(DatabaseWorker& db, const std::string& article);
    std::int64_t obligatoires() const;
    /// "3 composant(s), dont 1 optionnel(s)".
    std::string resume() const;
    /// What its components cost, without the optional ones.
    double cout(DatabaseWorker& db) const;
};

class PageComposition : public ui::Panel {
public:
    /// What the page reads and writes on the sheet around it.
    struct Fiche {
        std::function<bool()> est_compose;
        std::function<std::string()> code;  // as typed, of a new article
        std::function<double()> prix_vente;
        std::function<void(double)> reporter_cout;
        std::function<void()> change;
    };
    PageComposition(wxWindow* parent, DatabaseWorker& db, Composition& composition, Fiche fiche);

    /// Another article, or another type. `afficher` is `articles.afficher_composants`.
    void montrer(const Value& afficher);
    void rafraichir();
    Value afficher() const;

private:
    wxSizer* construire_ajout();
    void chercher();
    void ajouter();
    void modifier();
    /// On the line selected; the act says whether it changed it.
    void changer(const std::function<bool(std::size_t)>& acte);
    void etat(const std::string& texte, const wxColour& couleur);
    std::string totaux() const;

    DatabaseWorker& db_;
    Composition& composition_;
    const Fiche fiche_;
    std::vector<Row> trouves_;
    std::vector<wxWindow*> saisies_;  // what a frozen composition disables
    ui::StaticText *etat_, *totaux_;
    ui::Choice* afficher_;
    ui::SearchCtrl* cherche_;
    ui::ListBox* resultats_;
    ui::SpinCtrlDouble* quantite_;
    ui::CheckBox* optionnel_;
    TbListCtrl* liste_;
};

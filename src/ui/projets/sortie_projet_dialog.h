/*
 * A modal form tied to one project code for its whole life, ending with wxID_OK once the goods are
 * booked.
 */
#pragma once
// Goods taken out of a depot for a project.

#include "modules/modeles.h"
#include "services/articles/recherche_articles.h"
#include "ui/outils/formulaire.h"

class SortieProjetDialog : public ui::Dialog {
public:
    SortieProjetDialog(wxWindow* parent, DatabaseWorker& db, const std::string& projet);

private:
    void choisir();
    void montrer_stock();
    void sortir();
    std::string depot() const;

    DatabaseWorker& db_;
    const std::string projet_;
    std::vector<modeles::Choix> depots_;
    // Empty until the user picks an article, without which nothing can be booked.
    std::optional<recherche_articles::Article> article_;
    FormField *nom_, *quantite_, *prix_, *motif_;
    ui::Choice* depot_;
    ui::StaticText* stock_;
};

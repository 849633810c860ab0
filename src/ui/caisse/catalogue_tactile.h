#pragma once
// What can be sold, to touch: families, a search that is also where scanners type, and a page of articles. Only the page that is
// seen is read.

#include "services/caisse/catalogue_pos.h"
#include "services/caisse/prix_ticket.h"
#include "services/societe/montants.h"
#include "ui/caisse/photos_articles.h"

#include <wx/timer.h>

class BandeTactile;

class CatalogueTactile : public ui::Panel {
public:
    struct Options {
        std::string depot = {};                                   // whose stock is shown
        std::function<PrixTicket&()> prix;                        // of the ticket's client
        std::function<void(const std::string& article)> toucher;  // an article
    };
    CatalogueTactile(wxWindow* parent, DatabaseWorker& db, const Montants& montants, Options options);

    /// Reads the page again: prices, stocks and articles may be others.
    void charger();
    /// The ticket has just read what this article costs: a tile that says another price is read again, with all others.
    void accorder(const std::string& article_code);
    /// Empties the search and shows the first page, at no cost when it is there already.
    void recommencer();
    void tourner(int pas);

    /// Reads nothing more.
    void arreter() { attente_.Stop(), par_page_ = 0; }

    ui::SearchCtrl* recherche() const { return recherche_; }
    /// What is shown, for a search that means one article.
    catalogue_pos::Filtre filtre() const;

private:
    wxSizer* creer_recherche();
    void disposer();
    void montrer_page();
    void lire_page();
    std::string prix(const std::string& article_code) const;
    void montrer(const catalogue_pos::Article& article, TuileArticle* tuile,
                 const std::unordered_map<std::string, double>& stocks);

    DatabaseWorker& db_;
    const Montants& montants_;
    const Options options_;
    const bool stock_ouvert_;
    const wxSize tuile_mini_;
    std::vector<catalogue_pos::Famille> familles_;
    std::string famille_;
    std::optional<int> total_;  // of the search, while one turns its pages
    int page_ = 0, pages_ = 1, par_page_ = 0;
    std::optional<std::pair<std::string, int>> affiche_;  // the search and the page that the tiles show
    BandeTactile* bande_;
    ui::SearchCtrl* recherche_;
    ui::StaticText* numero_;
    tactile::Bouton *avant_, *apres_;
    wxWindow* grille_;
    bool vide_ = false;          // the page has no article
    bool sans_article_ = false;  // nor has the shop
    std::vector<TuileArticle*> tuiles_;
    PhotosArticles photos_;
    wxTimer attente_;  // between two letters
};

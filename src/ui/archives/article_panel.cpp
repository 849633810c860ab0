/*
 * Sets up the plain list of articles on top of BaseCrudPanel: its columns, two more buttons, and
 * filters by depot and by family. A new choice in a filter starts rechercher(), and filtrer()
 * turns the choices into conditions of the search.
 */
#include "ui/archives/article_panel.h"

#include "modules/modeles.h"
#include "services/stock/depots.h"
#include "ui/articles/article_dialog.h"
#include "ui/articles/cellules_articles.h"
#include "ui/articles/pages_article.h"
#include "ui/stock/suivi_lots_dialog.h"

namespace archives {

static const ListeDef LISTE_ARTICLES = {
    .modele = STOCK_ARTICLES,
    .titre = "Articles",
    .fiche = ouvrir_fiche<ArticleDialog>(),
    .colonnes = {{"Code", "code_article", 120, cellule::code},
                 {"Désignation", "designation", 220},
                 {"Famille", "famille_libelle", 170, cellules_articles::FAMILLE},
                 {"PV HT", "prix_vente_ht", 90, cellule::montant},
                 {"Stock total", "stock_reel_total", 90, cellules_articles::QUANTITE}},
    .fiches = &ARTICLES,
    .titre_impression = a_traduire("LISTE DES ARTICLES"),
    .fichier = "articles",
    .list_id = "articles",
    .completer = depots::ramener_aux_siens,
};

ArticlePanel::ArticlePanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_ARTICLES) {
    // Called here and not in the base constructor: until that one ends, a virtual call wouldn't
    // reach the overrides below, and the filters wouldn't exist yet.
    construire();
}

void ArticlePanel::garnir_creation(PageToolBar& barre) {
    interroger_ = barre.add_button("Interroger", [this] {
        if (const Row* article = choisie())
            interroger_article(this, db_, article->texte("code_article"), article->texte("designation"));
    });
    // Works without a selection too: the code handed over is then empty.
    barre.add_button("Suivi lots", [this] { suivre_lots(this, db_, choisie() ? choisie()->texte("code_article") : ""); })
        ->SetToolTip("Lots en stock et dates de péremption des articles suivis par lot");
}

void ArticlePanel::garnir_filtres(PageToolBar& barre) {
    const auto ajouter = [&](Filtre& filtre, const char* libelle, const char* tous, const ModelDef& modele) {
        // The line for "all" is in the texts but not in entrees, so the two differ by one.
        ui::Entrees textes = {tous};
        filtre.entrees = modeles::choix_parmi(db_, modele);
        for (const auto& [code, nom] : filtre.entrees) textes.push_back(code.texte() + " — " + nom);
        barre.add_label(libelle);
        filtre.choix = barre.add_choice(textes, [this] { rechercher(); }, 190);
    };
    ajouter(depot_, "Dépôt :", "(Tous les dépôts)", DEPOTS);
    ajouter(famille_, "Famille :", "(Toutes les familles)", FAMILLES_ARTICLES);
}

std::string ArticlePanel::Filtre::code() const {
    const int i = choix->GetSelection();
    return i <= 0 ? "" : entrees[static_cast<std::size_t>(i - 1)].valeur.texte();
}

void ArticlePanel::filtrer(modeles::Recherche& recherche) {
    if (const std::string famille = famille_.code(); !famille.empty()) recherche.criteres.mettre("famille_code", famille);
    // This goes by the default depot on the article's record, not by where its stock lies.
    if (const std::string depot = depot_.code(); !depot.empty())
        recherche.et("code_article IN (SELECT code FROM articles WHERE depot_defaut_code = ?)", {depot});
}

void ArticlePanel::set_sel(const Row* choisie) {
    BaseCrudPanel::set_sel(choisie);
    // garnir_creation() must have run before this, as it makes the button.
    interroger_->Enable(choisie);
}

}  // namespace archives

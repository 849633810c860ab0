// The list "Articles & Stock", from which a shop is run.

#include "base/nombres.h"
#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/documents/articles_composes_service.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/societe/modules_optionnels.h"
#include "services/stock/depots.h"
#include "ui/articles/article_dialog.h"
#include "ui/articles/cellules_articles.h"
#include "ui/impression/impression_etiquettes_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/stock/suivi_lots_dialog.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using namespace cellules_articles;

namespace {

// Reads what lire_stocks() puts under "constituables". That value is null for an article that
// isn't a kit and shows as the blank cell, while a kit that can't be assembled shows its 0: the
// two must stay apart.
const Cellule CONSTITUABLES = {[](const Row& article, std::string_view colonne) -> std::string {
                                   if (article.est_null(colonne)) return cellule::VIDE;
                                   return affichage::entier(article.reel(colonne));
                               },
                               Alignement::DROITE};

const Cellule TYPE = {cellule::texte.texte, Alignement::GAUCHE, true};  // "Marchandise", in whole

/// The stock as the user may know it, and how many kits it allows.
void lire_stocks(DatabaseWorker& db, std::vector<Row>& lignes) {
    depots::ramener_aux_siens(db, lignes);
    for (Row& ligne : lignes) {
        Value kits;
        if (ligne.texte("type_article") == articles_composes_service::TYPE_COMPOSE)
            kits = sans_echec("ui.articles.articles_panel", 0.0,
                              [&] { return articles_composes_service::quantite_assemblable(db, ligne.texte("code_article")); });
        ligne.mettre("constituables", kits);
    }
}

// Without the stock module the five stock columns are hidden at first, not taken out of the list.
// They are hidden by title, so `disponible` serves both as the title of its column and in
// `masquees_defaut`: two texts that differ would leave the column on show.
ListeDef liste_articles(bool stock, bool tous_depots) {
    const char* disponible = tous_depots ? a_traduire("Disponible (tous dépôts)") : a_traduire("Disponible (vos dépôts)");
    return {
        .modele = STOCK_ARTICLES,
        .titre = "Articles & Stock",
        .fiche = ouvrir_fiche<ArticleDialog>(),
        .colonnes = {{"code_article", 120, cellule::code},
                     {"designation", 220},
                     {"famille_libelle", 170, FAMILLE},
                     {"type_article", 80, TYPE},
                     {"PV HT", "prix_vente_ht", 90, cellule::montant},
                     {"stock_reel_total", 90, QUANTITE},
                     {"quantite_reservee_total", 80, QUANTITE},
                     {"quantite_commandee_fournisseur", 90, QUANTITE},
                     {disponible, "stock_disponible", 170, QUANTITE},
                     {"Constituables", "constituables", 110, CONSTITUABLES}},
        .fiches = &ARTICLES,
        .premier = "Nouvel article",
        .help_id = "articles",
        .titre_impression = "LISTE DES ARTICLES ET STOCKS",
        .fichier = "articles_stock",
        .list_id = "articles_stock",
        .masquees_defaut = stock ? std::vector<std::string>()
                                 : std::vector<std::string>{"Stock réel", "Réservé", "Commandée", disponible, "Constituables"},
        .par_page = 100,
        .completer = lire_stocks,
    };
}

// The search widgets exist before their contents matter: garnir_filtres() makes them,
// montrer_figures() fills the suppliers later, and filtrer() turns the selections into conditions.
// Each filter keeps its codes in a vector beside the widget, in the order of the entries, so a
// position on the screen is enough to find a code.
class ArticleStockPanel : public BaseCrudPanel {
public:
    ArticleStockPanel(wxWindow* parent, DatabaseWorker& db)
        : ArticleStockPanel(parent, db, modules_optionnels::stock_ouvert(db)) {}

private:
    // The module is looked up once, by the public constructor, and handed on as `stock`. The base
    // is built before the member `stock_`, so liste_articles() has to take the parameter; the
    // member has no value yet at that point.
    ArticleStockPanel(wxWindow* parent, DatabaseWorker& db, bool stock)
        : BaseCrudPanel(parent, db, liste_articles(stock, !depots_autorises(db))),
          stock_(stock) {
        // Called from here because, while the base constructor runs, a virtual call can't reach
        // the overrides of this class, and neither `stock_` nor `disponibilites_` is set.
        construire();
    }

    void garnir_barre(PageToolBar& barre) override {
        // The chosen row is read at the click, not when the bar is made. Without one, an empty
        // code goes to the window.
        if (stock_ && peut_naviguer("lots"))
            barre.add_button("Suivi lots", [this] { suivre_lots(this, db_, choisie() ? choisie()->texte("code_article") : ""); })
                ->SetToolTip("Le stock lot par lot et ses péremptions, de l'article choisi ou de tous");
        barre
            .add_button(
                "Étiquettes",
                [this] { ImpressionEtiquettesDialog(this, db_, choisie() ? choisie()->texte("code_article") : "").ShowModal(); })
            ->SetToolTip("Imprimer les étiquettes de l'article choisi, d'une famille ou de tous");
    }
    void garnir_filtres(PageToolBar& barre) override {
        // Puts the "all" entry first, so the entry at place i of `entrees` stands at i + 1 in the
        // widget; filtrer() takes that one off again. The callback keeps only `this`: it runs long
        // after `barre` and the other references of this method have gone.
        const auto choisir = [&](const char* libelle, const char* tous, std::vector<modeles::Choix>& entrees, int largeur) {
            ui::Entrees textes = {tous};
            for (const auto& entree : entrees) textes.push_back(entree.libelle);
            barre.add_label(libelle);
            return barre.add_choice(textes, [this] { rechercher(); }, largeur);
        };
        // `familles_` must be complete before choisir() is called, since the labels are copied
        // into the widget there.
        for (const Row& f :
             db_.table("familles_articles").where_raw(articles_model::familles_hors_abonnement()).order_by("libelle").get())
            familles_.push_back({f["code"], f.texte("code") + " — " + f.texte("libelle")});
        famille_ = choisir("Famille :", "(Toutes familles)", familles_, 190);
        // From here on `fournisseur_` and `disponibilite_` stay null when there is no stock
        // module. montrer_figures() and filtrer() both test for it.
        if (!stock_) return;
        fournisseur_ = barre.add_searchable_combo({}, [this] { rechercher(); }, "Tous fournisseurs", 190);
        disponibilite_ = choisir("Disponibilité :", "Toutes disponibilités", disponibilites_, 170);
    }

    /// Those who supply an article, after the rows: many articles are looked at, which takes seconds of a disk that has just
    /// begun to turn.
    void montrer_figures() override {
        // The exchange returns the old value and sets the flag, so the suppliers are asked for
        // once in the life of the panel, however often the rows are shown again.
        if (!fournisseur_ || std::exchange(proposes_, true)) return;
        offerts_.demander(
            db_,
            [](DatabaseWorker& db) {
                // This part uses the connection it is given and captures nothing of the panel.
                // EXISTS gives a supplier once, whatever the number of its articles.
                return db.fetch_all(
                    "SELECT code, raison_sociale FROM fournisseurs WHERE EXISTS (SELECT 1 FROM articles a"
                    " WHERE a.fournisseur_principal_code = fournisseurs.code AND a.suivi_stock = 1 AND " +
                    articles_model::hors_abonnement("a") + ") ORDER BY raison_sociale");
            },
            [this](const std::vector<Row>& lus) {
                // The names and `fournisseurs_` grow together, in the order of the query: the
                // position chosen in the combo is the index of the code.
                ui::Entrees noms;
                for (const Row& f : lus) {
                    noms.push_back(f.texte("code") + " — " + f.texte("raison_sociale"));
                    fournisseurs_.push_back(f["code"]);
                }
                fournisseur_->changer_entrees(std::move(noms));
                // Whatever was typed before the names arrived had no entry to match, so the search
                // that ran then left the supplier out.
                if (!fournisseur_->valeur().empty()) rechercher();
            });
    }

    void filtrer(modeles::Recherche& recherche) override {
        const auto choisie = [](const ui::Choice* choix, const std::vector<modeles::Choix>& entrees) {
            const int i = choix ? choix->GetSelection() : 0;
            // Takes off the "all" entry: selection 3 of the availabilities reads entrees[2], which
            // is "CRITIQUE". Both 0 and -1, no selection, give an empty text, as does a widget
            // that was not made.
            return i <= 0 ? std::string() : entrees[static_cast<std::size_t>(i - 1)].valeur.texte();
        };
        // The combo has no "all" entry: its positions are used as they are, and -1 means that no
        // supplier is chosen.
        const int fournisseur = fournisseur_ ? fournisseur_->choisie() : -1;
        const auto filtre = stock_model::recherche(
            {.famille_code = choisie(famille_, familles_),
             .fournisseur_code = fournisseur < 0 ? "" : fournisseurs_[static_cast<std::size_t>(fournisseur)].texte(),
             .disponibilite = choisie(disponibilite_, disponibilites_)});
        recherche.criteres.mettre(filtre.criteres);
        if (!filtre.condition.empty()) recherche.et(filtre.condition, filtre.valeurs);
    }

    const bool stock_;
    std::vector<Value> fournisseurs_;  // their codes
    ui::Lecture offerts_;
    bool proposes_ = false;
    // Shown in this order and found again by position. A new state can go anywhere in the list, as
    // long as its code is one that stock_model::recherche() knows.
    std::vector<modeles::Choix> familles_, disponibilites_ = {{"EN_STOCK", "En stock (dispo > 0)"},
                                                              {"NORMAL", "Normal"},
                                                              {"CRITIQUE", "Critique (< mini)"},
                                                              {"RUPTURE", "Rupture (stock = 0)"},
                                                              {"SURSTOCKE", "Surstocké"}};
    ui::Choice *famille_ = nullptr, *disponibilite_ = nullptr;
    SearchableComboBox* fournisseur_ = nullptr;
};

}  // namespace

static const ecrans::Ecran ECRAN("stock", fabrique<ArticleStockPanel>, ouvrir_fiche<ArticleDialog>());

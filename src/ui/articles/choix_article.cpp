/*
 * Finds one article for the caller. choisir_article() first searches the text it is given and
 * answers without a window when a single article matches; otherwise it shows ChoixArticle, whose
 * base class asks it for rows through trouver() and reports the pick through prendre(). The pick,
 * or the article just created by creer(), is left in `choisi`, which the caller's function returns
 * once the window has closed.
 */
#include "ui/articles/choix_article.h"

#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/articles/article_dialog.h"
#include "ui/articles/recherche_article_dialog.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/base_crud_panel.h"
#include "utils/langues.h"

using namespace ui;
using recherche_articles::Article;

namespace {

class ChoixArticle : public RechercheArticleDialog {
public:
    ChoixArticle(wxWindow* parent, DatabaseWorker& db, std::string_view texte, std::optional<bool> abonnement, bool entrant)
        : RechercheArticleDialog(parent),
          db_(db),
          abonnement_(abonnement),
          entrant_(entrant) {
        depot_ =
            choix("Tous les dépôts", depots_, filtrer_depots(db, modeles::choix_parmi(db, DEPOTS, "est_actif = 1"), "VENTE"));
        // Compared with false, not negated: an `abonnement` without a value means both kinds of
        // article, and then the families are not narrowed.
        famille_ = choix("Toutes les familles", familles_,
                         modeles::choix_parmi(db, FAMILLES_ARTICLES,
                                              abonnement == false ? articles_model::familles_hors_abonnement() : std::string()));
        liste_ = new TbListCtrl(corps_);
        nommer_colonnes();
        // `creer_` is left unset for a user without the right, and where only subscriptions are
        // looked for, since creer() opens the sheet of an ordinary article.
        if (abonnement != true && rbac().can("articles", "CREATE")) creer_ = [this](const std::string& t) { return creer(t); };
        presenter(texte, {820, 480}, abonnement == true);
    }

    std::optional<Article> choisi;

private:
    Choice* choix(const char* tous, std::vector<std::string>& codes, const std::vector<modeles::Choix>& entrees) {
        Entrees libelles{tous};
        // An empty code goes first, to face the "all" label. The selection then indexes `codes`
        // directly: 0 gives the empty code, 2 the second entry.
        codes.emplace_back();
        for (const auto& [valeur, libelle] : entrees) {
            libelles.push_back(libelle);
            codes.push_back(valeur.texte());
        }
        auto* widget = new Choice(corps_, libelles);
        widget->SetSelection(0);
        widget->SetMinSize(FromDIP(wxSize(150, -1)));
        widget->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { chercher(); });
        barre_->Add(widget, 0, wxALIGN_CENTER_VERTICAL | wxLEFT, FromDIP(ECART));
        return widget;
    }

    // Called again at each search because the title of the last column names the chosen depot. It
    // needs `depot_` and `liste_`, so the constructor makes them first.
    void nommer_colonnes() {
        liste_->populate({{"Code", 130},
                          {"Désignation", 300},
                          {"Prix HT", 110, Alignement::DROITE},
                          {depot_->GetSelection() > 0 ? tr("Dispo. {depot}", {{"depot", depot_->valeur()}}) : "Stock dispo.", 130,
                           Alignement::DROITE}},
                         {});
    }

    std::optional<std::vector<TbListCtrl::Ligne>> trouver(const std::string& texte) override {
        const std::string famille = familles_[static_cast<std::size_t>(famille_->GetSelection())];
        // No answer at all, which is not the same as an empty list: without text or family nothing
        // is searched. A depot alone isn't enough; subscriptions are listed straight away.
        if (texte.empty() && famille.empty() && abonnement_ != true) return {};
        articles_ =
            recherche_articles::rechercher_articles(db_, {.texte = texte,
                                                          .depot_code = depots_[static_cast<std::size_t>(depot_->GetSelection())],
                                                          .famille_code = famille,
                                                          .abonnement = abonnement_});
        nommer_colonnes();
        std::vector<TbListCtrl::Ligne> lignes;
        for (const Article& a : articles_)
            lignes.push_back(
                {a.code, a.designation, affichage::montant(a.prix_vente_ht), affichage::quantite(a.stock_disponible)});
        return lignes;
    }

    // `place` is the row in the order trouver() gave, so `articles_` must not be sorted or changed
    // between the two.
    void prendre(std::size_t place) override { choisi = articles_[place]; }

    bool creer(const std::string& texte) {
        Row debut = debut_de_fiche(ARTICLES, texte);
        // Goods are about to come in, and their document brings the quantity: the sheet starts
        // with a stock of 0.
        if (entrant_) debut.mettre("stock_initial", 0);
        const IssueFiche issue = ouvrir_fiche<ArticleDialog>()(this, db_, {}, {.debut = std::move(debut)});
        const auto article = issue == IssueFiche::CREEE ? modeles::par_cle(db_, ARTICLES, issue.cle) : std::nullopt;
        // The sheet gives back the key of the record, so the code is read from it, then the
        // article in the form a search gives. If the sheet was closed without creating anything,
        // `choisi` stays empty and the result is false.
        if (article) choisi = recherche_articles::lire(db_, article->texte("code"));
        return choisi.has_value();
    }

    DatabaseWorker& db_;
    const std::optional<bool> abonnement_;
    const bool entrant_;
    Choice *depot_, *famille_;
    std::vector<std::string> depots_, familles_;
    std::vector<Article> articles_;
};

}  // namespace

std::optional<Article> choisir_article(wxWindow* parent, DatabaseWorker& db, std::string_view texte,
                                       std::optional<bool> abonnement, bool entrant) {
    // None or several matches open the window, with the text already in it.
    if (!texte.empty())  // the only match is the one that is meant
        if (auto trouves = recherche_articles::rechercher_articles(db, {.texte = std::string(texte), .abonnement = abonnement});
            trouves.size() == 1)
            return std::move(trouves.front());
    ChoixArticle dialogue(parent, db, texte, abonnement, entrant);
    dialogue.ShowModal();
    return dialogue.choisi;
}

// The articles that subscriptions alone sell, and the price of each by duration.

#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/articles/articles_abonnement.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/abonnements/editeur_durees.h"
#include "ui/articles/article_dialog.h"
#include "ui/navigation/ecrans.h"
#include "utils/langues.h"

using namespace affichage_abonnements;

namespace {

// Reads `est_actif` whatever the column it is given.
const Cellule ETAT = {[](const Row& a, std::string_view) { return a.vrai("est_actif") ? tr("Actif") : tr("Inactif"); }};

/// How many durations have a price, and how many contracts name the article.
void compter_usages(DatabaseWorker& db, std::vector<Row>& articles) {
    // The codes are gathered first so that each count takes one grouped query for the whole list,
    // instead of one per article.
    Params codes;
    for (const Row& article : articles) codes.push_back(article["code"]);
    // The first count is of the priced durations, one row each. The second needs DISTINCT: a
    // contract with two lines of the same article counts once.
    for (const auto& [nom, table, compte] :
         {std::tuple{"durees", "prix_durees_abonnements", "article_code, COUNT(*) AS nombre"},
          {"abonnements", "lignes_abonnements", "article_code, COUNT(DISTINCT abonnement_id) AS nombre"}}) {
        std::map<std::string, Value> nombres;
        for (const Row& n : db.table(table).select(compte).where_in("article_code", codes).group_by("article_code").get())
            nombres[n.texte("article_code")] = n["nombre"];
        // An article missing from the result has no row in the group; `operator[]` then gives it a
        // default Value, so both columns exist in every row.
        for (Row& article : articles) article.mettre(nom, nombres[article.texte("code")]);
    }
}

// Shares the model ARTICLES, narrowed by `perimetre` to the articles of subscriptions. `durees`
// and `abonnements` are put into the rows by compter_usages, which must run before they are
// displayed.
const ListeDef LISTE = {
    .modele = ARTICLES,
    .titre = "Articles d'abonnement",
    .fiche = [](wxWindow* parent, DatabaseWorker& db, const Value& cle,
                Parcours parcours) { return ArticleDialog(parent, db, cle, std::move(parcours), true).montrer(); },
    .colonnes = {{"code", 130},
                 {"designation", 300},
                 {"Famille", "famille_code", 190},
                 {"type_article", 90},
                 {"Prix de vente HT", "prix_vente_ht", 125, MONTANT},
                 {"prix_achat_ht", 125, MONTANT},
                 {"Durées", "durees", 70, NOMBRE_OU_RIEN},
                 {"Abonnements", "abonnements", 100, NOMBRE_OU_RIEN},
                 {"État", "est_actif", 80, ETAT}},
    .indice = "Code, code-barres, désignation…",
    .help_id = "abonnements",
    .fichier = "articles_abonnement",
    .list_id = "articles_abonnement",
    .couleur = [](const Row& a) { return a.vrai("est_actif") ? wxColour() : ui::C::TEXT2; },
    .perimetre = {.condition = articles_model::filtre(true)},
    .completer = compter_usages,
};

class ArticlesAbonnementPanel : public BaseCrudPanel {
public:
    ArticlesAbonnementPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE) { construire(); }

    void recharger() override {
        // The families come before the rows, because filtrer and peut rely on `familles_` and on
        // the selection that lire_familles restores.
        lire_familles();
        BaseCrudPanel::recharger();
    }

protected:
    void garnir_barre(PageToolBar& barre) override {
        barre.add_separator();
        durees_ = barre.add_button(
            "Durées et prix",
            [this] {
                const Row* article = choisie();
                // Stops without a selection or when the grid was not saved. `article` points to a
                // row of the list, so it must not be used after the reload below.
                if (!article || !editer_grille(this, db_, article->texte("code"), article->texte("designation"))) return;
                recharger();
                flash("Durées et prix enregistrés.");
            },
            ui::Habit::SECONDAIRE, "");
    }

    void garnir_filtres(PageToolBar& barre) override {
        // Created empty, as the families are read by lire_familles at each reload.
        famille_ = barre.add_choice({}, [this] { rechercher(); }, 260);
    }

    wxWindow* creer_bandeau() override {
        auto* bande = new ui::Panel(this);
        note_ = new ui::StaticText(bande, "", ui::font(10), ui::C::TEXT2);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(note_, 0, wxEXPAND | wxALL, FromDIP(ui::ECART));
        bande->SetSizer(pile);
        bande->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            // Stores the new width and compares it with the previous one in a single step.
            // Wrapping the note can change the layout and bring another size event; as the width
            // is then unchanged, it stops there instead of looping.
            if (const int largeur = e.GetSize().x - FromDIP(2 * ui::ECART); std::exchange(pli_, largeur) != largeur)
                CallAfter([this] { note_->Wrap(pli_), Layout(); });
            e.Skip();
        });
        return bande;
    }

    void filtrer(modeles::Recherche& recherche) override {
        // Entry 0 stands for all families, hence the shift by one. An empty choice gives -1 and
        // sets no criterion.
        if (const int i = famille_->GetSelection(); i > 0)
            recherche.criteres.mettre("famille_code", familles_[static_cast<std::size_t>(i - 1)].code);
    }

    void set_sel(const Row* article) override {
        BaseCrudPanel::set_sel(article);
        durees_->Enable(article != nullptr);
    }

    bool peut(Permission permission, const Row* article = nullptr) const override {
        // Creation also needs a family reserved for subscriptions, since a new article would have
        // none to go into. Until lire_familles has run, `familles_` is empty and creation is
        // refused.
        return BaseCrudPanel::peut(permission, article) && (permission != Permission("CREATE") || !familles_.empty());
    }

private:
    void lire_familles() {
        const int choisie = famille_->GetSelection();
        // The code is kept, not the position, and it must be read before `familles_` is replaced:
        // the old selection means nothing in the new list.
        const std::string avant = choisie > 0 ? familles_[static_cast<std::size_t>(choisie - 1)].code : "";
        familles_ = articles_abonnement::familles(db_);
        // Has to come before the entries are built, so that positions in the choice and in
        // `familles_` stay one apart.
        std::erase_if(familles_, [](const auto& f) { return !f.est_abonnement; });
        ui::Entrees entrees = {"Toutes les familles d'abonnement"};
        for (const auto& f : familles_) entrees.push_back(f.libelle.empty() ? f.code : f.libelle);
        famille_->remplir(entrees);
        const auto garde = std::ranges::find(familles_, avant, &articles_abonnement::Famille::code);
        // If the chosen family was second and another now comes before it, its index goes from 1
        // to 2 and the selection from 2 to 3. A family that is gone falls back to 0, all of them.
        famille_->SetSelection(garde == familles_.end() ? 0 : static_cast<int>(garde - familles_.begin()) + 1);
        note_->SetLabel(std::string_view(
            familles_.empty()
                ? "Aucune famille d'articles n'est réservée aux abonnements. Désignez-en une dans Abonnements ▸ Options..., "
                  "onglet "
                  "Articles d'abonnement, ou sur la fiche d'une famille."
                : "Ces articles ne servent qu'aux abonnements : ils ne sont pas suivis en stock et n'apparaissent dans aucune "
                  "autre liste ni saisie."));
    }

    std::vector<articles_abonnement::Famille> familles_;
    ui::Choice* famille_ = nullptr;
    ui::StaticText* note_ = nullptr;
    int pli_ = 0;  // the width at which its lines break
    ui::Button* durees_ = nullptr;
};

const ecrans::Ecran ECRAN("articles_abonnement", fabrique<ArticlesAbonnementPanel>);

}  // namespace

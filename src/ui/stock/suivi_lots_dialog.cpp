/*
 * Shows the lots of the articles followed by lot in a modal window, with their stock and expiry,
 * narrowed by family, article, days before expiry and stock. The filter controls feed filtrer,
 * which adds its conditions to the search; the rows found pass through corriger_lignes before
 * display. Totals for the whole selection are worked out by the function bilan returns, kept in
 * inventaire_ and worded by libelle_total. The family list must be loaded before the panel is
 * built, as both the filter and the family column depend on it.
 */
#include "ui/stock/suivi_lots_dialog.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/tableau.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/droits/rbac.h"
#include "services/stock/lots_service.h"
#include "ui/articles/champ_article.h"
#include "ui/documents/montants_affiches.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/stock/lots_affiches.h"
#include "utils/langues.h"

#include <set>

namespace {

// The code stands alone when the designation is empty or merely repeats it, so "A1" named "A1"
// does not show as "A1 — A1".
const Cellule ARTICLE = {[](const Row& lot, std::string_view) -> std::string {
    const std::string code = lot.texte("article_code"), nom = lot.texte("article_designation");
    return nom.empty() || nom == code ? code : code + " — " + nom;
}};

// The "famille" column shows what corriger_lignes writes into each row, the label or, failing
// that, the code.
const ListeDef LISTE = {
    .modele = LOTS_ARTICLES,
    .titre = "Suivi des lots",
    .colonnes = {{"Article", "article_designation", 230, ARTICLE},
                 {"Famille", "famille", 150},
                 {"N° lot", "numero_lot", 150},
                 {"En stock", "quantite_en_stock", 90, cellule::quantite},
                 {"Fabrication", "date_fabrication", 100, cellule::date},
                 {"Péremption", "date_peremption", 100, cellule::date},
                 {"Échéance¦lot", "jours_restants", 130, cellule::echeance_lot},
                 {"Valeur", "valeur_stock", 100, cellule::cout},
                 {"Statut lot", "statut", 90, cellule::statut_lot},
                 {"État", "statut_peremption", 120, cellule::etat_lot}},
    .indice = "N° de lot, article…",
    .help_id = "suivi-lots",
    .titre_impression = a_traduire("Suivi des lots et des péremptions"),
    .fichier = "suivi_lots",
    .list_id = "suivi_lots",
    .couleur = couleur_lot,
};

// garnir_filtres creates the controls that filtrer, famille and filters_summary read without a
// null test, so it has to run before them.
class SuiviLots : public BaseCrudPanel {
public:
    SuiviLots(wxWindow* parent, DatabaseWorker& db, const std::string& article_code)
        : BaseCrudPanel(parent, db, LISTE),
          article_demande_(article_code) {
        // Only families with at least one article followed by lot are offered. The label is the
        // code, " — " and the name; corriger_lignes relies on that exact layout to cut the name
        // out again.
        for (const Row& f :
             db.fetch_all("SELECT f.code, f.libelle FROM familles_articles f WHERE EXISTS (SELECT 1 FROM articles a WHERE"
                          " a.famille_code = f.code AND a.gere_lots = 1) ORDER BY f.libelle"))
            familles_.push_back({f["code"], f.texte("code") + " — " + f.texte("libelle")});
        // Called from this constructor, once familles_ and article_demande_ are set: during the
        // base constructor, virtual calls would not reach the overrides below.
        construire();
    }

private:
    void garnir_filtres(PageToolBar& barre) override {
        const auto chercher = [this] { rechercher(); };
        ui::Entrees familles = {"(Toutes les familles)"};
        for (const auto& f : familles_) familles.push_back(f.libelle);
        famille_ = barre.add_choice(familles, chercher, 200);
        article_ = new ChampArticle(&barre, db_, "(Tous les articles)", chercher);
        barre.add_field(article_, 240, [this] { article_->mettre(""); });
        // The requested article is preselected only if it is followed by lot; otherwise the field
        // is left on all articles.
        if (const auto article = lots_service::infos_article(db_, article_demande_); article.gere_lots)
            article_->mettre(article_demande_, article.designation);
        proches_ = barre.add_checkbox("Péremption sous", false, chercher);
        jours_ = new ui::SpinCtrl(&barre, 0, 3650, 30);
        // The number of days plays no part in the filter while the box is unticked, so changing it
        // then starts no search.
        jours_->Bind(wxEVT_SPINCTRL, [this](wxSpinEvent&) {
            if (proches_->GetValue()) rechercher();
        });
        barre.add_field(jours_, 130, [this] { jours_->SetValue(30); });
        barre.add_label(a_traduire("jours"));
        barre.add_spacer();
        en_stock_ = barre.add_checkbox("En stock uniquement", true, chercher);
    }
    // Entry 0 means all families, so entry i stands for familles_[i - 1]: selection 3 gives
    // familles_[2]. No selection (-1) counts as all families too.
    std::string famille() const {
        const int i = famille_->GetSelection();
        return i <= 0 ? "" : familles_[static_cast<std::size_t>(i - 1)].valeur.texte();
    }
    void filtrer(modeles::Recherche& recherche) override {
        const auto filtre =
            stock_model::recherche(stock_model::FiltreLots{.article_code = article_->code(), .en_stock = en_stock_->GetValue()});
        recherche.criteres.mettre(filtre.criteres);
        if (!filtre.condition.empty()) recherche.et(filtre.condition, filtre.valeurs);
        // Holds whatever the filters say, so lots of an article no longer followed by lot stay out
        // of both the list and the totals.
        recherche.et("article_code IN (SELECT code FROM articles WHERE gere_lots = 1)");
        if (const std::string f = famille(); !f.empty())
            recherche.et("article_code IN (SELECT code FROM articles WHERE famille_code = ?)", {f});
        // There is no lower bound, so lots already expired are included. With 30 days on 10 June
        // the limit is 10 July, that day included. A lot with no expiry date (NULL) fails the
        // comparison and drops out.
        if (proches_->GetValue())
            recherche.et("date_peremption <= ?", {Date::aujourdhui().plus_jours(jours_->GetValue()).texte()});
    }
    void corriger_lignes(std::vector<Row>& lots) override {
        lots_service::ramener_aux_siens(db_, lots);
        for (Row& lot : lots) {
            const std::string code = lot.texte("famille_code");
            const auto famille = std::ranges::find(familles_, code, [](const auto& f) { return f.valeur.texte(); });
            // The 5 is the length in bytes of " — " in UTF-8: two spaces and a three-byte dash.
            // For code "AB" the name starts at byte 7. Changing the separator in the constructor
            // means changing this number. A family missing from familles_ shows its code.
            lot.mettre("famille", famille == familles_.end() ? code : famille->libelle.substr(code.size() + 5));
        }
    }

    /// What there is of the whole selection.
    struct Inventaire {
        std::int64_t lots = 0, alertes = 0, perimes = 0;
        // A set, so that an article with several lots counts once.
        std::set<std::string> articles = {};
        double quantite = 0;

        // Every lot counts in `lots`, even an empty one, but the alerts and expired counts take
        // only those with stock left: an expired lot at quantity 0 adds 1 to lots and 0 to
        // perimes.
        void ajouter(const Row& lot) {
            ++lots;
            articles.insert(lot.texte("article_code"));
            const double q = lot.reel("quantite_en_stock");
            quantite += q;
            alertes += q > 0 && lot["statut_peremption"].vue() == "ALERTE";
            perimes += q > 0 && lot["statut_peremption"].vue() == "PERIME";
        }
    };
    std::function<BaseCrudPanel::Bilan(DatabaseWorker&)> bilan(const modeles::Recherche& recherche) override {
        // The search is captured by copy, because the function may run after the caller's
        // reference is gone. It works on its own local Inventaire and the connection it is given;
        // inventaire_ changes only when the closure handed back in the Bilan is called.
        return [=, this](DatabaseWorker& db) {
            Inventaire b;
            // Where depots are restricted, the rows are loaded together because ramener_aux_siens
            // corrects them as a list, and must do so before they are added up. Otherwise they are
            // added one at a time, without keeping the whole selection in memory.
            if (depots_autorises(db)) {
                auto lots = modeles::search(db, LISTE.modele, recherche, {});
                lots_service::ramener_aux_siens(db, lots);
                for (const Row& lot : lots) b.ajouter(lot);
            } else {
                modeles::parcourir(db, LISTE.modele, recherche, [&](const Row& lot) { return b.ajouter(lot), true; });
            }
            return Bilan{b.lots, [=, this] { inventaire_ = b; }};
        };
    }
    // The count passed in is ignored: all five figures come from inventaire_, so they belong to
    // the same calculation.
    std::string libelle_total(std::int64_t) override {
        const Inventaire& b = inventaire_;
        return joindre({tr("{n} lot(s)", {{"n", b.lots}}), tr("{n} article(s)", {{"n", b.articles.size()}}),
                        tr("{n} en stock", {{"n", affichage::quantite(b.quantite)}}),
                        tr("{n} bientôt périmé(s)", {{"n", b.alertes}}), tr("{n} périmé(s)", {{"n", b.perimes}})},
                       " — ");
    }
    // Adds up the lots handed over for printing instead of reusing inventaire_, so the figures
    // match the rows in the table.
    void completer_impression(Tableau& tableau, const std::vector<Row>& lots, const std::vector<int>&) override {
        Inventaire b;
        for (const Row& lot : lots) b.ajouter(lot);
        tableau.figures = {{tr("Lots"), b.lots, Donnee::ENTIER},
                           {tr("Articles"), b.articles.size(), Donnee::ENTIER},
                           {tr("En stock"), b.quantite, Donnee::QUANTITE},
                           {tr("Bientôt périmés"), b.alertes, Donnee::ENTIER},
                           {tr("Périmés"), b.perimes, Donnee::ENTIER}};
    }
    // Each filter in force adds one part and the others add nothing. The stock box starts ticked,
    // so its mention appears by default.
    std::string filters_summary() const override {
        std::vector<std::string> parties;
        if (auto texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back(std::move(texte));
        if (famille_->GetSelection() > 0) parties.push_back(tr("Famille : {nom}", {{"nom", famille_->valeur()}}));
        if (!article_->code().empty()) parties.push_back(tr("Article : {nom}", {{"nom", article_->texte()}}));
        if (proches_->GetValue()) parties.push_back(tr("Péremption sous {n} jours", {{"n", jours_->GetValue()}}));
        if (en_stock_->GetValue()) parties.push_back(tr("en stock uniquement"));
        return joindre(parties, " — ");
    }

    // Totals of the last bilan applied, all zero until then.
    Inventaire inventaire_;
    const std::string article_demande_;
    std::vector<modeles::Choix> familles_;
    ui::Choice* famille_ = nullptr;
    ChampArticle* article_ = nullptr;
    ui::CheckBox *proches_ = nullptr, *en_stock_ = nullptr;
    ui::SpinCtrl* jours_ = nullptr;
};

}  // namespace

// Returns once the window is closed. The window lives on the stack and its children, created with
// new, are destroyed with it, as wxWidgets does for child windows.
void suivre_lots(wxWindow* parent, DatabaseWorker& db, const std::string& article_code) {
    ui::Dialog fenetre(parent, "Suivi des lots et des péremptions");
    fenetre.SetBackgroundColour(ui::C::SURFACE);
    fenetre.composer(new ui::Entete(&fenetre, "Articles suivis par lot — stock et dates de péremption"),
                     new SuiviLots(&fenetre, db, article_code), {new ui::Button(&fenetre, "Fermer", {.id = wxID_CANCEL})});
    fenetre.SetSize(ui::a_l_echelle(fenetre, wxSize(1180, 620)));
    fenetre.CentreOnParent();
    fenetre.ShowModal();
}

/*
 * Edits a price category and, on two further pages, the articles and clients tied to it.
 * FicheDialog saves the plain fields, while AffectationsPanel writes each link at once, so a
 * category must be stored before it can have any. One panel class serves both pages: affectation
 * gives it the texts, models and functions that go with the key of the page. Its writes pass
 * through tenter, which reports a failure and reads the list again. The dialog keeps its pages in
 * `affectations_` to hand on a change of record or a scanned code.
 */
#include "ui/tarification/type_tarif_dialog.h"

#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "modules/tarification_model.h"
#include "services/articles/recherche_articles.h"
#include "services/tarification/tarifs_service.h"
#include "ui/outils/choix_fiche.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/refus.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "utils/langues.h"

using namespace fiche;

namespace {

// The second argument of onglet is the key that creer_page receives, and the nameless `propre`
// field is the line of text made by creer_widget.
const FicheDef FICHE_TYPE_TARIF = {
    .modele = TYPES_TARIFS,
    .nouveau = "Nouveau tarif",
    .existant = "Modifier le tarif",
    .help_id = "tarifs",
    .champs =
        {
            onglet("① Définition"),
            {"code", fige, sur(4), indice("ex : GROS")},
            {"libelle", sur(8), indice("ex : Tarif Grossiste")},
            section("Options"),
            {"Prix TTC (cocher si les prix sont TTC)", "est_ttc", sur(7)},
            {"actif", sur(5), initial(1)},
            {"Tarif par défaut de l'application", "est_defaut", sur(12),
             aide("Appliqué à la saisie des documents de vente quand ni l'article ni sa famille n'ont de tarif par défaut. Un "
                  "seul "
                  "tarif peut l'être : cocher cette case la retire au tarif qui la portait.")},
            {"", "", propre},
            onglet("② Articles", "articles"),
            onglet("③ Clients", "clients"),
        },
    .largeur = 700,
    .hauteur = 560,
};

/// What a price category may hold.
struct AffectationDef {
    const ModelDef &liens, &fiches;
    const char *colonne, *nom;  // of a link: the code of its record; the name that goes with it
    std::vector<Row> (*lire)(DatabaseWorker& db, std::string_view tarif);
    // An SQL test on the records that may be added; it holds for the choice window and for a scan
    // alike.
    std::string condition;
    const char *titre_code, *titre_nom, *affecter, *choisir, *deja, *avant, *note;
    void (*lier)(DatabaseWorker& db, std::string_view tarif, std::string_view code);
    void (*delier)(DatabaseWorker& db, std::string_view tarif, std::string_view code);
};

// Built at the first call and kept until the program ends, so a panel can hold a reference to it.
// A key other than "articles" gives the clients.
const AffectationDef& affectation(std::string_view cle) {
    static const AffectationDef articles = {
        .liens = TARIFS_ARTICLES,
        .fiches = ARTICLES,
        .colonne = "code_article",
        .nom = "designation",
        .lire = tarification_model::articles_du_tarif,
        .condition = "est_actif = 1 AND " + articles_model::hors_abonnement(),
        .titre_code = "Code article",
        .titre_nom = "Désignation",
        .affecter = "Affecter article",
        .choisir = "Sélectionner un article",
        .deja = a_traduire("Cet article est déjà affecté à ce tarif."),
        .avant = a_traduire("Enregistrez d'abord le tarif avant d'affecter des articles."),
        .note = "Les articles affectés utilisent ce tarif à la facturation.",
        .lier = tarifs_service::affecter_article,
        .delier = tarifs_service::retirer_article,
    };
    static const AffectationDef clients = {
        .liens = TARIFS_CLIENTS,
        .fiches = CLIENTS,
        .colonne = "code_client",
        .nom = "raison_sociale",
        .lire = tarification_model::clients_du_tarif,
        .condition = "est_actif = 1",
        .titre_code = "Code client",
        .titre_nom = "Raison sociale",
        .affecter = "Affecter client",
        .choisir = "Sélectionner un client",
        .deja = a_traduire("Ce client est déjà affecté à ce tarif."),
        .avant = a_traduire("Enregistrez d'abord le tarif avant d'affecter des clients."),
        .note = "Les clients affectés obtiennent ce tarif automatiquement.",
        .lier = tarifs_service::affecter_client,
        .delier = tarifs_service::retirer_client,
    };
    return cle == "articles" ? articles : clients;
}

}  // namespace

/// The articles, or the clients, of a price category. Each act is written at once.
class AffectationsPanel : public ui::Panel {
public:
    AffectationsPanel(wxWindow* parent, DatabaseWorker& db, const AffectationDef& def) : ui::Panel(parent), db_(db), def_(def) {
        auto* barre = new PageToolBar(this);
        barre->add_button(
            def.affecter,
            [this] { affecter([this] { return choisir_fiche(this, db_, def_.fiches, def_.choisir, def_.condition); }); },
            ui::Habit::PRIMAIRE);
        retirer_ = barre->add_button("Retirer", [this] { retirer(); }, ui::Habit::DANGER);
        barre->done();
        liste_ = new VirtualListCtrl(this, {{{def.titre_code, def.colonne, 160}, {def.titre_nom, def.nom, 400}}});
        liste_->set_texte_vide(tr("Cette liste est vide."));
        // One handler for both events: it asks the list what is selected now, and Skip lets the
        // event go on to other handlers.
        const auto selection = [this](wxListEvent& e) {
            retirer_->Enable(liste_->selection() >= 0);
            e.Skip();
        };
        liste_->Bind(wxEVT_LIST_ITEM_SELECTED, selection);
        liste_->Bind(wxEVT_LIST_ITEM_DESELECTED, selection);
        auto* pile = new wxBoxSizer(wxVERTICAL);
        pile->Add(barre, 0, wxEXPAND);
        pile->Add(new ui::Divider(this), 0, wxEXPAND);
        pile->Add(liste_, 1, wxEXPAND);
        pile->Add(new ui::StaticText(this, def.note, ui::font(9), ui::C::TEXT2), 0, wxALL, FromDIP(ui::ECART));
        remplir_page(this, pile);
    }

    /// An empty code is that of a category not yet saved.
    void montrer(const std::string& tarif) {
        tarif_ = tarif;
        liste_->set_data(tarif.empty() ? std::vector<Row>() : def_.lire(db_, tarif));
        // The button waits for a selection in the new data.
        retirer_->Disable();
    }

    /// An article that is scanned beside its list is meant for it.
    void scanner(const std::string& lu) {
        // The dialog hands a scan to all its pages; only one that is in view and whose records are
        // ARTICLES, told by address, goes on.
        if (!IsShownOnScreen() || &def_.fiches != &ARTICLES) return;
        affecter([&]() -> std::optional<Row> {
            if (const auto article = recherche_articles::chercher_article(db_, lu)) {
                // The article found is put to `condition` by a second query: one that is inactive,
                // or that hors_abonnement leaves out, is reported as not found, just as the choice
                // window would not offer it.
                const auto trouves =
                    modeles::search(db_, ARTICLES, {.criteres = {{"code", article->code}}, .condition = def_.condition}, {1, 0});
                if (!trouves.empty()) return trouves.front();
            }
            ui::messageBox(tr("Code article « {code} » introuvable.", {{"code", lu}}), "Code inconnu", wxOK | wxICON_WARNING,
                           this);
            return {};
        });
    }

private:
    void affecter(const std::function<std::optional<Row>()>& choisir) {
        if (tarif_.empty()) return informer(def_.avant, "Action requise");
        if (!refus::exiger_droit(this, TYPES_TARIFS.table, "UPDATE")) return;
        const auto fiche = choisir();
        if (!fiche) return;
        const Row lien = {{"code_tarif", tarif_}, {def_.colonne, (*fiche)["code"]}};
        // For the category GROS and the article A1, the row is {code_tarif: GROS, code_article:
        // A1}. If one like it is stored, the user is told and nothing is written.
        if (modeles::count_search(db_, def_.liens, {.criteres = lien})) return informer(def_.deja, "Doublon");
        const std::string code = fiche->texte("code");
        tenter(refus::ENREGISTREMENT, code, [&] { def_.lier(db_, tarif_, code); });
    }

    void retirer() {
        const Row* lien = liste_->get_selected();
        if (!lien || !refus::exiger_droit(this, TYPES_TARIFS.table, "UPDATE")) return;
        const std::string code = lien->texte(def_.colonne);
        if (ui::messageBox(tr("Retirer « {code} » de ce tarif ?", {{"code", code}}), "Confirmer",
                           wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES)
            tenter(refus::SUPPRESSION, code, [&] { def_.delier(db_, tarif_, code); });
    }

    void tenter(refus::Acte acte, const std::string& code, const std::function<void()>& action) {
        try {
            action();
        } catch (...) {
            refus::montrer(this, acte, code);
        }
        // After a failure too, so that the list shows what the base holds and not what was
        // attempted.
        montrer(tarif_);
    }

    void informer(const char* message, const char* titre) { ui::messageBox(message, titre, wxOK | wxICON_INFORMATION, this); }

    DatabaseWorker& db_;
    const AffectationDef& def_;
    std::string tarif_;
    VirtualListCtrl* liste_;
    ui::Button* retirer_;
};

TypeTarifDialog::TypeTarifDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_TYPE_TARIF, cle, std::move(parcours)) {}

wxWindow* TypeTarifDialog::creer_widget(const ChampDef&, wxWindow* parent) {
    champ("actif").sur_changement([this] { suivre_actif(); });
    champ("est_defaut").sur_changement([this] { dire_le_defaut(); });
    return defaut_actuel_ = new ui::StaticText(parent, "", ui::font(9), ui::C::TEXT2);
}

wxWindow* TypeTarifDialog::creer_page(std::string_view cle, wxWindow* parent) {
    auto* page = affectations_.emplace_back(new AffectationsPanel(parent, db(), affectation(cle)));
    // Loaded at once, for a page that is made after fiche_changee has run; later changes of record
    // reach it through `affectations_`.
    page->montrer(fiche().texte("code"));
    return page;
}

void TypeTarifDialog::recevoir_code(const std::string& lu) {
    for (auto* page : affectations_) page->scanner(lu);
}

void TypeTarifDialog::fiche_changee() {
    for (auto* page : affectations_) page->montrer(fiche().texte("code"));
    // Comes before dire_le_defaut, as it may untick the box that the latter reads.
    suivre_actif();
    dire_le_defaut();
}

void TypeTarifDialog::dire_le_defaut() {
    // Asks the base, not the sheet, which category is the default. With none stored, the text
    // warns of it unless the box is ticked here. With GROS stored, the sheet of GROS says nothing,
    // and the sheet of another category names GROS, even when its own box is ticked but not yet
    // saved.
    const auto defaut = modeles::par_defaut(db(), TYPES_TARIFS);
    defaut_actuel_->SetLabelText(!defaut ? champ("est_defaut").valeur().vrai()
                                               ? ""
                                               : tr("Aucun tarif par défaut : la saisie reprend le prix de la fiche article.")
                                 : defaut->cle() == fiche().cle()
                                     ? ""
                                     : tr("Tarif par défaut actuel : {libelle} ({code}).",
                                          {{"libelle", (*defaut)["libelle"]}, {"code", (*defaut)["code"]}}));
}

/// A category that is not in use can't be the default one.
void TypeTarifDialog::suivre_actif() {
    const bool actif = champ("actif").valeur().vrai();
    // Unticked before it is locked, or the sheet would keep a tick that the user can't remove.
    // Putting the category back in use unlocks the box but doesn't tick it again.
    if (!actif) champ("est_defaut").mettre(0);
    champ("est_defaut").lecture_seule(!actif);
}

bool TypeTarifDialog::confirmer_suppression() {
    // The answer No is the default button, so a hasty ENTER deletes nothing; only a plain Yes
    // returns true.
    return ui::messageBox(
               tr("Supprimer le tarif « {libelle} » ?\nTous les liens articles/clients seront supprimés, et les familles et "
                  "articles dont il était le tarif par défaut n'en auront plus.",
                  {{"libelle", fiche().display_label()}}),
               "Confirmer la suppression", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

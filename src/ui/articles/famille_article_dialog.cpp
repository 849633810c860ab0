/*
 * Edits a family of articles from a table of fields, and adds two parts with their own widgets:
 * the subscription box and the grid of taxes. fiche_changee brings both in line with the record,
 * and parts_modifiees tells whether they differ from it. Saving goes through
 * confirmer_enregistrement, which checks and asks, then ecrire_parts, which writes;
 * repercuter_pos_ carries an answer from the one to the other. The grid exists only once
 * creer_page has run, hence the tests on taxes_, while the box is used untested and must exist
 * before fiche_changee.
 */
#include "ui/articles/famille_article_dialog.h"

#include "db/query_builder.h"
#include "modules/articles_model.h"
#include "modules/modeles.h"
#include "services/articles/articles_abonnement.h"
#include "services/articles/familles_service.h"
#include "services/articles/nouvelles_fiches.h"
#include "services/societe/modules_optionnels.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "ui/outils/fiche_champs.h"
#include "ui/tarification/grille_taxes.h"
#include "utils/langues.h"

using namespace fiche;

// The title of the third tab is repeated in griser_page and montrer_page, and the stock columns
// are named again in suivre_abonnement, so a change here has to be made there too. The entry
// without a column is the subscription box; creer_widget ignores which field it is asked for, so
// it can serve only one such entry.
static const FicheDef FICHE_FAMILLE = {
    .modele = FAMILLES_ARTICLES,
    .nouveau = "Nouvelle famille d'articles",
    .help_id = "familles",
    .champs =
        {
            onglet("① Général"),
            {"code", fige, sur(4), indice("ex : FAM-001")},
            {"libelle", sur(8), indice("Nom de la famille")},
            {"famille_parente_code", sur(12), aucun("(Aucune — famille racine)")},
            {"suivi_stock", sur(6), parmi({{1, "Oui"}, {Value(0), "Non"}}), initial(1)},
            {"methode_valorisation", sur(6), parmi({{"CMUP", a_traduire("CMUP")}, {"FIFO", "FIFO"}, {"LIFO", "LIFO"}}),
             initial("CMUP")},
            {"vendre_en_negatif", sur(6)},
            {"disponible_pos", sur(6), initial(1),
             aide("Valeur reprise par chaque nouvel article de la famille. Après un changement, l'enregistrement propose de la "
                  "recopier sur les articles existants.")},
            {"", "abonnement", propre},
            {"unite_vente_defaut_code", aucun("(Aucune)")},
            {"unite_achat_defaut_code", aucun("(Aucune)")},
            {"taux_marge_defaut", sur(4), sans_zero, indice("ex : 30")},
            {"code_type_tarif_defaut", sur(8), aucun("(Aucun — famille parente, puis application)"),
             aide(
                 "Tarif appliqué à la saisie des documents de vente pour les articles de cette famille. Le tarif par défaut d'un "
                 "article ou du client l'emporte.")},
            section("Numérotation automatique"),
            {"racine_reference", sur(6), indice("ex : VET-")},
            {"racine_code_barres", sur(6), indice("Sinon, celle de la société")},
            {"description", note, indice("Description détaillée de la famille d'articles…")},
            onglet("② Comptabilité"),
            section("Catégories comptables"),
            {"categorie_comptable_achat_code", premiere},
            {"categorie_comptable_vente_code", premiere},
            section("Comptes comptables"),
            {"compte_vente", sur(4), indice("ex : 701000")},
            {"compte_achat", sur(4), indice("ex : 601000")},
            {"compte_stock", sur(4), indice("ex : 310000")},
            section("Statut"),
            {"est_actif", initial(1)},
            {"notes", indice("Observations, règles de gestion spécifiques…")},
            onglet("③ Taxes", "taxes"),
        },
    .lignes{{"Taxes", TAXES_FAMILLES, "famille_code"}},
    .largeur = 700,
};

FamilleArticleDialog::FamilleArticleDialog(wxWindow* parent, DatabaseWorker& db, const Value& cle, Parcours parcours)
    : FicheDialog(parent, db, FICHE_FAMILLE, cle, std::move(parcours)) {}

void FamilleArticleDialog::initialiser(Row& valeurs) {
    valeurs.mettre(nouvelles_fiches::debut(db(), FAMILLES_ARTICLES.table));
}

// colonne is compared as a string_view, by its text; comparing bare pointers would compare
// addresses.
std::vector<modeles::Choix> FamilleArticleDialog::choix(const ChampDef& def) const {
    return std::string_view(def.colonne) == "code_type_tarif_defaut" ? tarifs_service::choix_tarifs(db())
                                                                     : FicheDialog::choix(def);
}

wxWindow* FamilleArticleDialog::creer_page(std::string_view, wxWindow* parent) {
    auto* page = new ui::Panel(parent);
    page->SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(
        taxes_ = new GrilleTaxes(page, db(), TAXES_FAMILLES, "famille_code", "Taxes applicables à cette famille d'articles"), 0,
        wxEXPAND);
    pile->Add(attente_ = new ui::StaticText(page, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxLEFT | wxRIGHT,
              FromDIP(ui::MARGE));
    page->SetSizer(pile);
    // Checkbox events climb from the grid to its page, so one handler here keeps the text below up
    // to date. Skip lets them climb further, to handlers of the windows above.
    page->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent& e) {
        attente_->SetLabelText(taxes_->en_attendant());
        e.Skip();
    });
    // fiche_changee passes over the taxes while there is no grid, so a page created later has to
    // load the current family itself.
    montrer_taxes();
    return page;
}

// The grid has to load the family first, since the text below is asked of the grid.
void FamilleArticleDialog::montrer_taxes() {
    taxes_->montrer(fiche().texte("code"));
    attente_->SetLabelText(taxes_->en_attendant());
}

// Subscriptions -------------------------------------------------------------------------------------------------

wxWindow* FamilleArticleDialog::creer_widget(const ChampDef&, wxWindow* parent) {
    abonnement_ = new ui::CheckBox(parent, "Famille d'abonnement — articles réservés aux abonnements");
    abonnement_->Bind(wxEVT_CHECKBOX, [this](wxCommandEvent&) { suivre_abonnement(); });
    return abonnement_;
}

void FamilleArticleDialog::fiche_changee() {
    if (taxes_) montrer_taxes();
    griser_page("③ Taxes", !taxes_service::motif_taxes_grisees(db()).empty());

    const bool marquee = fiche().valeurs().vrai("est_abonnement");
    std::string motif = modules_optionnels::motif_module_ferme(db(), Module::ABONNEMENTS);
    // Asked only for a marked family in an open module: could the mark be taken off? An unmarked
    // family keeps its box enabled, and a refusal to mark it comes only at saving, from
    // confirmer_abonnement. Whichever reason is found first locks the box and replaces the usual
    // tooltip.
    if (motif.empty() && marquee) motif = articles_model::motif_refus(db(), fiche().texte("code"), false);
    abonnement_->SetValue(marquee);
    abonnement_->Enable(motif.empty());
    abonnement_->SetToolTip(
        en_wx(!motif.empty()
                  ? motif
                  : tr("Les articles de cette famille et de ses sous-familles ne sont pas suivis en stock et n'apparaissent que "
                       "dans le module Abonnements : ni dans la liste des articles, ni dans la saisie des pièces et des "
                       "mouvements, ni dans les états.")));
    // Called by hand, since showing another record is no click and the stock fields must still
    // follow the box.
    suivre_abonnement();
}

// Ticking sets suivi_stock to 0 and locks the three stock fields. Unticking only unlocks them: a
// family that was at 1 stays at 0 until the user changes it back.
void FamilleArticleDialog::suivre_abonnement() {
    const bool marquee = abonnement_->GetValue();
    if (marquee && champ("suivi_stock").valeur().vrai()) champ("suivi_stock").mettre(0);
    for (const char* colonne : {"suivi_stock", "methode_valorisation", "vendre_en_negatif"})
        champ(colonne).lecture_seule(marquee);
}

// A disabled box never counts as a change. Ticking and unticking comes back to the record's value,
// so it leaves nothing to save.
bool FamilleArticleDialog::abonnement_change() const {
    return abonnement_->IsEnabled() && abonnement_->GetValue() != fiche().valeurs().vrai("est_abonnement");
}

// False stops the saving, either because the service refuses the new mark or because the user says
// no.
bool FamilleArticleDialog::confirmer_abonnement() {
    const std::string code = fiche().texte("code");
    const bool marquee = abonnement_->GetValue();
    if (const auto motif = articles_model::motif_refus(db(), code, marquee); !motif.empty()) {
        ui::messageBox(motif, "Famille d'abonnement", wxOK | wxICON_WARNING, this);
        return false;
    }
    // Only marking is counted, as only then do articles leave the ordinary lists. The counts of
    // all families in the branch are added up: 3 articles in one and 4 in another ask about 7.
    // With none, or when the mark is taken off, no question is asked.
    std::int64_t articles = 0;
    if (marquee)
        for (const auto& famille : articles_model::branche(db(), code))
            articles += db().table("articles").where("famille_code", "=", famille).count();
    return articles == 0 ||
           ui::messageBox(
               tr("{n} article(s) de cette famille deviendront des articles d'abonnement : ils ne seront plus suivis en "
                  "stock et n'apparaîtront plus que dans le module Abonnements.\n\nContinuer ?",
                  {{"n", articles}}),
               "Famille d'abonnement", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING, this) == wxYES;
}

// Saving --------------------------------------------------------------------------------------------------------

bool FamilleArticleDialog::parts_modifiees() const {
    return abonnement_change() || (taxes_ && taxes_->modifiee());
}

// Runs the checks in order: taxes, subscription, point of sale. An unreadable tax brings its page
// to the front, so that the user sees where the message applies.
bool FamilleArticleDialog::confirmer_enregistrement(const Row& saisies) {
    if (taxes_ && !taxes_->valider()) {
        montrer_page("③ Taxes");
        ui::messageBox("La valeur doit être numérique.", "Validation du formulaire", wxOK | wxICON_WARNING, this);
        return false;
    }
    // Clears the answer of an earlier attempt, which would otherwise still be applied by
    // ecrire_parts.
    repercuter_pos_ = false;
    // The questions below concern articles that already belong to the family, so a new one skips
    // them; its subscription mark is still written by ecrire_parts.
    if (fiche().est_nouveau()) return true;
    if (abonnement_change() && !confirmer_abonnement()) return false;

    // Articles are looked up only when the entered values hold this field; otherwise an empty
    // count stands in. The lookup takes the new value, so the question is about those that differ
    // from it.
    const bool disponible = saisies.vrai("disponible_pos");
    const auto autres = saisies.contient("disponible_pos")
                            ? familles_service::a_aligner_pos(db(), fiche().texte("code"), disponible)
                            : familles_service::Nombres();
    if (autres.aucun()) return true;
    const std::string sujet = autres.familles
                                  ? tr("{a} article(s) et {f} sous-famille(s)", {{"a", autres.articles}, {"f", autres.familles}})
                                  : tr("{a} article(s)", {{"a", autres.articles}});
    const std::string question =
        disponible ? tr("{c} de cette famille ne sont pas disponibles au point de vente.\n\nLes rendre disponibles eux aussi ?",
                        {{"c", sujet}})
                   : tr("{c} de cette famille sont disponibles au point de vente.\n\nLes retirer du point de vente eux aussi ?",
                        {{"c", sujet}});
    // Unlike the subscription question, a no here doesn't stop the saving: the family is saved and
    // its articles stay as they are.
    repercuter_pos_ = ui::messageBox(question, "Disponible au point de vente", wxYES_NO | wxICON_QUESTION, this) == wxYES;
    return true;
}

// The order matters: the new mark is set before aligner_famille runs, which happens at every
// saving, whether the box moved or not. The refresh comes last because the services write through
// the database and not through this object.
void FamilleArticleDialog::ecrire_parts(BaseModel& famille) {
    const std::string code = famille.texte("code");
    if (taxes_) taxes_->enregistrer(code);
    if (repercuter_pos_) familles_service::repercuter_disponible_pos(db(), code, famille.valeurs().vrai("disponible_pos"));
    if (abonnement_change()) articles_abonnement::definir(db(), code, abonnement_->GetValue());
    articles_abonnement::aligner_famille(db(), code);
    famille.refresh();
}

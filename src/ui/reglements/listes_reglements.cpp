/*
 * Describes the lists and forms of payment modes, settlement conditions, expense categories and
 * expenses as constant tables, which generic panels turn into screens. Expenses alone need a panel
 * of their own, because a selected expense can be paid from the toolbar. Each form is defined
 * above the list that opens it, and each list above its registration at the end, because static
 * objects of one source file are initialised from top to bottom.
 */
#include "modules/modeles.h"
#include "ui/documents/demander_accord.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/refus.h"
#include "ui/reglements/fiche_depense.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace fiche;

static const FicheDef FICHE_MODE_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .nouveau = "Nouveau Mode de paiement",
    .help_id = "portefeuilles",
    .champs =
        {
            {"code", fige, sur(6)},
            {"est_actif", sur(6)},
            {"libelle", fige, sur(12)},
            {"type_paiement"},
            {"delai_encaissement", sur(6)},
            {"compte_banque", sur(6)},
            {"banque_nom", sur(6)},
            {"frais_pourcentage", sur(6)},
            {"frais_fixe", montant, sur(6)},
        },
};

// An entry that starts with two strings gives its own title and then the column; one that starts
// with a single string names just the column.
static const ListeDef LISTE_MODES_PAIEMENT = {
    .modele = MODES_PAIEMENT,
    .titre = "Modes de paiement",
    .fiche = ouvrir_fiche(FICHE_MODE_PAIEMENT),
    .colonnes = {{"code", 90},
                 {"libelle", 180},
                 {"type_paiement", 140},
                 {"Délai (jours)", "delai_encaissement", 100, cellule::nombre},
                 {"compte_banque", 120},
                 {"banque_nom", 140},
                 {"frais_pourcentage", 90, cellule::nombre}},
};

static const FicheDef FICHE_CONDITION_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .nouveau = "Nouvelle Condition de règlement",
    .help_id = "clients",
    .champs =
        {
            {"code", fige, sur(12)},
            {"libelle", sur(12)},
            {"delai_jours", sans_zero},
            {"taux_escompte", sans_zero},
            {"est_actif"},
        },
};

static const ListeDef LISTE_CONDITIONS_REGLEMENT = {
    .modele = CONDITIONS_REGLEMENT,
    .titre = "Conditions de règlement",
    .fiche = ouvrir_fiche(FICHE_CONDITION_REGLEMENT),
    .colonnes = {{"code", 120},
                 {"libelle", 240},
                 {"delai_jours", 120, cellule::nombre},
                 {"taux_escompte", 140, cellule::nombre},
                 {"est_actif", 80, cellule::oui_non}},
};

static const FicheDef FICHE_CATEGORIE_DEPENSE = {
    .modele = CATEGORIES_DEPENSES,
    .nouveau = "Nouvelle Catégorie de dépense",
    .help_id = "depenses",
    .champs =
        {
            {"code", fige, sur(12)},
            {"libelle", sur(12)},
            {"description"},
            {"compte_comptable", sur(6)},
            {"est_actif", sur(6)},
        },
};

static const ListeDef LISTE_CATEGORIES_DEPENSES = {
    .modele = CATEGORIES_DEPENSES,
    .titre = "Catégories de dépenses",
    .fiche = ouvrir_fiche(FICHE_CATEGORIE_DEPENSE),
    .colonnes = {{"code", 140}, {"libelle", 260}, {"compte_comptable", 150}, {"est_actif", 80, cellule::oui_non}},
};

// The amount shown is `montant_ht`, while the question asked before paying quotes `montant_ttc`,
// so the two figures can differ for the same expense.
static const ListeDef LISTE_DEPENSES = {
    .modele = DEPENSES,
    .titre = "Dépenses",
    .fiche = ouvrir_fiche<FicheDepense>(),
    .colonnes = {{"N° Dépense", "numero", 130},
                 {"Date", "date_depense", 100, cellule::date},
                 {"libelle", 200},
                 {"beneficiaire", 140},
                 {"Catégorie", "categorie_libelle", 150},
                 {"montant_ht", 110, cellule::entier},
                 {"statut", 90}},
    .nouveau = "Nouvelle",
    .premier = "Nouvelle dépense",
    .help_id = "depenses",
};

class DepensesPanel : public BaseCrudPanel {
public:
    // `construire` is called here and not left to the base constructor, during which a virtual
    // call would not reach the `garnir_barre` of this class. `payer_` gets its null before this
    // body runs, so the button set while building is not lost.
    DepensesPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_DEPENSES) { construire(); }

protected:
    void garnir_barre(PageToolBar& barre) override {
        payer_ = barre.add_button("Payer", [this] { payer(); }, ui::Habit::SECONDAIRE, "");
    }
    // Needs the button that `garnir_barre` creates. The null test comes first, so the row is not
    // read when nothing is selected; the expense must then be payable and the user allowed to
    // update it.
    void set_sel(const Row* choisie) override {
        BaseCrudPanel::set_sel(choisie);
        payer_->Enable(choisie && depenses_service::est_a_payer(db_, *choisie) && peut("UPDATE", choisie));
    }

private:
    void payer() {
        if (!choisie()) return;
        // A copy, so that the question and the payment concern the same expense even if the
        // selection changes while a dialog is open.
        const Row depense = *choisie();
        // The expense stores only the code of its payment mode; the question shows the label, with
        // a dash as the fallback.
        const std::string mode =
            db_.fetch_scalar("SELECT libelle FROM modes_paiement WHERE code = ?", {depense["mode_paiement_code"]}).texte("—");
        if (ui::messageBox(tr("Payer « {libelle} » : {montant}, depuis « {mode} » ?",
                              {{"libelle", depense["libelle"]},
                               {"montant", affichage::argent(depense.reel("montant_ttc"))},
                               {"mode", tr(mode)}}),
                           "Payer une dépense", wxYES_NO | wxICON_QUESTION, this) != wxYES)
            return;
        try {
            Accord accord;
            // The payment runs inside the callback, which sees `accord` by reference, so what is
            // agreed to in the dialog reaches the service. When the user does not agree, the
            // method leaves with neither message nor reload.
            if (!demander_accord(this, accord, [&] { depenses_service::payer(db_, depense.texte("numero"), accord); })) return;
            flash(tr("Dépense payée."));
        } catch (const std::exception& e) {
            ui::messageBox(refus::raison(e), "Payer une dépense", wxOK | wxICON_WARNING, this);
        }
        // Also reached after an error, since the refusal may come from an expense that changed
        // after the list was read.
        recharger();
    }

    ui::Button* payer_ = nullptr;
};

// The expenses screen also hands over the form of its list; the three tabs below give just a title
// and a factory.
static const ecrans::Ecran ECRAN("depenses", fabrique<DepensesPanel>, LISTE_DEPENSES.fiche);
static const ecrans::Onglet ONGLETS[] = {
    {"Modes paiement", fabrique<LISTE_MODES_PAIEMENT>},
    {"Cond. règlement", fabrique<LISTE_CONDITIONS_REGLEMENT>},
    {"Catég. dépenses", fabrique<LISTE_CATEGORIES_DEPENSES>},
};

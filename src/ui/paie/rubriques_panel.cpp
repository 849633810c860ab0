// Pay items: how each line of a payslip is computed.

#include "base/nombres.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/formule_paie.h"
#include "modules/modeles.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/fiche_dialog.h"
#include "ui/paie/parametrage_pays_dialog.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using namespace fiche;

// Defines the form, the list and the screen of pay items, where the type and the calculation mode
// decide what the other fields mean. FicheRubrique adapts its fields through suivre and checks the
// formula before saving, and the panel adds a button for the dialog of country settings. Mode and
// type codes such as FORMULE, COTISATION or the TAUX_ prefix are compared as plain text in the
// form and in the list, so renaming one means changing each of these tests.
static const FicheDef FICHE_RUBRIQUE = {
    .modele = RUBRIQUES_PAIE,
    .nouveau = "Nouvelle rubrique de paie",
    .existant = "Rubrique de paie",
    .help_id = "rubriques-paie",
    .champs =
        {
            section("Identification"),
            {"code", sur(4), indice("ex. PRIME_ANC")},
            {"libelle", sur(8)},
            section("Nature et calcul"),
            {"type_rubrique", sur(6), initial("GAIN")},
            {"mode_calcul", sur(6), initial("FIXE")},
            {"valeur", sur(6)},
            {"ordre_affichage", sur(6)},
            {"", "aide", propre, sur(12)},
            {"formule", sur(12), indice(a_traduire("ex. MIN(ASSIETTE_COTISABLE, 300000) * 0.028")),
             [](ChampDef& c) { c.genre = ChampDef::TEXTE; }},
            section("Traitement"),
            {"est_imposable", sur(6), initial(1)},
            {"Entre dans l'assiette cotisable", "est_cotisable_cnss", sur(6)},
            {"Cotisation à la charge de l'employeur (part patronale)", "part_patronale", sur(12),
             aide("Une part patronale est une charge de l'entreprise : elle n'est pas déduite du net à payer du salarié.")},
            {"est_actif", sur(12), initial(1)},
            section("Imputation comptable"),
            {"taxe_code", sur(4), aucun("(aucune)")},
            {"compte_charge", sur(4)},
            {"compte_dette", sur(4)},
        },
    .largeur = 660,
};

class FicheRubrique : public FicheDialog {
public:
    FicheRubrique(wxWindow* parent, DatabaseWorker& db, const Value& cle = {}, Parcours parcours = {})
        : FicheDialog(parent, db, FICHE_RUBRIQUE, cle, std::move(parcours)) {}

protected:
    // Serves the single field marked propre, the help text. It starts empty, and suivre writes the
    // text that suits the mode.
    wxWindow* creer_widget(const ChampDef&, wxWindow* parent) override {
        aide_ = new ui::StaticText(parent, "", ui::font(9), ui::C::TEXT2);
        aide_->SetMinSize(FromDIP(wxSize(-1, 50)));  // three lines
        return aide_;
    }
    // Covers changes made by the user in either field, while fiche_changee covers the values that
    // come with a record. Both lead to suivre, so the locks agree with what is displayed.
    void page_garnie(std::string_view) override {
        for (const char* colonne : {"type_rubrique", "mode_calcul"}) champ(colonne).sur_changement([this] { suivre(); });
    }
    void fiche_changee() override { suivre(); }

    /// The table refuses a formula that can't be computed; here its names are known too. In a file, an item may name one that
    /// follows it.
    bool confirmer_enregistrement(const Row& saisies) override {
        // Lays the entries over the stored values, so that a column absent from the entries still
        // counts with its stored value.
        const Row rubrique = Row(fiche().valeurs()).mettre(saisies);
        // The formula matters only in FORMULE mode; one left over from another mode does not block
        // saving, and an empty one is not judged here.
        if (rubrique.texte("mode_calcul") != "FORMULE" || rogner(rubrique.texte("formule")).empty()) return true;
        formule_paie::Noms autres;
        // Collects the codes that the formula may name. The item's own code is left out, so that
        // it can't refer to itself, and the comparison ignores case: "prime" and "PRIME" are the
        // same item.
        for (const Row& r : db().table("rubriques_paie").get())
            if (majuscules(r.texte("code")) != majuscules(rubrique.texte("code"))) autres.insert(r.texte("code"));
        try {
            formule_paie::valider(rubrique.texte("formule"), autres);
            return true;
        } catch (const FormuleInvalide& e) {
            // Shows the reason on the field itself and returns false, so that the user can correct
            // the formula with his other entries still in place.
            champ("formule").set_error(e.what());
            champ("formule").controle()->SetFocus();
            return false;
        }
    }

private:
    /// What the type and the mode mean for the other fields.
    void suivre() {
        // aide_ is null until creer_widget has run, and a call before that has nothing to update.
        if (!aide_) return;
        const std::string mode = champ("mode_calcul").valeur().texte();
        // The last branch serves FIXE and also any mode not named above it, so a new mode would be
        // described as a fixed amount until it gets its own case.
        aide_->SetLabelText(
            mode == "TAUX_SALAIRE" ? tr("Valeur = pourcentage du salaire de base de l'employé.")
            : mode == "TAUX_BASE"
                ? tr("Valeur = pourcentage de l'assiette cotisable (cumul des gains cochés « assiette cotisable »).")
            : mode == "FORMULE"
                ? tr("Expression arithmétique. Variables : {variables}, le code d'une rubrique déjà calculée. Fonctions : "
                     "{fonctions}.",
                     {{"variables", joindre({formule_paie::VARIABLES.begin(), formule_paie::VARIABLES.end()}, ", ")},
                      {"fonctions", joindre({formule_paie::FONCTIONS.begin(), formule_paie::FONCTIONS.end()}, ", ")}})
                : tr("Valeur = montant en francs, repris tel quel."));
        aide_->Wrap(FromDIP(470));
        // Outside FORMULE mode the formula is locked but not cleared here, so choosing that mode
        // again finds the text as it was.
        champ("formule").lecture_seule(lecture_seule() || mode != "FORMULE");
        ChampFiche& patronale = champ("part_patronale");
        const bool cotisation = champ("type_rubrique").valeur().texte() == "COTISATION";
        // Only a contribution can be borne by the employer. The tick is removed before the field
        // is locked, as the user could not remove it afterwards. Going from a ticked COTISATION to
        // GAIN clears it, and going back to COTISATION unlocks the field but leaves it unticked.
        if (!cotisation && patronale.valeur().vrai()) patronale.mettre(0);
        patronale.lecture_seule(lecture_seule() || !cotisation);
    }

    ui::StaticText* aide_ = nullptr;
};

// The list ---------------------------------------------------------------------------------------------------------------

static std::string coche(bool oui, const char* sinon = "") {
    return oui ? "✓" : sinon;
}

// Each lambda receives the row and the name of its column, so a cell may also depend on other
// columns, as the value does on the mode.
static const ListeDef LISTE_RUBRIQUES = {
    .modele = RUBRIQUES_PAIE,
    .titre = "Rubriques de paie",
    .fiche = ouvrir_fiche<FicheRubrique>(),
    .colonnes =
        {{"Ordre", "ordre_affichage", 60, {[](const Row& r, std::string_view c) { return r.texte(c); }, Alignement::DROITE}},
         {"code", 130},
         {"libelle", 240},
         {"Type", "type_rubrique", 110},
         {"Calcul", "mode_calcul", 180},
         {"valeur",
          90,
          {[](const Row& r, std::string_view c) {
               // The prefix covers both TAUX_SALAIRE and TAUX_BASE: a value of 2 gets " %" in
               // these modes and stands alone in the others.
               return affichage::quantite(r.reel(c), 6) + (r.texte("mode_calcul").starts_with("TAUX_") ? " %" : "");
           },
           Alignement::DROITE}},
         {"est_cotisable_cnss", 80, {[](const Row& r, std::string_view c) { return coche(r.vrai(c)); }, Alignement::CENTRE}},
         {"part_patronale",
          90,
          {[](const Row& r, std::string_view c) {
               // Blank unless the item is a contribution, since the question of who pays arises
               // only there.
               return r.texte("type_rubrique") != "COTISATION" ? "" : r.vrai(c) ? tr("Employeur") : tr("Salarié");
           },
           Alignement::CENTRE}},
         {"Active",
          "est_actif",
          70,
          {[](const Row& r, std::string_view c) { return coche(r.vrai(c), cellule::VIDE); }, Alignement::CENTRE}}},
    .nouveau = "Nouvelle",
    .help_id = "rubriques-paie",
    .titre_impression = "RUBRIQUES DE PAIE",
};

class RubriquePaiePanel : public BaseCrudPanel {
public:
    // Built from this constructor so that garnir_barre below is the one called; the base
    // constructor could not reach it.
    RubriquePaiePanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_RUBRIQUES) { construire(); }

protected:
    void garnir_barre(PageToolBar& barre) override {
        barre.add_button(
            "Paramétrage par pays...",
            [this] {
                // The test is on applique and not on the result of ShowModal, because the dialog
                // is left through its close button, with wxID_CANCEL, even after a set has been
                // applied. The list is read again only if something may have changed.
                ParametragePaysDialog dialogue(this, db_);
                dialogue.ShowModal();
                if (dialogue.applique()) recharger();
            },
            ui::Habit::SECONDAIRE, "");
    }
};

// Reuses the form opener stored in the list definition. It is read while statics are being
// initialised, so LISTE_RUBRIQUES must stay above this line in the same file.
static const ecrans::Ecran ECRAN("rubriques", fabrique<RubriquePaiePanel>, LISTE_RUBRIQUES.fiche);

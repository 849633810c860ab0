// The list of payslips, and the payroll book that is printed from it.

#include "modules/modeles.h"
#include "services/paie/paie_service.h"
#include "ui/documents/montants_affiches.h"
#include "ui/impression/apercu_pieces.h"
#include "ui/navigation/ecrans.h"
#include "ui/paie/actions_bulletin.h"
#include "ui/paie/bulletin_saisie_dialog.h"
#include "utils/langues.h"

// New and stored payslips open through the same lambda and differ only in cle, which the dialog
// takes as a new payslip when it is null. The Parcours argument is left aside, as the dialog has
// no parameter for it.
static const ListeDef LISTE_BULLETINS = {
    .modele = BULLETINS_PAIE,
    .titre = "Bulletins de paie",
    .fiche = [](wxWindow* parent, DatabaseWorker& db, const Value& cle,
                Parcours) { return BulletinSaisieDialog(parent, db, cle).montrer(); },
    .colonnes = {{"numero", 140},
                 {"Employé", "employe_libelle", 220, {[](const Row& r, std::string_view c) {
                      // Without a name in the row, the employee is shown by his code.
                      return r.est_vide(c) ? r.texte("employe_code", cellule::VIDE) : r.texte(c);
                  }}},
                 {"Période du", "periode_debut", 100, cellule::date},
                 {a_traduire("au"), "periode_fin", 100, cellule::date},
                 {"salaire_brut", 120, cellule::francs},
                 {"total_retenues", 120, cellule::francs},
                 {"salaire_net", 130, cellule::francs},
                 {"statut", 100},
                 // Until then it is the day that was planned.
                 {"date_paiement", 100, {[](const Row& r, std::string_view c) {
                      return r.texte("statut") == "PAYE" ? cellule::date.texte(r, c) : cellule::VIDE;
                  }}}},
    .premier = "Nouveau bulletin",
    .help_id = "bulletins",
    .titre_impression = "LIVRE DE PAIE",
};

class BulletinPaiePanel : public BaseCrudPanel {
public:
    // construire() is called here and not left to the base constructor, because a virtual call
    // made while the base is being built would not reach the overrides below.
    BulletinPaiePanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_BULLETINS) { construire(); }

    void on_delete() override {
        const Row* bulletin = choisie();
        // The action gets its own copy of the row, so it does not depend on the pointer that
        // choisie() lends. A false result leaves the list as it is.
        if (!bulletin || !supprimer_bulletin(this, db_, Row(*bulletin))) return;
        recharger();
        flash("Supprimé.", false);
    }

protected:
    void garnir_barre(PageToolBar& barre) override {
        imprimer_ = barre.add_button(
            "Bulletin",
            [this] {
                if (const Row* bulletin = choisie()) apercu_piece(this, db_, PiecePdf::BULLETIN, bulletin->texte("numero"));
            },
            ui::Habit::SECONDAIRE, "pdf");
        payer_ = barre.add_button(
            "Payer",
            [this] {
                if (!choisie()) return;
                // An empty result means that nothing was paid, so no message is shown; the list is
                // read again in either case.
                if (!payer_bulletin(this, db_, Row(*choisie())).empty()) flash(tr("Salaire payé."));
                recharger();
            },
            ui::Habit::SECONDAIRE, "");
    }
    void set_sel(const Row* choisie) override {
        BaseCrudPanel::set_sel(choisie);
        imprimer_->Enable(choisie != nullptr);
        // Having no selection counts as "PAYE": the first comparison then disables the button, and
        // peut() is not reached with a null row.
        const std::string statut = choisie ? choisie->texte("statut") : "PAYE";
        payer_->Enable(statut != "PAYE" && statut != "ANNULE" && peut("UPDATE", choisie));
    }
    void completer_impression(Tableau& livre, const std::vector<Row>& bulletins, const std::vector<int>&) override {
        // Sums a column over the rows handed over, so an empty list gives 0. The column need not
        // be displayed: cotisations_patronales is not among those of the list, but the rows must
        // carry it.
        const auto total = [&](const char* colonne) {
            double somme = 0;
            for (const Row& bulletin : bulletins) somme += bulletin.reel(colonne);
            return somme;
        };
        livre.figures = {{tr("Bulletins"), bulletins.size(), Donnee::ENTIER},
                         {tr("Total brut"), total("salaire_brut"), Donnee::MONTANT},
                         {tr("Total net à payer"), total("salaire_net"), Donnee::MONTANT},
                         {tr("Charges patronales"), total("cotisations_patronales"), Donnee::MONTANT}};
    }

private:
    ui::Button *imprimer_ = nullptr, *payer_ = nullptr;
};

// Must stay below LISTE_BULLETINS: statics of one source file are initialised in the order of
// their definition, and this one reads its fiche.
static const ecrans::Ecran ECRAN("paie", fabrique<BulletinPaiePanel>, LISTE_BULLETINS.fiche);

// The list of contracts, what they bring in and what waits to be billed; the commands of their menu.

#include "base/textes.h"
#include "modules/modeles.h"
#include "services/abonnements/abonnements_service.h"
#include "services/droits/rbac.h"
#include "ui/abonnements/abonnement_dialog.h"
#include "ui/abonnements/affichage_abonnements.h"
#include "ui/abonnements/facturation_abonnements_dialog.h"
#include "ui/abonnements/options_abonnements_dialog.h"
#include "ui/abonnements/suivi_abonnements_dialog.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/ecrans.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/reglements/liste_factures.h"
#include "utils/langues.h"

using namespace affichage_abonnements;

namespace {

// The rows pass through `chiffrer` once read, and montrer_figures does the same for the cards, so
// both show amounts from one computation.
const ListeDef LISTE_ABONNEMENTS = {
    .modele = ABONNEMENTS,
    .titre = "Abonnements",
    .fiche = ouvrir_fiche<AbonnementDialog>(),
    .colonnes = {{"numero", 125},
                 {"libelle", 210},
                 {"Tiers", "tiers_nom", 190},
                 {"sens", 70},
                 {"unite_periode", 110, PERIODICITE},
                 {"Montant HT", "montant_ht", 105, MONTANT},
                 {"Par mois HT", "mensuel_ht", 105, MONTANT},
                 {"Prochaine facture", "prochaine", 125, JOUR},
                 {"À facturer", "a_facturer", 85, NOMBRE_OU_RIEN},
                 {"Reste dû", "restant_ttc", 100, MONTANT_OU_RIEN},
                 {"Fin", "date_fin", 90, JOUR},
                 {"Engagé jusqu'au", "fin_engagement", 115, JOUR},
                 {"statut", 90}},
    .indice = "Numéro, libellé, tiers…",
    .premier = "Nouvel abonnement",
    .help_id = "abonnements",
    .couleur =
        [](const Row& a) {
            // A late payment wins over the state: a contract that is no longer ACTIF but has a
            // non-zero `retard_ttc` is still red. Without delay, a state other than ACTIF is
            // greyed, and an active contract gets no colour of its own.
            return a.reel("retard_ttc") != 0 ? ui::C::DANGER_TEXT : a.texte("statut") != "ACTIF" ? ui::C::TEXT2 : wxColour();
        },
    .completer = [](DatabaseWorker& db, std::vector<Row>& contrats) { abonnements_service::chiffrer(db, contrats); },
};

class AbonnementsPanel : public BaseCrudPanel {
public:
    // `construire` is called here and not left to the base constructor, during which virtual calls
    // would not yet reach the overrides below.
    AbonnementsPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_ABONNEMENTS) { construire(); }

    // The right is tested here as well as on the button, because the command "nouvel_abonnement"
    // calls this method directly.
    void on_new() override {
        if (!peut("CREATE")) return;
        // Entry 0 is "Ventes et achats", so 2 is the second entry of the column `sens`, taken here
        // as the purchases. With 0 or 1 the new contract is a sale. This depends on the order of
        // the entries in the model.
        const Sens cote = sens_->GetSelection() == 2 ? Sens::ACHAT : Sens::VENTE;
        const IssueFiche issue = AbonnementDialog(this, db_, {}, {}, cote).montrer();
        // Reloads whatever the outcome, since the sheet stays open after saving and invoices can
        // be made from it. The outcome decides the message alone.
        recharger();
        if (issue != IssueFiche::ANNULEE) flash("Abonnement enregistré.");
    }

protected:
    void garnir_barre(PageToolBar& barre) override {
        barre.add_separator();
        facturer_ = barre.add_button(
            "Facturer les échéances",
            [this] {
                // The result of the dialog is ignored: the list is read again even when it is
                // closed without billing.
                FacturationAbonnementsDialog(this, db_).ShowModal();
                recharger();
            },
            ui::Habit::SECONDAIRE, "");
        suivre_ = barre.add_button(
            "Rappels et relances",
            [this] {
                SuiviAbonnementsDialog(this, db_).ShowModal();
                recharger();
            },
            ui::Habit::SECONDAIRE, "");
    }

    void garnir_filtres(PageToolBar& barre) override {
        // Builds a choice whose entry 0 means no filter, followed by the entries of the column in
        // the order of the model. filtrer goes back from position to value through that same
        // order, so nothing may be sorted or inserted here.
        const auto choix = [&](const char* tous, const char* colonne) {
            ui::Entrees entrees = {tous};
            for (const EntreeDef& e : *ABONNEMENTS.colonne(colonne)->entrees()) entrees.push_back(e.libelle);
            return barre.add_choice(entrees, [this] { rechercher(); }, 170);
        };
        sens_ = choix("Ventes et achats", "sens");
        statut_ = choix("Tous les statuts", "statut");
    }

    wxWindow* creer_bandeau() override {
        // The cards are found again by position: montrer_cartes must list its figures in this
        // order, and at least as many of them.
        wxWindow* bande = bande_de_cartes(this,
                                          {{.libelle = "Abonnements actifs"},
                                           {.libelle = "Ventes par mois HT"},
                                           {.libelle = "Achats par mois HT"},
                                           {.libelle = "Échéances à facturer"},
                                           {.libelle = "Impayés en retard"}},
                                          &cartes_, 108);
        reserver_aux_grands_ecrans(bande);
        return bande;
    }

    // Adds the chosen direction and state to what the base says of the search, separated by " · ".
    // A choice left on its first entry adds nothing.
    std::string filters_summary() const override {
        std::vector<std::string> parties;
        if (auto texte = BaseCrudPanel::filters_summary(); !texte.empty()) parties.push_back(std::move(texte));
        for (const ui::Choice* choix : {sens_, statut_})
            if (choix->GetSelection() > 0) parties.push_back(tr(choix->valeur()));
        return joindre(parties, " · ");
    }

    void filtrer(modeles::Recherche& recherche) override {
        // Position i in a choice is entry i - 1 of the column, as 0 means all: with the third line
        // of the states selected, i is 2 and the criterion takes the value of entry 1. The test i
        // > 0 also leaves out wxNOT_FOUND, which is -1 and would become a huge index.
        for (const auto& [choix, colonne] : {std::pair(sens_, "sens"), {statut_, "statut"}})
            if (const int i = choix->GetSelection(); i > 0)
                recherche.criteres.mettre(colonne,
                                          (*ABONNEMENTS.colonne(colonne)->entrees())[static_cast<std::size_t>(i - 1)].valeur);
    }

    void set_sel(const Row* abonnement) override {
        // The base goes first, then the two buttons are set from the rights alone: both dialogs
        // cover more than the selected contract, so they stay available when `abonnement` is null.
        BaseCrudPanel::set_sel(abonnement);
        facturer_->Enable(rbac().can("entetes_documents", "CREATE"));
        suivre_->Enable(rbac().can("entetes_documents", "LIST"));
    }

    // The figures cover what the current search and filters find, not the selection. The first
    // function captures a copy of the search and uses the database handed to it, so it touches
    // nothing of the window; the second one updates the cards.
    void montrer_figures() override {
        figures_.demander(
            db_,
            [recherche = recherche()](DatabaseWorker& db) {
                auto abonnements = modeles::search(db, ABONNEMENTS, recherche, {});
                abonnements_service::chiffrer(db, abonnements);
                return abonnements;
            },
            [this](const std::vector<Row>& abonnements) { montrer_cartes(abonnements); });
    }
    void montrer_cartes(const std::vector<Row>& abonnements) {
        double ventes = 0, achats = 0, retard = 0, restant = 0;
        std::int64_t nb_ventes = 0, nb_achats = 0, a_facturer = 0;
        for (const Row& a : abonnements) {
            // Each figure has its own scope. Periods to bill are added up for every contract; the
            // monthly amounts and the counts take active ones; debts and delays take sales,
            // whatever their state. A sale that is no longer active, at 50 a month with 120 still
            // owed, adds 0 to the monthly sales and 120 to the amount due.
            const bool vente = abonnements_service::sens(a) == Sens::VENTE, actif = abonnements_service::est_actif(a);
            a_facturer += a.entier("a_facturer");
            // Both conditionals choose the variable itself, not its value, so a single line feeds
            // either the sales or the purchases.
            if (actif) (vente ? nb_ventes : nb_achats) += 1, (vente ? ventes : achats) += a.reel("mensuel_ht");
            if (vente) restant += a.reel("restant_ttc"), retard += a.reel("retard_ttc");
        }
        // A projection of the present monthly total, not a sum of invoices: 49.90 a month gives
        // 598.80 a year.
        const auto par_an = [](double par_mois) { return tr("{montant} par an", {{"montant", montant(12 * par_mois)}}); };
        const ui::Indicateur indicateurs[] = {
            {.libelle = "Abonnements actifs",
             .valeur = std::to_string(nb_ventes + nb_achats),
             .detail = tr("{v} vente(s), {a} achat(s)", {{"v", nb_ventes}, {"a", nb_achats}})},
            {.libelle = "Ventes par mois HT", .valeur = montant(ventes), .detail = par_an(ventes), .puce = ui::C::SUCCESS},
            {.libelle = "Achats par mois HT", .valeur = montant(achats), .detail = par_an(achats), .puce = ui::C::WARNING},
            {.libelle = "Échéances à facturer", .valeur = std::to_string(a_facturer)},
            {.libelle = "Impayés en retard",
             .valeur = montant(retard),
             .detail = tr("reste dû : {montant}", {{"montant", montant(restant)}}),
             .puce = retard > 0 ? ui::C::DANGER : ui::C::SUCCESS},
        };
        // The bound is the number of cards made by creer_bandeau, and `indicateurs` is read at the
        // same index. A card added there without its figure here would read past the end of the
        // array.
        for (std::size_t i = 0; i < cartes_.size(); ++i) cartes_[i]->mettre(indicateurs[i]);
    }

private:
    // Null until garnir_filtres has run; on_new, filtrer and filters_summary use them without a
    // test.
    ui::Choice *sens_ = nullptr, *statut_ = nullptr;
    ui::Button *facturer_ = nullptr, *suivre_ = nullptr;
    std::vector<ui::KpiCard*> cartes_;
};

// True after OK alone, once the modules of the window have been refreshed; a cancelled dialog
// changes nothing and gives false.
bool regler_options(FenetrePrincipale& f) {
    if (OptionsAbonnementsDialog(&f, *f.db()).ShowModal() != wxID_OK) return false;
    f.refresh_modules();
    return true;
}

// Must stay below LISTE_ABONNEMENTS: objects of one file are initialised in the order of their
// definitions, and `fiche` is read here.
const ecrans::Ecran ECRAN("abonnements", fabrique<AbonnementsPanel>, LISTE_ABONNEMENTS.fiche);
const commandes_fenetre::Lancement COMMANDES[] = {
    commandes_fenetre::Commande{.id = "nouvel_abonnement",
                                .lancer =
                                    [](FenetrePrincipale& f) {
                                        f.navigate("abonnements");
                                        // The list must be on screen before on_new can be called
                                        // on it. If the navigation ended on another kind of
                                        // screen, or on none, the cast gives null and nothing is
                                        // opened.
                                        if (auto* liste = dynamic_cast<BaseCrudPanel*>(f.ecran())) liste->on_new();
                                        // False, as on_new has already reloaded the list itself.
                                        return false;
                                    }},
    commandes_fenetre::Commande{
        .id = "facturer_abonnements",
        .lancer = [](FenetrePrincipale& f) { return FacturationAbonnementsDialog(&f, *f.db()).ShowModal(), true; },
        .recharge = {"abonnements"}},
    commandes_fenetre::Commande{
        .id = "suivi_abonnements",
        .lancer = [](FenetrePrincipale& f) { return SuiviAbonnementsDialog(&f, *f.db()).ShowModal(), true; },
        .recharge = {"abonnements"}},
    commandes_fenetre::Commande{.id = "options_abonnements",
                                .lancer = regler_options,
                                .recharge = {"abonnements", "articles_abonnement", "stock", "familles"}},
};

}  // namespace

// The inventory book: what counts have corrected, whoever made them.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "impression/tableur.h"
#include "modules/modeles.h"
#include "modules/stock_model.h"
#include "services/droits/couts.h"
#include "services/stock/depots.h"
#include "ui/documents/montants_affiches.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/export_tableur.h"
#include "ui/outils/print_columns_dialog.h"
#include "ui/reglements/liste_factures.h"
#include "ui/stock/saisie_inventaire.h"
#include "utils/langues.h"

namespace {

// Signed, from before to after: 10 counted as 7 gives -3. Rounding to six decimals removes binary
// remainders, so that 0.3 less 0.1 shows as 0.2.
double ecart(const Row& m) {
    return arrondi(m.reel("stock_apres") - m.reel("stock_avant"), 6);
}

// The destination label, or the source label when the movement has no destination.
std::string depot(const Row& m) {
    return m.texte(m.est_vide("depot_destination_libelle") ? "depot_source_libelle" : "depot_destination_libelle");
}

// Ignores the column it is placed under and works from the whole row, as ECART does; QUANTITE
// reads the column it is given.
const Cellule DEPOT = {[](const Row& m, std::string_view) {
    const std::string texte = depot(m);
    return texte.empty() ? std::string(cellule::VIDE) : texte;
}};
const Cellule QUANTITE = {[](const Row& m, std::string_view colonne) { return affichage::quantite(m.reel(colonne)); },
                          Alignement::DROITE};
const Cellule ECART = {[](const Row& m, std::string_view) { return affichage::quantite(ecart(m)); }, Alignement::DROITE};

// perimetre keeps the list to movements of type INVENTAIRE. on_export recognises the depot and
// difference columns by their titles here, so a title changed in one place must be changed in the
// other.
const ListeDef LISTE = {
    .modele = MOUVEMENTS_STOCK,
    .titre = "Livre d'inventaire",
    .colonnes = {{"Date", "date_mouvement", 90, cellule::date},
                 {"N° séance", "document_numero", 130},
                 {"Dépôt", "depot_destination_code", 120, DEPOT},
                 {"Référence¦article", "article_code", 95, cellule::code},
                 {"Désignation", "article_designation", 190},
                 {"Stock avant", "stock_avant", 90, QUANTITE},
                 {"Stock après", "stock_apres", 90, QUANTITE},
                 {"Écart", "quantite", 75, ECART},
                 {"Coût avant", "prix_moyen_avant", 90, cellule::francs},
                 {"Coût après", "prix_moyen_apres", 90, cellule::francs},
                 {"Opérateur", "operateur_nom", 130}},
    .indice = "Article…",
    .help_id = "inventaire",
    .titre_impression = a_traduire("LIVRE D'INVENTAIRE"),
    .fichier = "livre_inventaire",
    .list_id = "inventaire",
    .perimetre = {.criteres = {{"type_mouvement", "INVENTAIRE"}}},
};

// A book to read, not to edit: on_edit and on_delete are empty, and what the panel offers for
// adding lines is a new count.
class InventairePanel : public BaseCrudPanel {
public:
    InventairePanel(wxWindow* parent, DatabaseWorker& db)
        : BaseCrudPanel(parent, db, LISTE),
          depots_(depots::proposes(db, "CONSULTATION")) {
        // Called from here because a base constructor could not reach the overrides of this class;
        // depots_ is filled by then, and garnir_filtres reads it.
        construire();
    }

    void on_new() override {
        // Tests the right again, as this way in does not depend on the button that garnir_creation
        // may have left out.
        if (peut_compter()) compter();
    }
    void on_edit() override {}
    void on_delete() override {}
    void on_export() override;

private:
    static bool peut_compter() { return rbac().can(inventaire_service::RESSOURCE, "LIST"); }
    // Reloads even when nothing was saved; just the message depends on the result.
    void compter() {
        if (saisir_inventaire(this, db_)) flash("Inventaire enregistré.");
        recharger();
    }
    void garnir_creation(PageToolBar& barre) override {
        if (peut_compter()) barre.add_button("+ Nouvelle saisie", [this] { compter(); }, ui::Habit::PRIMAIRE, "");
    }
    void garnir_filtres(PageToolBar& barre) override {
        const auto chercher = [this] { rechercher(); };
        // The entry for all depots takes place 0, so depot i of the list is depots_[i - 1].
        ui::Entrees entrees = {"Tous dépôts"};
        for (const auto& d : depots_) entrees.push_back(d.libelle);
        depot_ = barre.add_choice(entrees, chercher, 170);
        barre.add_label("Du");
        du_ = barre.add_date_picker(chercher);
        barre.add_label("Au");
        au_ = barre.add_date_picker(chercher);
        // The year so far, or the last six months while it is young.
        const Date jour = Date::aujourdhui(), mois = {jour.annee, jour.mois, 1};
        // On 20 August the period starts on 1 January. On 15 March 2024 it starts five months
        // before 1 March, on 1 October 2023, which makes six months with the current one.
        du_->mettre((jour.mois > 6 ? Date{jour.annee, 1, 1} : mois.plus_mois(-5)).texte());
        au_->mettre(jour.texte());
    }
    // Turns the filter bar into a condition: a chosen depot wins, otherwise a user limited to
    // certain depots is held to those in depots_.
    void filtrer(modeles::Recherche& recherche) override {
        stock_model::FiltreMouvements filtre = {.date_debut = du_->valeur(), .date_fin = au_->valeur()};
        if (const int i = depot_->GetSelection(); i > 0)
            filtre.depot_code = depots_[static_cast<std::size_t>(i - 1)].valeur.texte();
        else if (depots_autorises(db_)) {
            // Set even when depots_ is empty, which keeps "no depot permitted" apart from "no
            // limit", where the optional stays unset.
            filtre.depots_permis.emplace();
            for (const auto& d : depots_) filtre.depots_permis->push_back(d.valeur.texte());
        }
        const auto voulue = stock_model::recherche(filtre);
        // Without a condition there is nothing to join to the search.
        if (!voulue.condition.empty()) recherche.et(voulue.condition, voulue.valeurs);
    }
    // Empty parts are skipped so that no lone bars appear; all depots counts as empty.
    std::string filters_summary() const override {
        std::vector<std::string> parties;
        for (const std::string& texte :
             {depot_->GetSelection() > 0 ? depot_->valeur() : "", du_->valeur(), au_->valeur(), BaseCrudPanel::filters_summary()})
            if (!texte.empty()) parties.push_back(texte);
        return joindre(parties, " | ");
    }

    // Used for the first cards, their refresh and the printout alike. The order counts:
    // montrer_figures matches cards and figures by position.
    static std::vector<ui::Indicateur> figures(const inventaire_service::Bilan& bilan) {
        return {{.libelle = "Lignes", .valeur = affichage::entier(bilan.lignes), .puce = ui::C::ACCENT},
                {.libelle = "Séances", .valeur = affichage::entier(bilan.seances), .puce = ui::C::INFO},
                {.libelle = "Écart quantité", .valeur = affichage::quantite(bilan.quantite), .puce = ui::C::WARNING},
                {.libelle = "Valeur ajustée",
                 .valeur = peut_voir_couts() ? affichage::argent(bilan.valeur) : "—",
                 .puce = ui::C::SUCCESS}};
    }
    // Cards made from an empty Bilan, so that they exist before the first totals arrive.
    wxWindow* creer_bandeau() override { return bande_de_cartes(this, figures({}), &cartes_); }
    void montrer_figures() override {
        // The search is copied into the query, which works on the db it is handed and needs
        // nothing of the panel. The widgets are touched only in the second function, which
        // receives the result.
        figures_.demander(
            db_, [recherche = recherche()](DatabaseWorker& db) { return inventaire_service::bilan(db, recherche); },
            [this](const inventaire_service::Bilan& bilan) {
                const auto nouvelles = figures(bilan);
                for (std::size_t i = 0; i < cartes_.size(); ++i) cartes_[i]->mettre(nouvelles[i]);
            });
    }
    void completer_impression(Tableau& tableau, const std::vector<Row>&, const std::vector<int>&) override {
        // Worked out anew for the current search instead of copied from the cards, which may still
        // show the former one.
        for (const auto& figure : figures(inventaire_service::bilan(db_, recherche())))
            tableau.figures.emplace_back(tr(figure.libelle), figure.valeur);
    }

    const std::vector<modeles::Choix> depots_;
    ui::Choice* depot_ = nullptr;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    std::vector<ui::KpiCard*> cartes_;
};

/// The values as they are stored, under the columns that the user picks.
void InventairePanel::on_export() {
    PrintColumnsDialog choix(this, liste_->colonnes(), "Export Excel — Colonnes à exporter", "Générer Excel");
    if (choix.ShowModal() != wxID_OK) return;
    // Positions in the column list; the value function below uses them as indices into
    // LISTE.colonnes, so both must keep the same order.
    const auto choisies = choix.get_selected_indices();
    if (choisies.empty()) return void(ui::messageBox("Aucune colonne sélectionnée.", "Export", wxOK | wxICON_WARNING, this));
    exporter_tableur(
        this, db_, LISTE.fichier,
        {.modele = MOUVEMENTS_STOCK,
         .recherche = recherche(),
         .titre = tr(LISTE.titre),
         .colonnes = liste_->colonnes_de_tableau(choisies),
         .valeurs = [choisies](const Row& m) {
             std::vector<Value> valeurs;
             for (const int i : choisies) {
                 const auto& colonne = LISTE.colonnes[static_cast<std::size_t>(i)];
                 const std::string_view titre = colonne.titre;
                 // Depot and difference are computed as on screen, because the column named in
                 // LISTE does not hold what is shown there. The others go out raw, as numbers and
                 // dates the spreadsheet can work with.
                 valeurs.push_back(titre == "Dépôt" ? Value(depot(m)) : titre == "Écart" ? Value(ecart(m)) : m[colonne.colonne]);
             }
             return valeurs;
         }});
}

}  // namespace

// Built at program start; its constructor ties the name to the function that makes the panel.
static const ecrans::Ecran ECRAN("inventaire", fabrique<InventairePanel>);

// Lists: reports sorted by value, and the screen of a table of ten thousand clients.

#include "galerie/galerie.h"

#include "modules/modeles.h"
#include "ui/outils/base_crud_panel.h"
#include "ui/outils/tb_grid.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/tiers/fiche_tiers.h"

namespace {

const galerie::Page ETATS("Listes d'états", [](wxWindow* classeur) -> wxWindow* {
    auto* page = new ui::Panel(classeur);
    const std::vector<ListeColonnes::Colonne> colonnes = {
        {"Date", 100}, {"N° pièce", 130}, {"Libellé", 240}, {"Montant", 130, Alignement::DROITE}, {"Statut", 110}};
    // The rows try the sort by value: as text, 28/12/2025 would come after 15/01/2026 although it
    // is earlier, and (120 000) is a negative amount in brackets. Cells follow the order of
    // `colonnes`, and both filled tables share them.
    const std::vector<TbListCtrl::Ligne> lignes = {
        {"05/01/2026", "FV-2026-0001", "Garage du Port", "1 250 000 FCFA", "Réglée"},
        {"12/01/2026", "FV-2026-0002", "Boulangerie Nzeng Ayong", "86 500 FCFA", "Partiel"},
        {"28/12/2025", "FV-2025-0941", "Clinique El Rapha", "4 730 000 FCFA", "Impayée"},
        {"15/01/2026", "AV-2026-0003", "Garage du Port", "(120 000) FCFA", "Brouillon"},
        {"", "", "Total", "5 946 500 FCFA", ""}};

    auto* liste = new TbListCtrl(page);
    liste->set_stretch_columns({2});
    // pin_last keeps the one last row, the total, at the bottom however the rest is sorted.
    // Columns count from 0: the stretched 2 is "Libellé" and the coloured 4 is "Statut".
    liste->populate(colonnes, lignes, {.pin_last = 1, .list_id = "galerie", .titre = "Factures"});
    liste->color_column_by_status(4);
    auto* vide = new TbListCtrl(page);
    vide->populate(colonnes, {});
    vide->set_texte_vide("Aucune facture sur cette période.");
    auto* grille = new TbGrid(page);
    grille->populate(colonnes, lignes);
    // Row 2, column 4, both from 0: the "Impayée" of Clinique El Rapha.
    grille->SetCellBackgroundColour(2, 4, ui::C::DANGER_LIGHT);

    auto* sizer = new wxBoxSizer(wxVERTICAL);
    for (wxWindow* table : std::initializer_list<wxWindow*>{liste, vide, grille})
        sizer->Add(table, 1, wxEXPAND | wxALL, ui::MARGE);
    page->SetSizer(sizer);
    return page;
});

// A column gives its heading, the field of the record, its width and, where plain text will not
// do, a function that formats the cell.
const ListeDef LISTE_CLIENTS = {
    .modele = CLIENTS,
    .titre = "Clients",
    .fiche = ouvrir_fiche<FicheClient>(),
    .colonnes = {{"Code", "code", 100},
                 {"Raison sociale", "raison_sociale", 240},
                 {"Ville", "ville", 120},
                 {"Téléphone", "telephone1", 120},
                 {"Client depuis", "date_debut_relation", 110, cellule::date},
                 {"Plafond", "plafond_credit", 110, cellule::entier},
                 {"Actif", "est_actif", 70, cellule::oui_non}},
    .titre_impression = "LISTE DES CLIENTS",
};

/// The same with filters of its own.
class ClientPanel : public BaseCrudPanel {
public:
    // construire() is called here and not left to the base constructor: while the base is being
    // built, virtual calls do not reach the overrides of this class.
    ClientPanel(wxWindow* parent, DatabaseWorker& db) : BaseCrudPanel(parent, db, LISTE_CLIENTS) { construire(); }

protected:
    // The towns are the five that base() hands out to its clients, so each choice finds rows. A
    // change in either filter searches again.
    void garnir_filtres(PageToolBar& barre) override {
        barre.add_label("Ville :");
        ville_ = barre.add_choice({"(Toutes)", "Franceville", "Lambaréné", "Libreville", "Oyem", "Port-Gentil"},
                                  [this] { rechercher(); });
        bloques_ = barre.add_checkbox("Bloqués seulement", false, [this] { rechercher(); });
    }
    void filtrer(modeles::Recherche& recherche) override {
        // Entry 0, "(Toutes)", adds no criterion. The unticked box adds none either, rather than
        // asking for est_bloque = 0, so blocked clients stay among the others.
        if (ville_->GetSelection() > 0) recherche.criteres.mettre("ville", ville_->valeur());
        if (bloques_->GetValue()) recherche.criteres.mettre("est_bloque", 1);
    }

private:
    // Null until garnir_filtres has run; filtrer uses both without a check, so the bar must be
    // filled before the first search.
    ui::Choice* ville_ = nullptr;
    ui::CheckBox* bloques_ = nullptr;
};

// base() is called when the page is created, not when this object is, so the database is not built
// during static initialisation.
const galerie::Page CLIENTS_("Écran de liste", [](wxWindow* classeur) -> wxWindow* {
    return new ListePanel(classeur, galerie::base(), LISTE_CLIENTS);
});
const galerie::Page FILTRES("Écran de liste filtré",
                            [](wxWindow* classeur) -> wxWindow* { return new ClientPanel(classeur, galerie::base()); });

}  // namespace

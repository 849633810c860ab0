#pragma once
// The list screen of a table: searched, sorted and paged by the database, exported, printed, and edited through a
// record sheet. Most screens are a description and nothing more:
//
//     const ListeDef LISTE_UNITES = {
//         .modele = UNITES_MESURE, .titre = "Unités de mesure", .fiche = ouvrir_fiche(FICHE_UNITE),
//         .colonnes = {{"Code", "code", 90}, {"Libellé", "libelle", 240}, {"Actif", "est_actif", 70, cellule::oui_non}},
//     };
//     new ListePanel(parent, db, LISTE_UNITES);
//
// A screen with filters or acts of its own derives from `BaseCrudPanel` and calls `construire` at the end of its
// constructor.

#include "config/permissions.h"
#include "db/base_model.h"
#include "ui/outils/capacites.h"
#include "ui/outils/export_tableur.h"
#include "ui/outils/fiche.h"
#include "ui/outils/lecture.h"
#include "ui/outils/page_toolbar.h"
#include "ui/outils/pagination.h"
#include "ui/outils/rafale.h"
#include "ui/outils/virtual_list_ctrl.h"

#include <wx/timer.h>
#include <filesystem>

struct Tableau;

struct ListeDef {
    const ModelDef& modele;
    const char* titre;
    OuvrirFiche fiche = {};  // without one, the screen neither creates nor changes
    std::vector<ColonneListe> colonnes;
    const char* indice = "Rechercher…";             // grey text of the search
    const ModelDef* fiches = nullptr;               // the table of its records, when `modele` is a view with their key
    const char* nouveau = "Nouveau";                // or "Nouvelle"
    const char* premier = "";                       // on the button of an empty list: "Nouveau client"
    const char* help_id = "";                       // the topic of F1
    const char* titre_impression = "";              // the screen's own by default, in capitals
    std::string fichier = {};                       // of an export, without extension; the table's name by default
    std::string list_id = {};                       // under which the user's columns are kept; idem
    std::vector<std::string> masquees_defaut = {};  // columns hidden until he shows them
    int par_page = 50;
    wxColour (*couleur)(const Row& ligne) = nullptr;
    bool plusieurs = false;             // several rows may be selected, for the acts of the screen
    modeles::Recherche perimetre = {};  // what all its rows have in common, when the table holds others too
    /// Columns that are read beside the table, on another thread: they come after the rows.
    void (*completer)(DatabaseWorker& db, std::vector<Row>& lignes) = nullptr;
    std::vector<std::string_view> sommes = {};  // columns that add up: the printed list ends with their total
};

/// What a new record starts with when this text was looked for in vain: it is typed once. A long number is a barcode.
Row debut_de_fiche(const ModelDef& modele, const std::string& cherche);

class BaseCrudPanel : public ui::Panel,
                      public Rechargeable,
                      public AvecCreation,
                      public Imprimable,
                      public ExportPdf,
                      public ExportTableur,
                      public AvecColonnes,
                      public AvecAide,
                      public AvecFiche {
public:
    /// Reads the present page again, beside the window. The record that was selected still is, if it is still there.
    void recharger() override;
    void on_print() override { imprimer_la_liste(); }
    void on_export_pdf() override { imprimer_la_liste(); }
    void on_export() override;
    ListeColonnes* get_customizable_list() override { return liste_; }
    const char* help_id() const override { return def_.help_id; }
    EnVue fiche_en_vue() const override { return {fiches().table, choisie() ? choisie()->texte(def_.modele.code) : ""}; }

    /// Whoever opens the screen may type at once what he looks for; where there is nothing yet, Enter makes the first.
    void SetFocus() override {
        if (!liste_->proposer()) search_->SetFocus();
    }

    void proposer_creation() override {
        if (btn_new_ && btn_new_->IsEnabled()) btn_new_->SetFocus();
    }

    const ListeDef& def() const { return def_; }

    virtual void on_new();
    virtual void on_edit();
    virtual void on_delete();

    /// Every matching row, with the columns on screen.
    Feuille feuille();

protected:
    BaseCrudPanel(wxWindow* parent, DatabaseWorker& db, const ListeDef& def);
    /// Builds the screen and loads its first page.
    void construire();

    // What a screen may add -----------------------------------------------------------------------------------
    virtual void garnir_creation(PageToolBar&) {}          // acts before the usual ones: what the screen makes
    virtual void garnir_barre(PageToolBar&) {}             // acts after them
    virtual void garnir_filtres(PageToolBar&) {}           // a second strip, whose fields call `rechercher`
    virtual wxWindow* creer_bandeau() { return nullptr; }  // above the list, under the filters
    virtual wxWindow* creer_pied() { return nullptr; }     // under the list, above the pages
    virtual void filtrer(modeles::Recherche&) {}           // the filters in force, for the list, exports and printing alike
    /// What is known of all matching rows, not of the page alone: it is read beside the window, and comes after the rows.
    struct Bilan {
        std::int64_t total = 0;
        ui::Action retenir = {};  // on the interface thread, before `libelle_total` and `montrer_figures`
    };
    /// For a screen that says more than how many there are. What it gives runs on another thread: it captures values alone.
    virtual std::function<Bilan(DatabaseWorker&)> bilan(const modeles::Recherche&) { return {}; }
    /// Rewrites rows before anybody sees them. What takes long to read is for `ListeDef::completer`.
    virtual void corriger_lignes(std::vector<Row>&) {}
    virtual std::string filters_summary() const { return query_; }
    virtual std::string print_subtitle(const std::string& resume) const;
    virtual void completer_impression(Tableau&, const std::vector<Row>&, const std::vector<int>& /*colonnes*/) {}
    virtual std::string libelle_total(std::int64_t) { return {}; }  // under the list, instead of "n résultat(s)"
    virtual void set_sel(const Row* choisie);                       // null when nothing is selected
    /// Figures over every matching row, after each search or reload: another page of the same rows changes none. What has to be
    /// read for them is asked of `figures_`.
    virtual void montrer_figures() {}
    /// May the user at work do this, to this record or at all? A record that opens to be read needs no more.
    virtual bool peut(Permission permission, const Row* fiche = nullptr) const;

    virtual bool peut_ouvrir(const Row& fiche) const;

    virtual bool confirmer_suppression(const BaseModel& fiche);

    /// A band above or below the list that leaves its place to the rows where the screen is low.
    void reserver_aux_grands_ecrans(wxWindow* bande);
    /// While something else forbids it, nothing can be created, changed or deleted, whatever the rights. `motif` stands
    /// above the list.
    void figer(bool fige, const std::string& motif = {});
    /// The record that was just made: its page, where it is selected and has the keyboard.
    void montrer_creee(const Value& cle);
    /// A filter or the search changed: reads the first page.
    void rechercher();
    /// All that is in force, for figures over every matching row (`modeles::calculer`).
    modeles::Recherche recherche();
    void flash(std::string_view message, bool ok = true) { ui::flash_status(this, message, ok); }
    const Row* choisie() const { return liste_->get_selected(); }

    DatabaseWorker& db_;
    const ListeDef def_;
    VirtualListCtrl* liste_ = nullptr;
    ui::SearchCtrl* search_ = nullptr;
    ui::Lecture figures_;

private:
    void imprimer_la_liste();
    bool cherche_a_le_clavier() const;
    Row cherche_en_vain() const;
    const ModelDef& fiches() const { return def_.fiches ? *def_.fiches : def_.modele; }
    /// The table without its rows, in the print language.
    Tableau tableau_vide(const std::vector<int>& colonnes);
    LazyNavList::FetchPage lecture(const modeles::Recherche& recherche);
    struct PageLue {
        std::int64_t debut;
        std::vector<Row> lignes;
        std::optional<std::int64_t> creee = {};  // the place of the record that was just made
    };
    void montrer_page(const modeles::Recherche& demande, PageLue lue, bool tournee);
    void completer_page();
    void demander_bilan(const modeles::Recherche& recherche, bool compte);
    void montrer_bilan(const Bilan& bilan);
    void charger_page();
    void tourner_page();
    void trier(int colonne);
    void ouvrir(Value cle, Parcours parcours);
    void on_key(wxKeyEvent& e);
    bool chercher_scan(const wxKeyEvent& e);
    void dire_le_vide(const modeles::Recherche& recherche);
    const std::string& fichier() const;

    std::string query_;
    Value creee_;  // the record just made: the next page is the one where it stands
    std::int64_t total_ = 0;
    bool compte_ = false;  // `total_` is that of the present search; until then there are so many at least
    bool fige_ = false;
    bool tourne_ = false, haut_ = false;  // the page being read: of the same rows, to be shown from its top
    ui::Lecture page_, suite_, bilan_;
    wxTimer attente_;
    Rafale rafale_;
    bool scanne_ = false;  // what is looked for
    BarrePagination* pages_ = nullptr;
    ui::StaticText* motif_ = nullptr;
    ui::Button *btn_new_ = nullptr, *btn_edit_ = nullptr, *btn_del_ = nullptr;
};

/// A list screen without behaviour of its own.
class ListePanel : public BaseCrudPanel {
public:
    ListePanel(wxWindow* parent, DatabaseWorker& db, const ListeDef& def) : BaseCrudPanel(parent, db, def) { construire(); }
};

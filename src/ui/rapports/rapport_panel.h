#pragma once
// Shows any report (`services/rapports/rapports.h`): its filters, its figures on cards, a chart, its table; prints and exports
// what is on the screen. Everything is read beside the window. A double click on a row opens what stands behind it.

#include "services/rapports/rapports.h"
#include "ui/outils/capacites.h"
#include "ui/outils/lecture.h"
#include "ui/outils/widgets.h"

#include <wx/gauge.h>
#include <wx/timer.h>

class PageToolBar;
class TbListCtrl;

namespace ui {
class Graphique;
struct Graphe;
class KpiCard;
}  // namespace ui

struct RapportLu;

class RapportPanel : public ui::Panel,
                     public Rechargeable,
                     public Imprimable,
                     public ExportPdf,
                     public ExportTableur,
                     public AvecColonnes {
public:
    RapportPanel(wxWindow* parent, DatabaseWorker& db, const rapports::Rapport& rapport);

    void recharger() override;
    void on_print() override { imprimer(); }
    void on_export_pdf() override { imprimer(); }
    void on_export() override;
    ListeColonnes* get_customizable_list() override;

private:
    /// A filter of the report, and the widget that asks it.
    struct Champ {
        const rapports::Filtre* filtre;
        std::vector<rapports::Entree> entrees = {};
        ui::Choice* choix = nullptr;
        ui::SearchCtrl* texte = nullptr;
        ui::CheckBox* coche = nullptr;
    };

    void garnir_barre(PageToolBar& barre);
    void ajouter_periode(PageToolBar& barre, bool avec_choix);
    wxWindow* creer_bandeau();
    bool disposer_bandeau(bool avec_cartes, bool avec_graphique);
    void lire_entrees();
    void montrer_entrees(Champ& champ, std::vector<rapports::Entree> lues);
    void charger();
    void lire(const rapports::Demande& demande, bool premiere_page);
    void montrer(RapportLu lu, const rapports::Demande& demande);
    void vider(const std::string& texte);
    void remarquer(const std::string& texte, const wxColour& couleur);
    void patienter();
    void cesser_d_attendre();
    void imprimer();
    std::optional<Tableau> table(const rapports::Demande& d, bool une_autre, const char* titre);
    void ouvrir();

    rapports::Demande demande() const;
    /// The criteria in force, on one line.
    std::string filtres() const;
    std::string periode_en_clair() const;
    /// What the user keeps of the table, or nothing when he gives up.
    std::optional<Tableau> choisir_colonnes(const Tableau& tableau, const char* titre, const char* bouton);

    DatabaseWorker& db_;
    const rapports::Rapport& rapport_;
    std::vector<Champ> champs_;
    std::vector<std::pair<PerimetreVentes, std::string>> perimetres_;
    ui::DatePicker *du_ = nullptr, *au_ = nullptr;
    ui::Choice* perimetre_ = nullptr;
    std::vector<ui::KpiCard*> cartes_;
    wxGridSizer* grille_ = nullptr;  // of these
    ui::Graphique* graphique_ = nullptr;
    TbListCtrl* liste_;
    ui::StaticText* remarque_;
    rapports::Reponse reponse_;
    bool abrege_ = false;                   // its rows hold their names alone
    std::optional<rapports::Demande> lue_;  // what it answers
    ui::Lecture lecture_, lecture_entrees_;
    wxGauge* jauge_;
    wxTimer attente_;  // while it turns
};

/// The columns of a table that share the free width: that of names; months share it with their figures.
std::vector<int> colonnes_larges(const Tableau& tableau);
/// The chart of a table: its months from the oldest on, or its largest rows.
ui::Graphe tracer(const Tableau& tableau, const rapports::Graphique& graphique, const std::string& sous_titre);

/// Opens a record or a document that a row names. False for a row that names none.
bool ouvrir_cible(wxWindow* parent, DatabaseWorker& db, const rapports::Cible& cible);

/// The pieces behind a figure, to be opened, printed and exported.
class PiecesDialog : public ui::Dialog {
public:
    PiecesDialog(wxWindow* parent, DatabaseWorker& db, const std::string& titre,
                 std::function<rapports::Reponse(DatabaseWorker&)> lire);

private:
    void recharger();
    void imprimer();

    DatabaseWorker& db_;
    const std::function<rapports::Reponse(DatabaseWorker&)> lire_;
    TbListCtrl* liste_;
    ui::StaticText* remarque_;
    rapports::Reponse reponse_;
    ui::Lecture lecture_;
};

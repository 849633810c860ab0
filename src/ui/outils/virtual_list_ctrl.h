#pragma once
// The list of records: it reads them as they come into sight, so that a table of a million rows scrolls like one of
// fifty. The database sorts it.
//
//     const VirtualListCtrl::Def COLONNES = {{{"code", 90}, {"Solde", "solde", 120, cellule::montant}}, {"clients"}};

#include "db/model_def.h"
#include "ui/outils/cellules.h"
#include "ui/outils/fiche_parcours.h"
#include "ui/outils/lecture.h"

#include <wx/timer.h>
#include <optional>

/// A column of a list of records.
struct ColonneListe {
    ColonneListe(const char* titre_, std::string_view colonne_, int largeur_ = 140, Cellule cellule_ = cellule::texte)
        : titre(titre_),
          colonne(colonne_),
          largeur(largeur_),
          cellule(cellule_) {}
    /// Under the name that its table gives it.
    ColonneListe(std::string_view colonne_, int largeur_ = 140, Cellule cellule_ = cellule::texte)
        : ColonneListe("", colonne_, largeur_, cellule_) {}

    const char* titre;
    std::string_view colonne;  // of the row
    int largeur;
    Cellule cellule;
};
/// Gives the columns without a title that of their table.
std::vector<ColonneListe> intituler(std::vector<ColonneListe> colonnes, const ModelDef& modele);

class VirtualListCtrl : public ListeColonnes {
public:
    struct Def {
        std::vector<ColonneListe> colonnes;
        ChoixColonnes choix = {};
        /// The colour of a row's text; an invalid one leaves the usual.
        wxColour (*couleur)(const Row& ligne) = nullptr;
        /// The table of the rows, which names the codes that they hold: "Espèces" for ESPECES.
        const ModelDef* modele = nullptr;
        bool plusieurs = false;  // several rows may be selected
    };

    VirtualListCtrl(wxWindow* parent, Def def);

    /// `incompletes`: they lack columns, whose cells say "…" until `completer` brings them.
    void set_data(std::vector<Row> lignes, bool incompletes = false);
    /// Rows read when they are shown, a window of a few screens at a time.
    void set_data(LazyNavList lignes);
    /// The same of a base, whose server may fall silent while one scrolls: they are read beside the window. `lire` captures
    /// values. `premieres`: the first PREMIERES rows, when they were read already.
    using Lire = std::function<std::vector<Row>(DatabaseWorker& db, std::int64_t debut, std::int64_t limite)>;
    static constexpr std::int64_t PREMIERES = 200;
    void set_data(DatabaseWorker& db, Lire lire, std::int64_t total, std::vector<Row> premieres = {});
    void completer(std::vector<Row> lignes);
    const std::vector<Row>& lues() const { return lignes_.lues(); }
    /// How many rows there are, once it is known: those on the screen stay as they are.
    void compter(std::int64_t lignes);
    /// The selected record, until the next `set_data`.
    const Row* get_selected() const;
    std::vector<Row> get_all_selected() const;
    /// Selects a row, or none for -1.
    void choisir(long place);

    /// Double click, or Enter on a row.
    void on_activate(std::function<void()> rappel) { activer_ = std::move(rappel); }
    /// A click on the heading of a column: the caller marks the new order, and reads the rows in it.
    void on_sort(std::function<void(int colonne)> rappel) { trier_ = std::move(rappel); }
    using ListeColonnes::marquer_tri;
    /// Back to the first row, as for another page.
    void revenir_en_haut();

    Reserve reserve_de(const ColonneListe& colonne) const;
    std::string texte(const Row& ligne, int colonne) const;
    /// For papers and spreadsheets: these columns, and what they hold of a row.
    std::vector<ColonneTableau> colonnes_de_tableau(const std::vector<int>& colonnes) const;
    std::vector<Value> valeurs(const Row& ligne, const std::vector<int>& colonnes) const;

protected:
    std::string col_text(long place, int colonne) const override;
    wxColour couleur_ligne(long place) const override;
    void on_col_click(int colonne) override;
    void on_columns_rebuilt() override { mesurer(); }
    largeurs::Colonne besoin(int colonne, const wxFont& police) const override;

private:
    void dire_les_plages();
    const Row* ligne(long place) const;
    const Row* lire_ligne(long place) const;
    void lire_autour();
    void mesurer();
    void mesurer(long de, long a, std::size_t pres);
    bool nomme(int colonne) const;

    const Def def_;
    mutable LazyNavList lignes_;
    mutable std::optional<Row> choisie_;
    mutable bool en_panne_ = false;
    DatabaseWorker* db_ = nullptr;  // where `lire_` reads the rows that come into sight
    Lire lire_;
    mutable std::optional<long> demandee_;  // a row that was to be drawn, and isn't read yet
    ui::Lecture lecture_;
    wxTimer reprise_;
    bool incompletes_ = false;
    /// The longest cell seen of a column, in letters and on the screen.
    struct Longue {
        std::size_t lettres = 0;
        int largeur = 0;
        std::string cellule = {};
    };
    std::vector<Longue> valeurs_, textes_;  // they only grow, so that columns stand still from page to page
    std::pair<long, long> vues_;            // the rows on screen, once they were looked at
    std::function<void()> activer_;
    std::function<void(int)> trier_;
};

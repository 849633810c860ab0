#pragma once
// The list of reports, ledgers and dialogs: the caller hands over whole rows, a click on a heading sorts them by
// value (amounts, dates, texts), and total rows stay at the bottom.
//
//     liste->montrer(tableau, {.list_id = "rapport_recettes"});
//     liste->populate({{"Date", 90}, {"Total", 110, Alignement::DROITE}}, lignes, {.pin_last = 1, .list_id = "ventes"});

#include "base/value.h"
#include "ui/outils/liste_colonnes.h"

#include <optional>

struct OptionsListe {
    int pin_last = 0;  // the last rows, which no sort moves
    std::string list_id = {};
    std::string titre = {};
    std::vector<std::string> masquees_defaut = {};
};

class TbListCtrl : public ListeColonnes {
public:
    using Ligne = std::vector<Value>;  // one value a column; missing ones are empty cells

    /// The longest cells of a column: of its texts, and of its numbers, dates and codes.
    struct PlusLongues {
        std::string texte, valeur;
        bool texte_gras = false, valeur_grasse = false;
    };
    /// The rows of a table, ready to be shown. It is made beside the window where they may be thousands.
    struct Contenu {
        Contenu() = default;
        explicit Contenu(const Tableau& tableau) : Contenu(tableau, tableau.lignes) {}
        /// The same table with its rows apart, which need not be copied.
        Contenu(const Tableau& tableau, std::vector<LigneTableau> lignes);

        std::vector<Ligne> lignes = {};
        std::vector<LigneTableau::Rang> rangs = {};  // of a table; else empty
        bool rangee = false;                         // titles or totals among its rows hold them in their order
        int pin_last = 0;
        std::vector<PlusLongues> longues = {};  // column by column; looked for when needed where it is empty
    };

    explicit TbListCtrl(wxWindow* parent, long style = wxLC_SINGLE_SEL | wxLC_HRULES | wxBORDER_NONE);

    /// A whole table: its totals stay below, titles and totals among its rows stand out.
    void montrer(const Tableau& tableau, OptionsListe options = {}) {
        montrer(tableau.colonnes, Contenu(tableau), std::move(options));
    }
    void montrer(const std::vector<Colonne>& colonnes, Contenu contenu, OptionsListe options);
    void populate(std::vector<Colonne> colonnes, std::vector<Ligne> lignes, OptionsListe options = {});
    /// New rows; the columns and the sort stay.
    void repopulate_rows(std::vector<Ligne> lignes, int pin_last = 0);

    void DeleteAllItems() { repopulate_rows({}); }

    /// These columns share the free width; without any, the first one on screen takes it.
    void set_stretch_columns(std::vector<int> colonnes);
    void set_after_sort_callback(std::function<void()> rappel) { apres_tri_ = std::move(rappel); }

    /// Colours the text of whole rows from one of their cells. It lasts until the next `populate`.
    void color_column_by_status(int colonne);
    void color_column(int colonne, std::function<wxColour(const std::string& texte)> couleur);

    /// The positions of the selected rows among those given, whatever the sort; the first one, or -1.
    std::vector<int> get_selected_rows() const;
    int get_selected_row() const;
    void set_selected_row(int ligne);
    /// Its text in the column at this place on screen.
    std::optional<std::string> get_selected_text(int affichee = 0) const;

protected:
    /// The row, as it was given, that stands at this place.
    int ligne_a(long place) const { return ordre_.at(static_cast<std::size_t>(place)); }
    void remplacer_ligne(int ligne, Ligne cellules);

    std::string col_text(long ligne, int colonne) const override;
    wxColour couleur_ligne(long ligne) const override;
    bool ligne_en_gras(long ligne) const override;
    void on_col_click(int colonne) override;
    void on_columns_rebuilt() override;
    largeurs::Colonne besoin(int colonne, const wxFont& police) const override;

private:
    void installer(std::vector<Colonne> colonnes, OptionsListe options);
    void poser(Contenu contenu);
    void ranger();

    Contenu contenu_;
    std::vector<int> ordre_;  // the row shown at each place
    std::vector<int> extensibles_;
    int colonne_couleur_ = -1;
    std::function<wxColour(const std::string&)> couleur_;
    std::function<void()> apres_tri_;
};

/// What decides between two cells: empty ones, then numbers and dates, then texts.
struct CleDeTri {
    int groupe = 0;
    double nombre = 0;
    std::string texte = {};

    explicit CleDeTri(const Value& cellule);
    friend bool operator<(const CleDeTri& a, const CleDeTri& b);
};

#pragma once
// The base of every list. It asks for the text of a cell only when it paints it, so that a million rows cost no
// more than a screenful, and each user shows, hides and orders its columns (a right click on a heading).
//
// A column has two places: the logical one, in the order in which the code declares the columns, and the one on
// screen. Everything here takes the logical one unless it says otherwise.

#include "base/largeurs.h"
#include "ui/outils/widgets.h"

#include <wx/weakref.h>
#include <functional>
#include <map>
#include <string>
#include <vector>

struct ChoixColonnes {
    std::string list_id = {};                       // the user's choice is kept under it; without one there is none
    std::string titre = {};                         // of the window where he chooses
    std::vector<std::string> masquees_defaut = {};  // hidden until he shows them
};

class ListeColonnes : public ui::ListCtrl {
public:
    using Colonne = ColonneTableau;

    const std::vector<Colonne>& colonnes() const { return colonnes_; }
    const std::string& get_list_id() const { return choix_.list_id; }
    /// Opens the window where the user chooses columns; nothing without an identifier.
    void open_customizer();
    /// Called after each change of that choice. Lists that share an identifier keep alike through it.
    void add_columns_changed_listener(std::function<void()> rappel) { rappels_.push_back(std::move(rappel)); }
    /// Reads the user's choice again and shows it.
    void apply_column_prefs();

    /// The columns on screen, in their order there.
    const std::vector<int>& visibles() const { return visibles_; }
    /// -1 when there is no such column on screen.
    int display_to_logical_col(int affichee) const;
    int logical_to_display_col(int colonne) const;

    /// The sorted column, marked in the headings; -1 when the rows stand as they were given.
    int tri() const { return tri_; }
    bool decroissant() const { return decroissant_; }

    /// Keeps each column under its widget in the band of fields above the list, from now on. `ancres` are widgets of
    /// the band where the columns begin, one a column; the last one ends with `fin`.
    void aligner_colonnes_sur_bande(const std::vector<wxWindow*>& ancres, wxWindow* fin, int marge = 8);

    /// The first selected row on screen after this one; -1 when there is none.
    long selection(long apres = -1) const { return GetNextItem(apres, wxLIST_NEXT_ALL, wxLIST_STATE_SELECTED); }
    /// Selects a row and brings it into sight.
    void selectionner(long ligne);
    void deselectionner();
    /// Takes the keyboard from a search above the list, with a row selected: the next key acts on it.
    void prendre_clavier();

    /// A cell that has too little room for its text; empty for the others. It is read whole under the mouse.
    wxString cellule_coupee(long ligne, int affichee) const;

    /// What an empty list says instead of nothing, translated by the caller, and the button under it that begins it: in French,
    /// none without a label.
    void set_texte_vide(const std::string& texte, std::string_view bouton = {}, ui::Action action = {});
    /// Gives the keyboard to this button; false when there is none on screen.
    bool proposer();

    void retraduire() override;
    /// The width that it has already would paint the whole list anew.
    bool SetColumnWidth(int affichee, int largeur) override {
        return GetColumnWidth(affichee) == largeur || ui::ListCtrl::SetColumnWidth(affichee, largeur);
    }

protected:
    ListeColonnes(wxWindow* parent, long style);

    void installer_colonnes(std::vector<Colonne> colonnes, ChoixColonnes choix);
    void afficher(long n);
    void marquer_tri(int colonne, bool decroissant);

    virtual std::string col_text(long ligne, int colonne) const = 0;
    /// An invalid colour leaves the usual one.
    virtual wxColour couleur_ligne(long) const { return {}; }
    /// Behind the text of a row that changed, or waits.
    virtual wxColour fond_ligne(long) const { return {}; }
    /// Titles and totals among the rows stand out.
    virtual bool ligne_en_gras(long) const { return false; }
    virtual void on_col_click(int colonne) = 0;
    /// The columns were rebuilt after the user's choice.
    virtual void on_columns_rebuilt() {}
    /// What the cells of a column need in these letters; nothing where a band of fields gives it its place.
    virtual largeurs::Colonne besoin(int /*colonne*/, const wxFont& /*police*/) const { return {}; }
    /// Asks for it again: the rows changed.
    void remesurer();
    /// Shares the width of the control among the columns on screen.
    void repartir_largeurs();
    /// Once the events at hand are done, however many ask for it.
    void repartir_bientot();

    /// The width that columns may fill without a horizontal scroll bar.
    int largeur_utile() const;
    /// What the column at this place needs to show a text whole.
    int largeur_entiere(int affichee, const std::string& texte, const wxFont& police) const;
    /// And the code that this text begins with.
    int largeur_du_code(const std::string& texte, const wxFont& police) const;

private:
    wxString OnGetItemText(long ligne, long affichee) const final;
    wxItemAttr* OnGetItemAttr(long ligne) const final;
    void reconstruire();
    void ecrire_entetes();
    void partager_largeur();
    void mesurer();
    std::vector<largeurs::Colonne> besoins_en_petit(float taille);
    int largeur_ecrite(int affichee, const wxString& texte, const wxFont& police) const;
    wxString titre_coupe(int affichee) const;
    void expliquer_la_cellule(const wxPoint& souris);
    void suivre_bande();
    void sur_taille_bande(wxSizeEvent& e);
    void enregistrer(const std::vector<std::string>& visibles, const std::vector<std::string>& ordre);
    void retablir();
    std::vector<std::string> titres() const;
    void placer_texte_vide();
    wxString marge(int affichee) const;
    wxString marge_de_fin(int affichee) const;
    wxString entete(int affichee) const;
    wxString entete_dans(int affichee, int largeur) const;
    wxFont police_des_cellules() const { return petite_.IsOk() ? petite_ : GetFont(); }

    std::vector<Colonne> colonnes_;
    ChoixColonnes choix_;
    std::vector<int> visibles_;  // the logical column at each place on screen
    int tri_ = -1;
    bool decroissant_ = false;
    std::vector<largeurs::Colonne> besoins_;                  // of the columns on screen; empty until they are measured
    std::map<float, std::vector<largeurs::Colonne>> petits_;  // the same in smaller letters, by size, where it was asked for
    wxFont petite_;                                           // of the cells, which are written smaller before they are cut
    std::map<std::string, int> tirees_;                       // widths that the user drew, by title
    std::vector<wxWeakRef<wxWindow>> bande_;                  // its anchors, then its end
    int marge_bande_ = 0;
    int largeur_pliee_ = -1;       // in which headings went on two lines
    bool bande_a_suivre_ = false;  // once it is laid out again
    std::vector<std::function<void()>> rappels_;
    ui::StaticText* vide_ = nullptr;
    bool a_repartir_ = false;
    std::string texte_vide_;
    ui::Button* commencer_ = nullptr;
    ui::Action action_vide_;
    mutable wxItemAttr attribut_;
};

/// The logical columns to show, in order: the choice of the user at work for this list, else every column that is
/// not hidden by default. Costs stay hidden from who may not see them.
std::vector<int> colonnes_visibles(const std::vector<ColonneTableau>& colonnes, const ChoixColonnes& choix);

#pragma once
// A field with a list that narrows to what one types, found anywhere in an entry whatever the case and the accents. The entry
// that has it for its code comes first, then those that have it for their name.
// Made for thousands of entries, where `ui::Choice` is for a few dozen.

#include "ui/outils/widgets.h"

#include <wx/weakref.h>

class PopupPropositions;

/// Of an entry "CODE — Libellé" the label alone stays in the field, unless it is told to keep all. Down or F4 open the list,
/// Enter picks.
class SearchableComboBox : public ui::Traduit<wxPanel> {
public:
    /// `action` runs when an entry is picked, and when the field is emptied.
    SearchableComboBox(wxWindow* parent, std::string_view indice = {}, ui::Action action = {});

    /// Replaces the entries and empties the field.
    void set_items(ui::Entrees entrees);
    /// The same while somebody may be typing: the field keeps its text and its entry.
    void changer_entrees(ui::Entrees entrees);
    /// For accounts, which people know by their number.
    void garder_le_code() { avec_code_ = true; }
    /// The list ends with "Créer « what was typed »", unless an entry is called so.
    void offrir_creation(std::function<void(const std::string& texte)> creer) { creer_ = std::move(creer); }
    /// The text of the field: an entry, or anything else that was typed.
    std::string valeur() const { return champ_->valeur(); }
    void mettre(std::string_view texte);
    /// The entry that the field holds, or the only one that its text can mean; -1 without one.
    int choisie() const;
    void choisir(int i);
    ui::TextCtrl* champ() const { return champ_; }
    /// Takes the keyboard; a text that names no entry shows what it may mean.
    void demander();

private:
    std::string libelle(int i) const;
    std::vector<int> trouver(std::string_view texte) const;
    int rang(std::string_view cherche, int i) const;
    std::vector<int> propositions(const std::string& texte) const;
    void proposer(std::vector<int> trouvees);
    void retenir(int i);
    void sur_touche(wxKeyEvent& e);

    ui::TextCtrl* champ_;
    ui::Button* bouton_;
    wxWeakRef<PopupPropositions> popup_;
    ui::Action action_;
    std::function<void(const std::string&)> creer_;
    ui::Entrees entrees_;
    mutable ui::Entrees plies_;  // for comparisons, made at the first one
    int choisie_ = -1;
    bool avec_code_ = false;
};

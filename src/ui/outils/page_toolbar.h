#pragma once
// The strip at the top of a screen: its actions, its search and its filters, from left to right. What does not fit
// goes to a second line.
//
//     auto* barre = new PageToolBar(this);
//     famille_ = barre->add_choice(familles, [this] { recharger(); });
//     barre->add_stretch();
//     barre->add_button("Imprimer la liste", [this] { on_print(); });
//     barre->done();

#include "ui/outils/searchable_combo_box.h"

class PageToolBar : public ui::Panel {
public:
    explicit PageToolBar(wxWindow* parent);

    /// `action` runs at each change of the text, and on Enter.
    ui::SearchCtrl* add_search(ui::Action action, std::string_view indice = "Rechercher...", int largeur = 240);
    SearchableComboBox* add_searchable_combo(const ui::Entrees& entrees, ui::Action action,
                                             std::string_view indice = "Rechercher…", int largeur = 200);
    ui::Choice* add_choice(const ui::Entrees& entrees, ui::Action action, int largeur = 140, int choisie = 0);
    /// Usual actions show their icon, found by the label ("Supprimer", "Exporter PDF" …), which becomes the tooltip.
    /// An `icone` given as "" keeps the label.
    ui::Button* add_button(std::string_view libelle, ui::Action action, ui::Habit habit = ui::Habit::SECONDAIRE,
                           std::optional<std::string> icone = {});
    /// Of the field added next, which stays beside it.
    ui::StaticText* add_label(std::string_view texte);
    ui::CheckBox* add_checkbox(std::string_view libelle, bool cochee, ui::Action action);
    ui::TextCtrl* add_text_ctrl(std::string_view indice, ui::Action action, int largeur = 100);
    /// A date that may stay empty.
    ui::DatePicker* add_date_picker(ui::Action action);
    /// A field of the screen's own, made as a child of the strip. `vider` puts it back, silently.
    void add_field(wxWindow* champ, int largeur, ui::Action vider);
    /// "Réinitialiser": every field of the strip goes back to how it began, then `action` runs once.
    void add_reset(ui::Action action);
    void add_separator();
    void add_stretch();
    void add_spacer(int largeur = 8);
    void done();

private:
    template <typename T>
    T* poser(T* champ, int marge, int largeur = -1);

    template <typename T>
    T* memoriser(T* champ);
    /// This field gives way before anything falls onto a line of its own.
    void retrecir_d_abord(wxWindow* champ);
    /// A label that no field follows stands by itself.
    void poser_libelle();
    /// As many lines as its width takes. True when that changes how high it must be.
    bool mesurer_hauteur();

    wxSizer* const rangees_;
    wxSizer* suite_;                   // where the next widget goes: what ends the strip falls onto a second line together
    wxWindow* libelle_ = nullptr;      // waits for its field
    std::vector<ui::Action> retours_;  // puts a field back, silently
};

/// The content of a page that holds a strip and a list, within a sheet: its texts begin where those of the other pages do.
void remplir_page(wxWindow* page, wxSizer* contenu);

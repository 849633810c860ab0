#pragma once
// A field that takes any text and proposes the entries "CODE — Libellé" that contain it, in any case of letters.

#include "ui/outils/widgets.h"

class SearchableComboBox : public ui::ComboBox {
public:
    /// `action` runs when an entry is picked, and when the field is emptied; what is typed is read with `valeur`.
    SearchableComboBox(wxWindow* parent, std::string_view indice = {}, ui::Action action = {});

    /// Replaces the entries and empties the field.
    void set_items(const ui::Entrees& entrees);

private:
    void choisir(const std::string& entree);
    void installer();
    void proposer();

    ui::Entrees entrees_;
    ui::Action action_;
    std::string avant_;
};

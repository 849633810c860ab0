#pragma once
// Which columns of a list go into a printout or an export: all are ticked at first.

#include "ui/outils/widgets.h"

class PrintColumnsDialog : public ui::Dialog {
public:
    /// The words of the window follow the button that confirms: "Imprimer", "Générer le PDF", "Générer Excel".
    PrintColumnsDialog(wxWindow* parent, const ui::Entrees& colonnes, std::string_view titre = "Impression — Colonnes à imprimer",
                       std::string_view ok_label = "Générer le PDF");

    std::vector<int> get_selected_indices() const;

private:
    ui::CheckListBox* cases_;
};

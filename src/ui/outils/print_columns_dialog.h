#pragma once
// Which columns of a list go into a printout or an export: all are ticked at first.

#include "base/tableau.h"
#include "ui/outils/widgets.h"

class PrintColumnsDialog : public ui::Dialog {
public:
    /// Offers those that the user may know. The words of the window follow the button that confirms: "Imprimer", "Générer le
    /// PDF", "Générer Excel".
    PrintColumnsDialog(wxWindow* parent, const std::vector<ColonneTableau>& colonnes,
                       std::string_view titre = "Impression — Colonnes à imprimer", std::string_view ok_label = "Générer le PDF");

    /// Their places among the columns that were given.
    std::vector<int> get_selected_indices() const;

private:
    std::vector<int> offertes_;
    ui::CheckListBox* cases_;
};

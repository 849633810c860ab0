/*
 * Prepares the choice of a list's columns for `OrdreDialog`, and builds the menu that leads to it.
 * The saved order is first reconciled with the declared columns, then the dialog's callback sorts
 * the answer into two lists, which reach `on_apply` only after wxID_OK.
 */
#include "ui/outils/column_custom_dialog.h"

#include "ui/outils/ordre_dialog.h"

#include <algorithm>

void open_column_customizer(wxWindow* parent, const std::string& titre, const Titres& titres, const Titres& visibles,
                            const Titres& ordre, const std::function<void(const Titres&, const Titres&)>& on_apply) {
    const auto contient = [](const Titres& liste, const std::string& cherche) {
        return std::find(liste.begin(), liste.end(), cherche) != liste.end();
    };
    GroupeOrdre colonnes, defaut;
    // With `titres` A, B, C and `ordre` C, X, A, the entries are C, A, B: the unknown X is dropped
    // and the missing B goes to the end.
    for (const auto& colonne : ordre)
        if (contient(titres, colonne)) colonnes.entrees.push_back({colonne, colonne, contient(visibles, colonne)});
    for (const auto& colonne : titres) {
        if (!contient(ordre, colonne)) colonnes.entrees.push_back({colonne, colonne, contient(visibles, colonne)});
        defaut.entrees.push_back({colonne, colonne});
    }
    // If no known column is left visible, all are ticked.
    if (std::none_of(colonnes.entrees.begin(), colonnes.entrees.end(), [](const auto& e) { return e.visible; }))
        for (auto& entree : colonnes.entrees) entree.visible = true;

    Titres choisies, rangees;
    OrdreDialog dialogue(parent, titre, {colonnes}, {defaut}, [&](const Ordre& choix) {
        // Emptied first, since a refused choice may be followed by another one.
        choisies.clear(), rangees.clear();
        for (const auto& entree : choix.front().entrees) {
            rangees.push_back(entree.id);
            if (entree.visible) choisies.push_back(entree.id);
        }
        if (choisies.empty())
            ui::messageBox("Au moins une colonne doit rester visible.", "Colonnes", wxOK | wxICON_WARNING, parent);
        return !choisies.empty();
    });
    if (dialogue.ShowModal() == wxID_OK) on_apply(choisies, rangees);
}

void popup_column_menu(wxWindow* liste, const wxPoint& position, std::function<void()> on_customize,
                       std::function<void()> on_reset) {
    ui::Menu menu;
    menu.ajouter("Personnaliser les colonnes visibles...", std::move(on_customize));
    menu.ajouter("Rétablir les colonnes par défaut", std::move(on_reset));
    liste->PopupMenu(&menu, position);
}

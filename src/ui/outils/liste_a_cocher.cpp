#include "ui/outils/liste_a_cocher.h"

ListeACocher::ListeACocher(wxWindow* parent, std::function<void(int)> change) : TbListCtrl(parent), change_(std::move(change)) {
    EnableCheckBoxes();
    for (const auto& evenement : {wxEVT_LIST_ITEM_CHECKED, wxEVT_LIST_ITEM_UNCHECKED})
        Bind(evenement, [this](wxListEvent& e) { basculer(e.GetIndex()); });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {  // the toolkit lets the mouse alone tick
        if (e.GetKeyCode() == WXK_SPACE && selection() >= 0)
            basculer(selection());
        else
            e.Skip();
    });
}

void ListeACocher::remplir(std::vector<Ligne> lignes, std::vector<bool> cochees) {
    // Nothing is drawn while both differ; and what the caller colours rows from may be that of the new ones already.
    const auto couleur = std::exchange(couleur_, nullptr);
    repopulate_rows({});
    cochees_ = std::move(cochees);
    couleur_ = couleur;
    repopulate_rows(std::move(lignes));
}

void ListeACocher::changer(int ligne, Ligne cellules) {
    remplacer_ligne(ligne, std::move(cellules));
    Refresh();
}

void ListeACocher::cocher(int ligne, bool cochee) {
    cochees_[static_cast<std::size_t>(ligne)] = cochee;
    Refresh();
}

void ListeACocher::basculer(long place) {
    const int ligne = ligne_a(place);
    cocher(ligne, !est_cochee(ligne));
    change_(ligne);
}

bool ListeACocher::OnGetItemIsChecked(long place) const {
    return est_cochee(ligne_a(place));
}

wxColour ListeACocher::couleur_ligne(long place) const {
    return couleur_ ? couleur_(ligne_a(place)) : wxColour();
}

#pragma once
// A list of which one ticks rows, by a click on the box or the space bar. It holds tens of thousands of them.
//
//     liste = new ListeACocher(this, [this](int ligne) { suivre(ligne); });
//     liste->populate({{"Article", 250}, {"Montant", 105, Alignement::DROITE}}, {});
//     liste->remplir(lignes, cochees);

#include "ui/outils/tb_list_ctrl.h"

class ListeACocher : public TbListCtrl {
public:
    /// `change` is told the row that the user has just ticked or unticked.
    ListeACocher(wxWindow* parent, std::function<void(int ligne)> change);

    // Rows go by the positions that they were given with, whatever the sort.
    void remplir(std::vector<Ligne> lignes, std::vector<bool> cochees);
    void changer(int ligne, Ligne cellules);
    bool est_cochee(int ligne) const { return cochees_[static_cast<std::size_t>(ligne)]; }
    /// Silently.
    void cocher(int ligne, bool cochee);
    void set_couleurs(std::function<wxColour(int ligne)> couleur) { couleur_ = std::move(couleur); }

protected:
    bool OnGetItemIsChecked(long place) const override;
    wxColour couleur_ligne(long place) const override;

private:
    void basculer(long place);

    std::vector<bool> cochees_;
    std::function<void(int)> change_;
    std::function<wxColour(int)> couleur_;
};

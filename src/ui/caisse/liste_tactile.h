#pragma once
// A list for a finger: tall rows that slide under it, one of them chosen. Names take the room that figures leave, in two lines
// when they need them; figures are never cut.

#include "base/tableau.h"
#include "ui/caisse/tactile.h"

class ListeTactile : public tactile::Controle {
public:
    struct Colonne {
        const char* titre;  // in French
        Alignement alignement = Alignement::GAUCHE;
        int mini = 0;  // at 100 %; more when a figure needs it
    };
    struct Rangee {
        std::vector<std::string> cellules;
        std::string detail = {};  // small, after the name
    };
    struct Actions {
        ui::Action choix = {};       // another row, or none, was chosen by the user
        ui::Action activation = {};  // two presses on a row, or Enter
    };
    /// `nom` is the column of the names.
    ListeTactile(wxWindow* parent, std::vector<Colonne> colonnes, Actions actions, int hauteur_rangee = 48, std::size_t nom = 0);

    /// Shows these rows with this one chosen and in view; -1 for none.
    void remplir(std::vector<Rangee> rangees, int choisie = -1);
    int choisie() const { return choisie_; }
    void choisir(int i);
    /// As the arrow keys do.
    void parcourir(int pas);
    int nombre() const { return static_cast<int>(rangees_.size()); }
    const Rangee& rangee(int i) const { return rangees_[static_cast<std::size_t>(i)]; }
    /// What stands there while it is empty, in French.
    void si_vide(const char* texte) { vide_ = texte; }

private:
    void dessiner(vn_theme::Contexte& p) override;
    void dessiner_rangee(vn_theme::Contexte& p, int i, double y, const std::vector<double>& largeurs) const;
    void dessiner_nom(vn_theme::Contexte& p, const Rangee& r, double x, double y, double largeur) const;
    std::vector<double> largeurs(vn_theme::Contexte& p) const;
    void presser(const wxMouseEvent& e) override;
    void agir() override;
    int hauteur_titres() const { return FromDIP(28); }

    const std::vector<Colonne> colonnes_;
    const Actions actions_;
    const int hauteur_;
    const std::size_t nom_;
    const char* vide_ = "";
    std::vector<Rangee> rangees_;
    int choisie_ = -1, visee_ = -1;
    bool deux_fois_ = false;
    tactile::Glissement glissement_;
};

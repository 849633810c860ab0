#pragma once
// Made-up data in the open base, and out of it (`services/donnees/donnees_demo.h`): a small set to show the program, a large one
// to try it.

#include "services/donnees/jeu_demo.h"
#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/lecture.h"

class DemoPanel : public PanneauDonnees {
public:
    DemoPanel(wxWindow* parent, Contexte contexte);
    void a_l_affichage() override { actualiser(); }

private:
    struct Jeu {
        const jeu_demo::Taille& taille;
        ui::StaticText* etat = nullptr;
        ui::Lecture compte = {};
    };
    wxSizer* section(Jeu& jeu, std::string_view titre, const std::string& description, std::string_view inserer,
                     std::string_view supprimer);
    void actualiser();
    void inserer(const Jeu& jeu);
    void supprimer(const Jeu& jeu);
    /// Runs `travail` under a window that shows how far it is. False when it failed, after a word to the user.
    bool suivre(const char* titre, const std::function<void(const jeu_demo::Progression&)>& travail);

    Jeu reduit_{jeu_demo::REDUIT}, grand_{jeu_demo::GRAND};
};

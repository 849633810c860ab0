#pragma once
// Saving the open base to a file, and putting one back.

#include "ui/donnees/panneau_donnees.h"

class SauvegarderPanel : public PanneauDonnees {
public:
    SauvegarderPanel(wxWindow* parent, Contexte contexte);

private:
    void sauvegarder();
    ui::CheckBox* structure_seule_ = nullptr;  // on Firebird
};

class RestaurerPanel : public PanneauDonnees {
public:
    RestaurerPanel(wxWindow* parent, Contexte contexte);

private:
    void restaurer();
    ui::TextCtrl* fichier_;
};

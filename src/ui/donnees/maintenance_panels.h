#pragma once
// Checking the open base, and bringing an old one to the schema of today.

#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/lecture.h"

class VerifierPanel : public PanneauDonnees {
public:
    VerifierPanel(wxWindow* parent, Contexte contexte);

private:
    void verifier();
    ui::CheckBox* structure_ = nullptr;  // on Firebird
};

class ConvertirPanel : public PanneauDonnees {
public:
    ConvertirPanel(wxWindow* parent, Contexte contexte);

private:
    void convertir();
    ui::TextCtrl* fichier_;
};

/// The files of articles: photos made light, and files that no article names any more put aside.
class PhotosPanel : public PanneauDonnees {
public:
    PhotosPanel(wxWindow* parent, Contexte contexte);
    void a_l_affichage() override;

private:
    void alleger();
    void ecarter();
    ui::Lecture compte_;
};

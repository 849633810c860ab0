#pragma once
// Checking the open base, and bringing an old one to the schema of today.

#include "ui/donnees/panneau_donnees.h"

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

/// Files of articles that no article names any more.
class OrphelinsPanel : public PanneauDonnees {
public:
    OrphelinsPanel(wxWindow* parent, Contexte contexte);

private:
    void ecarter();
};

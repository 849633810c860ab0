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
    void choisir_cible();
    void restaurer();
    std::optional<std::filesystem::path> garder_l_etat_actuel(DatabaseWorker& db, const std::filesystem::path& choisie);
    /// Into another Firebird base than the open one, which is left alone.
    void restaurer_ailleurs(const std::filesystem::path& copie, const std::string& cible);

    ui::TextCtrl* fichier_;
    ui::TextCtrl* cible_ = nullptr;  // on Firebird, like the next
    ui::CheckBox* remplacer_ = nullptr;
};

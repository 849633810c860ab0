#pragma once
// The window where a base is moved, saved, put back, checked and cleaned, on any engine. Each task belongs to the right by
// which the menu offers it; who lacks it finds a word in its place.

#include "ui/donnees/panneau_donnees.h"
#include "ui/outils/onglets.h"

#include <set>

class DonneesDialog : public ui::Dialog {
public:
    /// Opens on the page of a task, by its right: "sauvegarde_base". Without a main window, nothing can be put back.
    DonneesDialog(wxWindow* parent, DatabaseWorker& db, FenetrePrincipale* fenetre, std::string_view tache);

    /// Shows it, and does what had to wait until it was closed.
    static void ouvrir(FenetrePrincipale& fenetre, std::string_view tache);

private:
    void garnir(std::size_t i);
    void montrer(int page);

    PanneauDonnees::Contexte contexte_;
    std::function<void(FenetrePrincipale&)> suite_;
    ui::TabBar* barre_;
    ui::Simplebook* pages_;
    ui::Button* fermer_;
    std::vector<std::vector<PanneauDonnees*>> panneaux_;  // of each page, once it was shown
    std::set<int> vues_;                                  // pages that were shown
};

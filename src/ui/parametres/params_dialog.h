#pragma once
// The window where a company and its software are set up: one tab a subject, in groups that fold, each with the screen
// that reads and saves its own data. The tabs are rows of `config/catalogue_navigation.cpp`; those that
// nothing makes yet are left out.

#include "config/catalogue_navigation.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/onglets.h"

#include <wx/timer.h>

class DatabaseWorker;
class AvecSaisie;
class OngletReglages;

class ParamsDialog : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    ParamsDialog(wxWindow* parent, DatabaseWorker& db);

private:
    using Onglet = catalogue_navigation::OngletParametres;

    void garnir(int i);
    void montrer(int i);
    void retablir();
    /// Makes the next page, or undoes one when the window is about to close: all of them at once would hold the interface. False
    /// when nothing is left to do.
    bool avancer();
    /// The settings of the open tab.
    void enregistrer();
    void dire(const std::string& texte);
    /// Asks what becomes of what was typed and not saved. False when the user stays.
    bool quitter();

    DatabaseWorker& db_;
    std::vector<const Onglet*> onglets_;  // those that the user may open
    ui::VerticalTabBar* barre_ = nullptr;
    ui::Simplebook* pages_ = nullptr;
    std::vector<ecran::ZoneDefilante*> zones_;  // null until its tab is made
    std::map<int, OngletReglages*> reglages_;   // the pages that hold settings
    std::map<int, AvecSaisie*> saisies_;        // these, and those that have a button of their own
    OngletReglages* ouvert_ = nullptr;          // the one on screen; null for another page
    ui::Button* enregistrer_ = nullptr;
    ui::StaticText* etat_ = nullptr;
    wxTimer effacement_;
    int a_montrer_ = -1;   // the tab that the station left open, until it is shown
    bool partie_ = false;  // it closes once its pages are undone
};

#pragma once
// The window where a company and its software are set up: one tab a subject, in groups that fold, each with the screen
// that reads and saves its own data. The tabs are rows of `config/catalogue_navigation.cpp`; those that
// nothing makes yet are left out.

#include "config/catalogue_navigation.h"
#include "ui/outils/ecran.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/onglets.h"

class DatabaseWorker;

class ParamsDialog : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    ParamsDialog(wxWindow* parent, DatabaseWorker& db);

private:
    using Onglet = catalogue_navigation::OngletParametres;

    void montrer(int i);
    void retablir();

    DatabaseWorker& db_;
    std::vector<const Onglet*> onglets_;  // those that the user may open
    ui::VerticalTabBar* barre_ = nullptr;
    ui::Simplebook* pages_ = nullptr;
};

#pragma once
// The window where a company and its software are set up: one tab a subject, in groups that fold, each with the screen
// that reads and saves its own data. A tab is a row of the table at the top of the source file.

#include "ui/outils/ecran.h"
#include "ui/outils/fenetres.h"
#include "ui/outils/onglets.h"

class DatabaseWorker;

class ParamsDialog : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    ParamsDialog(wxWindow* parent, DatabaseWorker& db);

private:
    struct Onglet;
    static const std::vector<Onglet> ONGLETS;

    void montrer(int i);
    void retablir();

    DatabaseWorker& db_;
    std::vector<const Onglet*> onglets_;  // those that the user may open
    ui::VerticalTabBar* barre_ = nullptr;
    ui::Simplebook* pages_ = nullptr;
};

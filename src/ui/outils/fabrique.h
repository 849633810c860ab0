#pragma once
// How a table of screens or of tabs makes what it names:
//
//     {"familles", fabrique<LISTE_FAMILLES>},  a list that is a description and nothing more
//     {"taxes", fabrique<TypeTaxePanel>},      a screen of its own class

#include "ui/outils/base_crud_panel.h"

using Fabrique = wxWindow* (*)(wxWindow* parent, DatabaseWorker& db);

template <class Panneau>
wxWindow* fabrique(wxWindow* parent, DatabaseWorker& db) {
    return new Panneau(parent, db);
}

template <const ListeDef& LISTE>
wxWindow* fabrique(wxWindow* parent, DatabaseWorker& db) {
    return new ListePanel(parent, db, LISTE);
}

#pragma once
// Where to begin, and the shortcuts of every day, among what the user at work may do: the first page until there are figures to
// show (`ui/rapports/tableau_de_bord.cpp`).

#include "ui/outils/capacites.h"
#include "ui/outils/widgets.h"

class DatabaseWorker;

class PremiersPas : public ui::Panel, public Rechargeable {
public:
    PremiersPas(wxWindow* parent, DatabaseWorker& db);
    void recharger() override;

private:
    DatabaseWorker& db_;
    wxWindow* page_;
};

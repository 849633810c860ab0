#pragma once
// "Gestion des accès", where an administrator says who may do what: the accounts and their roles, then what each role may do.
// Its tabs are listed in `auth_dialog.cpp`, each of them a class of its own (`onglet_acces.h`). The rights of the user at work
// stay as they were when he logged in.

#include "ui/outils/ecran.h"
#include "ui/outils/fenetres.h"

#include <memory>

class DatabaseWorker;
struct AccesEnCours;

class AuthDialog : public ui::Dialog, public ecran::SansDefilementAuto {
public:
    AuthDialog(wxWindow* parent, DatabaseWorker& db);
    ~AuthDialog() override;

private:
    const std::unique_ptr<AccesEnCours> en_cours_;
};

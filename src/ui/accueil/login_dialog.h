#pragma once
// Who is there? Both windows give a row of `utilisateurs`, nothing when the user gave up, and open no session.

#include "db/database_worker.h"
#include "ui/outils/fenetre_accueil.h"

/// Asks a login and a password. The station may remember them.
class LoginDialog : public FenetreAccueil {
public:
    LoginDialog(wxWindow* parent, DatabaseWorker& db);
    const std::optional<Row>& get_user() const { return user_; }

private:
    void connecter();

    DatabaseWorker& db_;
    ui::TextCtrl *login_, *mot_de_passe_;
    ui::CheckBox* memoire_;
    std::optional<Row> user_;
};

/// On a new base: its administrator chooses his password, and is in.
class PremierMotDePasseDialog : public FenetreAccueil {
public:
    /// How it also ends: another station chose the password meanwhile, and the usual login is next.
    static constexpr int DEJA_CHOISI = wxID_FORWARD;

    PremierMotDePasseDialog(wxWindow* parent, DatabaseWorker& db, Row administrateur);
    const std::optional<Row>& get_user() const { return user_; }

private:
    void choisir();

    DatabaseWorker& db_;
    const Row administrateur_;
    ui::TextCtrl *mot_de_passe_, *confirmation_;
    std::optional<Row> user_;
};

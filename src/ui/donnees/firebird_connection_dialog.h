#pragma once
// How to reach a Firebird base: a file of this station, which needs no server, or a base on a server, where several
// stations share it. It opens one that exists, or names one to create.

#include "base/row.h"
#include "ui/outils/formulaire.h"

class FirebirdConnectionDialog : public ui::Dialog {
public:
    enum Mode { OUVRIR, CREER };
    /// `prerempli` holds what is known already: mode, host, port, database.
    FirebirdConnectionDialog(wxWindow* parent, Mode mode, const Row& prerempli = {});

    int ShowModal() override;
    /// The values of the connection once it was closed with OK.
    Row get_values() const;

private:
    bool sur_serveur() const { return serveur_->GetValue(); }
    void adapter();
    void adapter_parcourir();
    void parcourir();
    bool valider();
    void tester();

    const bool creation_;
    ui::RadioButton *embarque_, *serveur_;
    ui::StaticText* aide_;
    FormField *hote_, *port_, *base_, *utilisateur_, *mot_de_passe_, *role_;
    ui::Button *parcourir_, *tester_;
};

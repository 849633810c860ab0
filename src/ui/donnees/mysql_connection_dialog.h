#pragma once
// How to reach a base of a MariaDB or MySQL server: one that exists, or the name of one to create.

#include "base/row.h"
#include "ui/outils/formulaire.h"

class MysqlConnectionDialog : public ui::Dialog {
public:
    MysqlConnectionDialog(wxWindow* parent, bool creation);

    int ShowModal() override;
    /// The values of the connection once it was closed with OK.
    Row get_values() const;

private:
    void valider();

    FormField *hote_, *port_, *base_, *utilisateur_, *mot_de_passe_;
};

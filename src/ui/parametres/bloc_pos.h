#pragma once
// How the point of sale works, as its tab and the setup wizard show it.

#include "ui/parametres/saisies.h"

class BlocPos {
public:
    BlocPos(MiseEnPage& page, Saisies& saisies);

    /// It can be changed while the module is on; without invoicing, a note says when the choice will count.
    void activer(bool module, bool facturation);
    /// The counter client by his name, after his code was read again.
    void montrer_client();

private:
    void choisir_client();

    Saisies& saisies_;
    wxWindow* page_;
    ui::StaticText *note_, *client_ = nullptr;
    ui::Button* choisir_ = nullptr;
};

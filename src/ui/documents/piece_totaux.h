#pragma once
// What a document comes to, at the foot of its window.

#include "services/documents/ligne_document.h"
#include "ui/outils/cartes.h"

class PieceTotaux : public ui::Panel {
public:
    explicit PieceTotaux(wxWindow* parent);
    void montrer(const TotauxDocument& totaux, double pied);

private:
    ui::StaticText *ht_, *remise_, *net_, *taxes_;
    ui::BlocTotal* ttc_;
};

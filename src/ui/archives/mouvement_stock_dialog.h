#pragma once
// The record sheet of a stock movement. What leaves the stock is compared with it first.

#include "ui/archives/fiche_archive.h"

namespace archives {

extern const FicheDef FICHE_MOUVEMENT_STOCK;

class MouvementStockDialog : public Fiche<FICHE_MOUVEMENT_STOCK> {
public:
    using Fiche::Fiche;

protected:
    bool confirmer_enregistrement(const Row& saisies) override;
};

}  // namespace archives

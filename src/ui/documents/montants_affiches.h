#pragma once
// Amounts, quantities and states as lists of documents write them.

#include "ui/outils/cellules.h"
#include "utils/affichage.h"

namespace ui {
class StaticText;
}

/// Writes an amount in a place of fixed width: a long one in smaller figures, never without its end.
void ecrire_montant(ui::StaticText* texte, double montant);

namespace cellule {

extern const Cellule francs;        // 1 234 568
extern const Cellule cout;          // the same, of what goods cost, where no table says so
extern const Cellule quantite;      // 12.5
extern const Cellule statut_piece;  // "Réglé en partie"
extern const Cellule periode;       // "01/03/2026 → 31/03/2026", from `periode_debut` and `periode_fin`

}  // namespace cellule

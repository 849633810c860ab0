#pragma once
// Amounts, prices, quantities and states as the window of a document writes them, and the lists of documents.

#include "ui/outils/cellules.h"

namespace ui {
class StaticText;
}

/// "12 500.00"
std::string montant_affiche(double montant);
/// "12 500", never "-0".
std::string montant_rond(double montant);
/// "2.5", with up to 3 decimals.
std::string quantite_affichee(double quantite);

/// Writes an amount in a place of fixed width: a long one in smaller figures, never without its end.
void ecrire_montant(ui::StaticText* texte, double montant);

namespace cellule {

extern const Cellule francs;        // 1 234 568
extern const Cellule quantite;      // 12.5
extern const Cellule statut_piece;  // "Réglé en partie"
extern const Cellule periode;       // "01/03/2026 → 31/03/2026", from `periode_debut` and `periode_fin`

}  // namespace cellule

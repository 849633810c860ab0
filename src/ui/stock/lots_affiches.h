#pragma once
// How the lists of lots write what `view_lots_peremption` tells.

#include "ui/outils/cellules.h"

#include <wx/colour.h>

namespace cellule {

extern const Cellule echeance_lot;  // "périmé depuis 3 j", "aujourd'hui", "12 j"
extern const Cellule statut_lot;    // "Actif"
extern const Cellule etat_lot;      // "Bientôt périmé"

}  // namespace cellule

/// Of a lot in stock that is expired, or about to be; invalid for any other.
wxColour couleur_lot(const Row& lot);

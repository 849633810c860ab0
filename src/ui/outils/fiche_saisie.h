#pragma once
// Between a stored value and the text that a person reads and types.

#include "ui/outils/fiche.h"

namespace fiche {

/// The field with what the model knows of its column: its kind, its entries, its room in the row.
ChampDef completer(const ChampDef& champ, const ModelDef& modele);

bool est_nombre(const ChampDef& champ);
std::string afficher(const ChampDef& champ, const Value& valeur);

struct Lecture {
    Value valeur;
    std::string erreur;  // translated; empty when the text could be read
};
Lecture lire(const ChampDef& champ, std::string_view texte);
/// What a field gives back that showed `valeur` and was left as it is.
Value intacte(const ChampDef& champ, const Value& valeur);

}  // namespace fiche

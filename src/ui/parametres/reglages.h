#pragma once
// The settings of a company and of its software, as people see them: how each column is called, typed, read and shown. The
// tabs of the parameters and the setup wizard take their fields from this one table.

#include "ui/outils/fiche.h"

struct Reglage {
    enum Fiche { SOCIETE, OPTIONS } fiche;
    ChampDef champ;
    /// Turns what was typed into what is stored, where any text is taken; else the field refuses what it can't read.
    Value (*lire)(const std::string& texte) = nullptr;
    /// What is shown for a stored value that the field can't hold.
    Value (*ajuster)(const Value& stockee) = nullptr;

    const ModelDef& modele() const;
};

namespace reglages {

/// Throws when the table has no such column.
const Reglage& reglage(std::string_view colonne);
/// A percentage as it was typed, brought within 0 and 100; 0 when it is none.
double taux_borne(std::string_view texte);

}  // namespace reglages

#pragma once
// Values as a form or a phone sends them, read once and for all. Numbers are finite, with a comma or a point.

#include "base/value.h"

namespace saisie {

/// `defaut` when there is no number to read.
double reel(const Value& valeur, double defaut = 0);
/// Throws a RefusDocument that names the field when there is no number to read.
double nombre(const Value& valeur, const std::string& champ);
/// `YYYY-MM-DD`, from a date or a moment; empty for none. Throws a RefusDocument for another text.
std::string date(const Value& valeur, const std::string& champ);
/// Without blanks around it, and cut to `longueur` characters. Throws a RefusDocument for what is no text: a NUL, or bytes that
/// are not UTF-8.
std::string texte(const Value& valeur, std::size_t longueur = 255);

}  // namespace saisie

#pragma once
// Texts of both directions, where the interface is read from right to left. An amount, a phone number or a code inside such a
// text keeps its own order, from left to right, and an arrow points the way one reads. Windows ask for it as they show a text;
// what is stored, sent or printed never holds these marks.

#include <string>
#include <string_view>

namespace sens_lecture {

/// The text as a window shows it: as it is, in a language that is read from left to right.
std::string ordonner(std::string_view texte);
/// The same for such a language, whatever that of the interface is.
std::string ordonner_de_droite(std::string_view texte);

enum Sens { SANS, DE_GAUCHE, DE_DROITE };
Sens sens(char32_t lettre);
/// That of the first letter of a word.
Sens sens(std::string_view mot);
/// Where the amount, code or words that begin there, and are read from left to right, end; `debut` for anything else.
std::size_t fin_de_gauche(std::u32string_view texte, std::size_t debut);

/// "◀ " for "▶ ".
std::string retourner(std::string_view signes);

}  // namespace sens_lecture

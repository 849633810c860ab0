#pragma once
// UTF-8 text: blanks, characters (code points), letter case, cutting and joining.

#include <string>
#include <string_view>
#include <vector>

/// The bytes of the blank that `texte` begins with (ordinary, tab, line end, no-break, narrow, thin …), or 0.
std::size_t longueur_blanc(std::string_view texte);
/// Without the blanks at both ends.
std::string_view rogner(std::string_view texte);

/// The number of characters (code points).
std::size_t nb_caracteres(std::string_view texte);
/// The first `n` characters at most.
std::string_view premiers_caracteres(std::string_view texte, std::size_t n);
/// The code points of the text, a damaged byte as U+FFFD; and back.
std::u32string en_points(std::string_view texte);
std::string en_utf8(std::u32string_view points);

std::string minuscules(std::string_view texte);
/// Capitals keep their accents: "été" gives "ÉTÉ".
std::string majuscules(std::string_view texte);
/// For comparisons that ignore case and accents: "Été" and "ETE" fold to the same text, "œuf" to "oeuf".
std::string plier(std::string_view texte);
/// The order of a dictionary, case and accents aside: negative, 0 or positive as `a` comes before, with or after `b`.
int comparer(std::string_view a, std::string_view b);
/// Both texts are the same but for the case of ASCII letters.
bool egal_sans_casse(std::string_view a, std::string_view b);

/// The pieces between `separateur`; an empty text gives one empty piece.
std::vector<std::string> decouper(std::string_view texte, std::string_view separateur);
/// What somebody typed to search for, word by word; of a long text, the beginning.
std::vector<std::string> mots_cherches(std::string_view texte);
/// What stands together where lines are broken: words, with their French signs ("« Riz »", "dû :").
std::vector<std::string> mots_de_ligne(std::string_view texte);
std::string joindre(const std::vector<std::string>& morceaux, std::string_view separateur);
std::string remplacer(std::string_view texte, std::string_view cherche, std::string_view par);

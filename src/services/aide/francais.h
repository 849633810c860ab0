#pragma once
// French as people type it in a hurry: without accents, with elisions and mistakes. Words made comparable, numbers in letters,
// and a cautious corrector. Help and assistant use the same words.

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace francais {

using Mots = std::vector<std::string>;

/// Lower case without accents: "Dépôt" gives "depot".
std::string normaliser(std::string_view texte);

/// "L'huile du 20/03" gives l, huile, du, 20/03.
Mots mots(std::string_view texte);
/// "kg", "l": what stands after a number.
bool est_unite(const std::string& mot);
/// The same joined by single blanks, for patterns on whole words.
std::string phrase(std::string_view texte);

/// "ventes" and "vente" are the same word; "mois" and "moi" are not.
std::string singulier(std::string mot);

/// Words that carry nothing: articles, pronouns, what is left of an elision, "et". Negations are none.
bool est_vide(const std::string& mot);

/// "vingt et un", "une dizaine", "42"; nothing for what is no number. The pattern finds them in a text.
extern const std::string MOTIF_NOMBRE;
std::optional<int> nombre_en_lettres(std::string_view texte);

/// What words of one family begin with: "facture", "facturer" and "facturation" give "factur".
std::string racine(std::string_view mot);

/// As it is heard: "tiket" and "ticket", "payé" and "payer" are the same.
std::string son(std::string_view mot);

/// From 0 to 1, by the longest blocks that two texts have in common.
double similarite(std::string_view a, std::string_view b);

/// The one word of the vocabulary that was meant, or the word itself: nothing is corrected where two are close. Who types fast
/// leaves out, doubles or swaps letters; another consonant makes another word, and a mango is no lack ("mangue", "manque").
std::string corriger(const std::string& mot, const std::set<std::string>& vocabulaire, double seuil = 0.82);

}  // namespace francais

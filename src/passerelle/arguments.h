#pragma once
// Reading what a phone sends, with its kind and its bounds. Whatever is refused names the argument, and nothing was written yet.
//
//     const std::string code = arguments::texte(args, "code", {.requis = true});
//     const double montant = arguments::nombre(args, "montant").value_or(0);

#include "base/erreurs.h"
#include "passerelle/json.h"

#include <optional>

namespace arguments {

/// What is beyond any real quantity or amount, and would spoil the sums of a base for good.
inline constexpr double MAXIMUM = 1e12;

struct Texte {
    bool requis = false;
    std::size_t max = 0;  // characters; 0: no limit
    std::string defaut = {};
};
/// Without the blanks around it.
std::string texte(const Json& args, const char* nom, const Texte& regles = {});
/// Nothing when it is absent or empty.
std::optional<double> nombre(const Json& args, const char* nom, bool requis = false);
/// Of a line; what is no number is none, and refused in words of its own.
double quantite(const Json& ligne);
/// Brought between the bounds.
std::int64_t entier(const Json& args, const char* nom, std::int64_t defaut = 0, std::optional<std::int64_t> min = {},
                    std::optional<std::int64_t> max = {});
bool booleen(const Json& args, const char* nom, bool defaut = false);
/// YYYY-MM-DD, from a moment too.
std::string jour(const Json& args, const char* nom, const std::string& defaut = {});
/// One that is required is written, and holds up whoever else writes: it has its length.
Json liste(const Json& args, const char* nom, bool requise = false);
void exiger_lignes(const Json& lignes, const char* nom = "lignes");
inline constexpr std::size_t LIGNES_MAX = 2000;
/// How many rows from the newest a list of the phone needs: "limite" of them after the first "decalage".
std::int64_t profondeur(const Json& args, std::int64_t defaut = 100, std::int64_t max = 500);

/// As a column or a service takes it: text, number, truth value or null. Refuses a list and an object.
Value valeur(const Json& valeur, const char* nom);

/// One line of a list is at fault: the phone shows which.
ErreurMetier refus_ligne(std::size_t rang, const std::string& champ, const std::string& message);

}  // namespace arguments

#pragma once
// How people read values, in windows, on paper, in messages and in exports alike: amounts have the decimals of the company, a
// narrow blank that no line breaks stands between thousands, and the decimal sign is that of the language.

#include "base/tableau.h"

#include <optional>

namespace affichage {

/// Between thousands, and between an amount and its currency.
inline constexpr const char *FINE = "\u202F", *INSECABLE = "\u00A0";

/// Of the company at work: set when its base opens, and when its settings are saved.
void regler(int decimales, std::string devise);
int decimales();

/// "1 234 567,50", and "1 234 568" where the company has no decimals. Never "-0".
std::string montant(double x);
std::string montant(double x, int decimales);
/// A unit price to be typed: it keeps its cents where amounts have none.
std::string prix(double x);
/// "1 500 FCFA"
std::string argent(double x);
/// A text of the program that names the franc CFA, with the company's own currency: "Prix HT (FCFA)".
std::string en_devise(std::string_view texte);
/// "1 234"
std::string entier(double x);
/// "2,5": as short as it allows, with so many decimals at most.
std::string quantite(double x, int decimales = 3);
/// "37,5 %"
std::string taux(double x, int decimales = 2);
/// How a figure changed: "+12,5 %", "−3,0 %"; from eleven times on "× 231", which people grasp.
std::string evolution(double taux);

/// What a person types where money stands: shops write "5.500" (in English "5,500") for five thousand five hundred, so the
/// sign that is not the decimal one separates thousands. The rest as `lire_saisie`.
std::optional<double> lire_montant(std::string_view texte);

/// Any value of a table; `vide` stands for nothing and for 0 when it is given.
std::string valeur(const Value& valeur, Donnee donnee, std::string_view vide = {});
/// With its currency.
std::string figure(const FigureTableau& figure);

}  // namespace affichage

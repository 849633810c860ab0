#pragma once
// Numbers, read and written without the C locale: GTK may set a decimal comma for the whole process.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// Rounds to `decimales` places on the exact binary value, ties to the even digit: 2.675 gives 2.67.
double arrondi(double x, int decimales = 0);

/// A whole number or a finite number written as programs write them: decimal point, no thousands, blanks
/// around allowed. Nothing when any other character stands in the text.
std::optional<std::int64_t> lire_entier(std::string_view texte);
std::optional<double> lire_reel(std::string_view texte);

/// What a person types, strictly: comma or point, ordinary, no-break and narrow blanks between digits, and after them
/// the units that fields and lists show themselves, "%" and the currency. "1 500,50 FCFA" gives 1500.5; "12 kg" and ""
/// give nothing, so that the caller can say so.
std::optional<double> lire_saisie(std::string_view texte);

/// What a person types, or a displayed amount with its unit, leniently: every character other than digits,
/// ",", "." and "-" is dropped; 0 when the rest is no number. "14 252 F CFA" gives 14252.
double parse_num(std::string_view texte);

/// Fixed notation with a decimal point, as short as the number allows: 5000000, 0.1, -2.5.
std::string nombre_en_texte(double x);
/// Fixed notation with exactly `decimales` places.
std::string nombre_en_texte(double x, int decimales);
/// Digits with zeros before them: "42" on 6 is "000042". More digits than asked stay.
std::string avec_zeros(std::string_view chiffres, std::size_t longueur);
/// A number written as above with `blanc` between its thousands: "-1234567.5" gives "-1 234 567.5".
std::string milliers(std::string_view nombre, std::string_view blanc = " ");

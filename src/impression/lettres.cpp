/*
 * Spells whole numbers in capitals, in French or English, and amounts with their currency. Both
 * languages cut the number into groups of three digits, spell each with centaine or hundred and
 * link the pieces with suivi. Zero is an empty text inside these helpers, so en_francais and
 * en_anglais name it themselves, and add the sign.
 */
#include "impression/lettres.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "utils/langues.h"

#include <cmath>

namespace lettres {

namespace {

constexpr const char* UNITES[] = {"",         "UN",     "DEUX",  "TROIS",    "QUATRE",   "CINQ",    "SIX",
                                  "SEPT",     "HUIT",   "NEUF",  "DIX",      "ONZE",     "DOUZE",   "TREIZE",
                                  "QUATORZE", "QUINZE", "SEIZE", "DIX-SEPT", "DIX-HUIT", "DIX-NEUF"};
// Seventy and ninety repeat the word before them, because French counts on from sixty and from
// eighty.
constexpr const char* DIZAINES[] = {"",          "",         "VINGT",    "TRENTE",       "QUARANTE",
                                    "CINQUANTE", "SOIXANTE", "SOIXANTE", "QUATRE-VINGT", "QUATRE-VINGT"};
constexpr const char* UNITS[] = {"",         "ONE",     "TWO",     "THREE",     "FOUR",     "FIVE",    "SIX",
                                 "SEVEN",    "EIGHT",   "NINE",    "TEN",       "ELEVEN",   "TWELVE",  "THIRTEEN",
                                 "FOURTEEN", "FIFTEEN", "SIXTEEN", "SEVENTEEN", "EIGHTEEN", "NINETEEN"};
constexpr const char* TENS[] = {"", "", "TWENTY", "THIRTY", "FORTY", "FIFTY", "SIXTY", "SEVENTY", "EIGHTY", "NINETY"};

using Absolu = std::uint64_t;

// Puts a space only between two texts that aren't empty, so a group of zeros leaves no gap.
std::string suivi(std::string avant, const std::string& apres) {
    return avant.empty() || apres.empty() ? avant + apres : avant.append(" ").append(apres);
}

// Takes 0 to 999: a larger number would read past UNITES. A hundred alone is "CENT", without "UN".
std::string centaine(Absolu n) {
    if (n >= 100) return suivi(suivi(n < 200 ? "" : UNITES[n / 100], "CENT"), centaine(n % 100));
    if (n < 20) return UNITES[n];
    const std::string dizaine = DIZAINES[n / 10];
    // From 70 on the remainder runs to 19: 75 leaves 15, "SOIXANTE-QUINZE", and 80 leaves 0.
    const Absolu reste = n >= 70 ? n % 20 : n % 10;  // soixante-dix, quatre-vingt-dix
    if (reste == 0) return dizaine;
    // 21 gives "VINGT ET UN" and 71 "SOIXANTE ET ONZE", but 81 "QUATRE-VINGT-UN".
    if (n < 80 && n % 10 == 1) return dizaine + " ET " + UNITES[reste];
    return dizaine + "-" + UNITES[reste];
}

std::string hundred(Absolu n) {
    if (n >= 100) return suivi(UNITS[n / 100] + std::string(" HUNDRED"), hundred(n % 100));
    if (n < 20) return UNITS[n];
    return n % 10 ? std::string(TENS[n / 10]) + "-" + UNITS[n % 10] : TENS[n / 10];
}

std::string francais(Absolu n) {
    // From a thousand milliards on, their number is written like any other.
    const Absolu milliards = n / 1'000'000'000, millions = n / 1'000'000 % 1000, milliers = n / 1000 % 1000;
    std::string texte;
    if (milliards) texte = francais(milliards) + (milliards > 1 ? " MILLIARDS" : " MILLIARD");
    if (millions) texte = suivi(texte, centaine(millions) + (millions > 1 ? " MILLIONS" : " MILLION"));
    // "MILLE" stands without "UN": 1 500 is "MILLE CINQ CENT".
    if (milliers) texte = suivi(texte, milliers > 1 ? centaine(milliers) + " MILLE" : "MILLE");
    return suivi(texte, centaine(n % 1000));
}

std::string anglais(Absolu n) {
    const Absolu billions = n / 1'000'000'000, millions = n / 1'000'000 % 1000, thousands = n / 1000 % 1000;
    std::string texte;
    // Calls itself for large counts: 2 000 milliards become "TWO THOUSAND BILLION".
    if (billions) texte = anglais(billions) + " BILLION";
    if (millions) texte = suivi(texte, hundred(millions) + " MILLION");
    if (thousands) texte = suivi(texte, hundred(thousands) + " THOUSAND");
    return suivi(texte, hundred(n % 1000));
}

Absolu absolu(std::int64_t n) {
    // Subtracts as unsigned, since the smallest int64 has no positive counterpart.
    return n < 0 ? 0 - static_cast<Absolu>(n) : static_cast<Absolu>(n);
}

std::string devise(std::string_view symbole) {
    const std::string grand = majuscules(symbole);
    return grand.empty() || grand == "FCFA" || grand == "XAF" || grand == "CFA" ? a_traduire("FRANCS CFA") : grand;
}

}  // namespace

std::string en_francais(std::int64_t n) {
    return n == 0 ? "ZÉRO" : (n < 0 ? "MOINS " : "") + francais(absolu(n));
}

std::string en_anglais(std::int64_t n) {
    return n == 0 ? "ZERO" : (n < 0 ? "MINUS " : "") + anglais(absolu(n));
}

std::string montant(double montant, std::string_view symbole) {
    constexpr double MAX = 9e18;  // what a whole number holds
    // The clamp comes before the cast, which is undefined out of range; infinities and NaN count
    // as zero.
    const auto entier = static_cast<std::int64_t>(std::isfinite(montant) ? std::clamp(arrondi(montant), -MAX, MAX) : 0);
    const std::string mots = langues::langue_impression() == "en" ? en_anglais(entier) : en_francais(entier);
    return mots + " " + tr_impression(devise(symbole));
}

}  // namespace lettres

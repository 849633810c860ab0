/*
 * Turns a code into the widths of its bars and gaps, starting with a bar. coder picks the
 * symbology: a valid EAN-13 or EAN-8 goes to ean, other printable ASCII to code_128, and both look
 * the widths up in constant tables. They index those tables without checking, so the tests in
 * coder have to run before them.
 */
#include "impression/code_barres.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

bool est_chiffre(char c) {
    return c >= '0' && c <= '9';
}

// EAN ------------------------------------------------------------------------------------------------------------

constexpr std::string_view CHIFFRES[] = {"3211", "2221", "2122", "1411", "1132", "1231", "1114", "1312", "1213", "3112"};
/// Which of the first six digits are written backwards: that tells the one before them.
constexpr std::string_view PARITES[] = {"000000", "001011", "001101", "001110", "010011",
                                        "011001", "011100", "010101", "010110", "011010"};

// The last digit is the check digit and weighs 1; going left from it, weights alternate 3, 1, 3.
// For 96385074 the sum is 27 + 6 + 9 + 8 + 15 + 0 + 21 + 4 = 90, a multiple of 10, so it passes.
bool est_ean(std::string_view code, std::size_t longueur) {
    if (code.size() != longueur || !std::ranges::all_of(code, est_chiffre)) return false;
    int somme = 0;
    for (std::size_t i = 0; i < longueur; ++i) somme += (code[i] - '0') * ((longueur - i) % 2 ? 1 : 3);
    return somme % 10 == 0;
}

// Needs 8 or 13 digits that est_ean has passed. Each digit drawn takes four widths worth 7
// modules, so an EAN-13 comes to 3 + 42 + 5 + 42 + 3 = 95.
std::string ean(std::string_view code) {
    std::string_view parite = PARITES[0];
    // The first of thirteen digits gets no bars of its own: it picks the parity of the six on the
    // left, then leaves the view. Eight digits keep row 0, where nothing is reversed.
    if (code.size() == 13) parite = PARITES[code[0] - '0'], code.remove_prefix(1);
    std::string largeurs = "111";
    for (std::size_t i = 0; i < code.size(); ++i) {
        if (i == code.size() / 2) largeurs += "11111";
        std::string chiffre(CHIFFRES[code[i] - '0']);
        if (i < code.size() / 2 && parite[i] == '1') std::ranges::reverse(chiffre);
        largeurs += chiffre;
    }
    return largeurs + "111";
}

// Code 128 -------------------------------------------------------------------------------------------------------

constexpr std::string_view SYMBOLES[] = {
    "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212", "221213", "221312", "231212",
    "112232", "122132", "122231", "113222", "123122", "123221", "223211", "221132", "221231", "213212", "223112", "312131",
    "311222", "321122", "321221", "312212", "322112", "322211", "212123", "212321", "232121", "111323", "131123", "131321",
    "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331", "132131", "113123", "113321", "133121",
    "313121", "211331", "231131", "213113", "213311", "213131", "311123", "311321", "331121", "312113", "312311", "332111",
    "314111", "221411", "431111", "111224", "111422", "121124", "121421", "141122", "141221", "112214", "112412", "122114",
    "122411", "142112", "142211", "241211", "221114", "413111", "241112", "134111", "111242", "121142", "121241", "114212",
    "124112", "124211", "411212", "421112", "421211", "212141", "214121", "412121", "111143", "111341", "131141", "114113",
    "114311", "411113", "411311", "113141", "114131", "311141", "411131", "211412", "211214", "211232", "2331112"};
constexpr std::size_t VERS_C = 99, VERS_B = 100, DEBUT_B = 104, DEBUT_C = 105, FIN = 106;

/// Characters one by one (set B), or digits by pairs (set C) where there are enough of them to pay for the change.
std::string code_128(std::string_view code) {
    const auto chiffres = [&](std::size_t i) {
        return static_cast<std::size_t>(std::ranges::find_if_not(code.substr(i), est_chiffre) - code.substr(i).begin());
    };
    // Starting in set C costs no extra symbol, so four digits are enough here, and so is a code of
    // just two.
    bool paires = chiffres(0) >= 4 || (code.size() == 2 && chiffres(0) == 2);
    std::vector<std::size_t> valeurs{paires ? DEBUT_C : DEBUT_B};
    for (std::size_t i = 0; i < code.size();) {
        const std::size_t n = chiffres(i);
        // A lone digit or another character ends the pairs. Neither change of set moves i: the
        // next pass writes the character. In set B an odd run first gives one digit away, so
        // "A12345" writes A and 1, then changes to C for 23 and 45.
        if (paires && n < 2) {
            valeurs.push_back(VERS_B), paires = false;
        } else if (!paires && n % 2 == 0 && (n >= 6 || (n >= 4 && i + n == code.size()))) {
            valeurs.push_back(VERS_C), paires = true;
        } else if (paires) {
            valeurs.push_back(static_cast<std::size_t>((code[i] - '0') * 10 + code[i + 1] - '0')), i += 2;
        } else {
            valeurs.push_back(static_cast<std::size_t>(code[i++] - ' '));
        }
    }
    // The start value counts once, then each value is multiplied by its position. "12345" gives
    // 105, 12, 34, 100, 21, so 105 + 12 + 68 + 300 + 84 = 569, and 569 % 103 = 54.
    std::size_t controle = valeurs[0];
    for (std::size_t i = 1; i < valeurs.size(); ++i) controle += i * valeurs[i];
    valeurs.insert(valeurs.end(), {controle % 103, FIN});
    std::string largeurs;
    for (const std::size_t valeur : valeurs) largeurs += SYMBOLES[valeur];
    return largeurs;
}

}  // namespace

int CodeBarres::modules() const {
    return std::accumulate(largeurs.begin(), largeurs.end(), 0, [](int n, char c) { return n + c - '0'; });
}

std::optional<CodeBarres> CodeBarres::coder(std::string_view code, std::string_view type) {
    if (code.empty()) return {};
    if ((type == "EAN13" && est_ean(code, 13)) || (type == "EAN8" && est_ean(code, 8))) return CodeBarres{ean(code)};
    if (!std::ranges::all_of(code, [](char c) { return c >= ' ' && c < 127; })) return {};
    return CodeBarres{code_128(code)};
}

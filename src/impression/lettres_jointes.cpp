#include "impression/lettres_jointes.h"

#include "utils/sens_lecture.h"

#include <algorithm>
#include <array>

namespace {

constexpr char32_t PREMIERE = 0x621, DERNIERE = 0x64A, TRAIT = 0x640, LAM = 0x644;

/// A letter stands alone, ends a word, begins it or lies within: Unicode has these shapes side by side.
struct Lettre {
    char32_t seule = 0;
    int formes = 0;  // 1: it joins nothing; 2: what comes before it; 4: both sides
};
constexpr auto LETTRES = [] {
    std::array<Lettre, DERNIERE - PREMIERE + 1> toutes{};
    char32_t forme = 0xFE80;
    std::size_t i = 0;
    for (const char formes : std::string_view("122224242444442222444444440000004444444224")) {
        if (formes != '0') toutes[i] = {forme, formes - '0'};
        forme += static_cast<char32_t>(formes - '0');
        ++i;
    }
    toutes[TRAIT - PREMIERE] = {TRAIT, 4};
    return toutes;
}();

Lettre lettre(char32_t c) {
    return c >= PREMIERE && c <= DERNIERE ? LETTRES[c - PREMIERE] : Lettre{};
}

/// Vowels are left out, as most write: they would need places of their own above the letters.
bool est_une_voyelle(char32_t c) {
    return (c >= 0x64B && c <= 0x65F) || c == 0x670;
}

std::u32string joindre(std::u32string texte) {
    std::erase_if(texte, est_une_voyelle);
    std::u32string jointes;
    for (std::size_t i = 0; i < texte.size(); ++i) {
        const Lettre l = lettre(texte[i]);
        const char32_t suivante = i + 1 < texte.size() ? texte[i + 1] : 0;
        const bool avant = l.formes > 1 && i > 0 && lettre(texte[i - 1]).formes == 4;
        // These two are always written as one.
        static constexpr std::u32string_view ALEFS = U"آأإا";
        if (const auto alef = ALEFS.find(suivante); texte[i] == LAM && alef != ALEFS.npos) {
            jointes += 0xFEF5 + 2 * static_cast<char32_t>(alef) + avant;
            ++i;
        } else if (l.formes == 0 || texte[i] == TRAIT) {
            jointes += texte[i];
        } else {
            const bool apres = l.formes == 4 && lettre(suivante).formes > 1;
            jointes += l.seule + (apres ? 2 : 0) + avant;
        }
    }
    return jointes;
}

/// From its end to its beginning, but for what is read from left to right within.
std::u32string a_rebours(std::u32string_view texte) {
    static constexpr std::u32string_view PAIRES = U"()[]{}<>«»‹›";
    std::u32string rendu;
    for (std::size_t i = 0; i < texte.size();) {
        const std::size_t fin = std::max(sens_lecture::fin_de_gauche(texte, i), i + 1);
        std::u32string morceau(texte.substr(i, fin - i));
        if (const auto signe = PAIRES.find(morceau[0]); fin == i + 1 && signe != PAIRES.npos) morceau[0] = PAIRES[signe ^ 1];
        rendu.insert(0, morceau);
        i = fin;
    }
    return rendu;
}

}  // namespace

std::u32string lettres_jointes(std::u32string_view ligne) {
    const auto de_droite = [](char32_t c) { return sens_lecture::sens(c) == sens_lecture::DE_DROITE; };
    if (std::ranges::none_of(ligne, de_droite)) return std::u32string(ligne);
    const std::u32string texte = joindre(std::u32string(ligne));
    if (de_droite(*std::ranges::find_if(texte, [](char32_t c) { return sens_lecture::sens(c) != sens_lecture::SANS; })))
        return a_rebours(texte);

    std::u32string rendu;
    for (std::size_t i = 0; i < texte.size();) {
        if (!de_droite(texte[i])) {
            rendu += texte[i++];
            continue;
        }
        std::size_t fin = i + 1;
        const auto reste = [&](char32_t c) { return (c >= '0' && c <= '9') || sens_lecture::sens(c) != sens_lecture::DE_GAUCHE; };
        for (std::size_t j = fin; j < texte.size() && reste(texte[j]); ++j)
            if (de_droite(texte[j])) fin = j + 1;
        rendu += a_rebours(std::u32string_view(texte).substr(i, fin - i));
        i = fin;
    }
    return rendu;
}

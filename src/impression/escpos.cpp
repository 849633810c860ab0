#include "impression/escpos.h"

#include "base/textes.h"

#include <utf8proc.h>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace escpos {

namespace {

// The commands, as their makers name them.
constexpr std::string_view INITIALISER = "\x1B@", PAGE = "\x1Bt",
                           GRAS =
                               "\x1B"
                               "E",
                           TAILLE = "\x1D!",
                           CADRAGE =
                               "\x1B"
                               "a";
constexpr std::string_view TIROIR("\x1Bp\x00\x19\xFA", 5), COUPER("\x1DVB\x03", 4);
constexpr char A_GAUCHE = 0, AU_CENTRE = 1;
constexpr char NORMALE = 0x00, HAUTE = 0x01, DOUBLE = 0x11;
constexpr double INTERLIGNE = 11.3;  // points of the height of one line

constexpr std::u32string_view CP850 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗"
    U"¾¶§÷¸°¨·¹³²■\u00A0";
constexpr std::u32string_view CP858 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈ€ÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗"
    U"¾¶§÷¸°¨·¹³²■\u00A0";
constexpr std::u32string_view CP437 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡"
    U"÷≈°∙·√ⁿ²■\u00A0";
constexpr std::u32string_view CP1252(
    U"€\0‚ƒ„…†‡ˆ‰Š‹Œ\0Ž\0\0‘’“”•–—˜™š›œ\0žŸ\u00A0¡¢£¤¥¦§¨©ª«¬\u00AD®¯°±²³´µ¶·¸¹º»¼½¾¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖ×ØÙÚÛÜÝÞßàáâãäåæçèéêë"
    U"ìíîïðñòóôõö÷øùúûüýþÿ",
    128);
static_assert(CP850.size() == 128 && CP858.size() == 128 && CP437.size() == 128);

std::string transformer(std::string_view texte, int options) {
    utf8proc_uint8_t* resultat = nullptr;
    const auto taille =
        utf8proc_map(reinterpret_cast<const utf8proc_uint8_t*>(texte.data()), static_cast<utf8proc_ssize_t>(texte.size()),
                     &resultat, static_cast<utf8proc_option_t>(options));
    if (taille < 0) return std::string(texte);  // damaged: it goes on as it is
    const std::string transforme(reinterpret_cast<char*>(resultat), static_cast<std::size_t>(taille));
    std::free(resultat);
    return transforme;
}

/// Composed, and without the characters that no printer has but every text holds. Its length is that on paper.
std::u32string simplifier(std::string_view texte) {
    std::u32string simple;
    for (const char32_t c : en_points(transformer(texte, UTF8PROC_STABLE | UTF8PROC_COMPOSE))) switch (c) {
            case U'—':
            case U'–':
            case U'\u2011':
            case U'−':
            case U'·': simple += U'-'; break;
            case U'‘':
            case U'’': simple += U'\''; break;
            case U'“':
            case U'”': simple += U'"'; break;
            case U'…': simple += U"..."; break;
            case U'\u00A0':
            case U'\u202F':
            case U'\u2009':
            case U'\t': simple += U' '; break;
            case U'→': simple += U"->"; break;
            case U'•': simple += U'*'; break;
            case U'×': simple += U'x'; break;
            case U'œ': simple += U"oe"; break;
            case U'Œ': simple += U"OE"; break;
            default: simple += c;
        }
    return simple;
}

const PageCodes& page(std::string_view nom) {
    for (const PageCodes& p : PAGES_CODES)
        if (p.nom == nom) return p;
    return PAGES_CODES.front();
}

/// 0 when the page lacks it.
char coder(char32_t c, const PageCodes& page) {
    if (c < 128) return static_cast<char>(c);
    const auto i = page.hauts.find(c);
    return i == std::u32string_view::npos ? '\0' : static_cast<char>(128 + i);
}

std::string encoder(std::u32string_view texte, const PageCodes& page) {
    std::string octets;
    for (const char32_t c : texte) {
        if (const char code = coder(c, page)) {
            octets += code;
            continue;
        }
        const auto categorie = utf8proc_category(static_cast<utf8proc_int32_t>(c));
        if (categorie == UTF8PROC_CATEGORY_MN) continue;
        std::string nu;
        for (const char32_t d :
             en_points(transformer(en_utf8(std::u32string_view(&c, 1)),
                                   UTF8PROC_STABLE | UTF8PROC_DECOMPOSE | UTF8PROC_COMPAT | UTF8PROC_STRIPMARK))) {
            const char code = coder(d, page);
            nu += code ? code : '?';
        }
        // "ɓ" is printed as "b".
        if (const std::string simple = plier(en_utf8(std::u32string_view(&c, 1))); nu == "?" && simple.size() == 1)
            nu = categorie == UTF8PROC_CATEGORY_LU ? majuscules(simple) : simple;
        octets += nu.empty() ? "?" : nu;
    }
    return octets;
}

using Lignes = std::vector<std::u32string>;

std::u32string_view sans_fin(std::u32string_view texte) {
    return texte.substr(0, texte.find_last_not_of(U' ') + 1);
}
std::size_t retrait(std::u32string_view texte) {
    return std::min(texte.find_first_not_of(U' '), texte.size());
}

/// Words in lines of this width; a longer word is broken.
Lignes couper(std::u32string_view texte, std::size_t largeur) {
    largeur = std::max<std::size_t>(largeur, 1);
    Lignes lignes;
    std::u32string ligne;
    const auto finir = [&] { lignes.push_back(std::exchange(ligne, {})); };
    while (!(texte = texte.substr(retrait(texte))).empty()) {
        std::u32string_view mot = texte.substr(0, texte.find(U' '));
        texte.remove_prefix(mot.size());
        for (; mot.size() > largeur; mot.remove_prefix(largeur)) {
            if (!ligne.empty()) finir();
            lignes.emplace_back(mot.substr(0, largeur));
        }
        if (!ligne.empty() && ligne.size() + 1 + mot.size() > largeur) finir();
        if (!ligne.empty()) ligne += U' ';
        ligne += mot;
    }
    if (!ligne.empty() || lignes.empty()) finir();
    return lignes;
}

std::u32string a_droite(std::u32string gauche, std::u32string_view droite, std::size_t largeur) {
    gauche.resize(largeur - droite.size(), U' ');
    return gauche.append(droite);
}

/// Each line keeps the indent of the text.
Lignes avec_retrait(std::u32string_view texte, std::size_t largeur) {
    const std::u32string marge(std::min(retrait(texte), largeur - 1), U' ');
    Lignes lignes = couper(texte, largeur - marge.size());
    for (auto& ligne : lignes) ligne = marge + ligne;
    return lignes;
}

/// A label, wrapped when it is long, and a value that ends its last line at the last column.
Lignes paire(std::u32string_view gauche, std::u32string_view droite, std::size_t largeur) {
    gauche = sans_fin(gauche);
    droite = sans_fin(droite).substr(retrait(sans_fin(droite)));
    if (droite.empty()) return couper(gauche, largeur);
    if (gauche.size() + 1 + droite.size() <= largeur) return {a_droite(std::u32string(gauche), droite, largeur)};
    constexpr std::size_t MINIMUM = 8;
    if (droite.size() + 1 + MINIMUM > largeur) {
        Lignes lignes = couper(gauche, largeur);
        lignes.push_back(a_droite({}, droite.substr(droite.size() - std::min(droite.size(), largeur)), largeur));
        return lignes;
    }
    const std::size_t place = largeur - droite.size() - 1;
    Lignes lignes = avec_retrait(gauche, place);
    lignes.back() = a_droite(lignes.back(), droite, largeur);
    return lignes;
}

}  // namespace

const std::vector<PageCodes> PAGES_CODES = {
    {"CP850", 2, CP850}, {"CP858", 19, CP858}, {"CP437", 0, CP437}, {"CP1252", 16, CP1252}};

std::string encoder(std::string_view texte, std::string_view page_codes) {
    return encoder(simplifier(texte), page(page_codes));
}

std::string impulsion_tiroir() {
    return std::string(INITIALISER).append(TIROIR);
}

std::string rendre(const Rouleau& rouleau, const Papier& papier) {
    const PageCodes& codes = page(papier.page_codes);
    const auto colonnes = static_cast<std::size_t>(papier.colonnes);
    std::string octets(INITIALISER);
    octets.append(PAGE) += codes.numero;
    const auto regler = [&](char cadrage, bool gras, char taille) {
        octets.append(CADRAGE) += cadrage;
        octets.append(GRAS) += static_cast<char>(gras);
        octets.append(TAILLE) += taille;
    };
    for (const LigneRouleau& ligne : rouleau) {
        if (ligne.genre == LigneRouleau::ESPACE) {
            octets.append(TAILLE) += NORMALE;
            octets.append(static_cast<std::size_t>(std::max(0.0, std::nearbyint(ligne.corps / INTERLIGNE))), '\n');
            continue;
        }
        if (ligne.genre == LigneRouleau::TRAIT) {
            regler(A_GAUCHE, false, NORMALE);
            octets.append(colonnes, '-') += '\n';
            continue;
        }
        const std::u32string texte = simplifier(ligne.texte);
        const bool large = ligne.genre != LigneRouleau::PAIRE && ligne.corps >= 13 &&
                           sans_fin(texte).substr(retrait(sans_fin(texte))).size() <= colonnes / 2;
        regler(ligne.genre == LigneRouleau::CENTRE ? AU_CENTRE : A_GAUCHE, ligne.police != charte_impression::F,
               large               ? DOUBLE
               : ligne.corps >= 11 ? HAUTE
                                   : NORMALE);
        const std::size_t largeur = large ? colonnes / 2 : colonnes;
        for (const auto& l : ligne.genre == LigneRouleau::PAIRE    ? paire(texte, simplifier(ligne.droite), largeur)
                             : ligne.genre == LigneRouleau::CENTRE ? couper(texte, largeur)
                                                                   : avec_retrait(texte, largeur))
            octets.append(encoder(l, codes)) += '\n';
    }
    regler(A_GAUCHE, false, NORMALE);
    return papier.couper ? octets.append(COUPER) : octets.append("\n\n\n\n");
}

}  // namespace escpos

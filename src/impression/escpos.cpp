/*
 * Turns a receipt, or a single text, into the bytes of an ESC/POS printer. rendre takes each line
 * through the same steps: simplifier reduces it to plain characters, couper, avec_retrait or paire
 * break it to the width of the paper, and ecrire encodes it in the printer's code page. A line
 * that this page can't express goes to montrer as a picture, when a drawing function is given.
 * Simplifying has to come first, because it changes the number of characters and all widths are
 * counted on its result.
 */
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
// The lengths are given because a string_view made from a bare literal stops at the first zero
// byte: TIROIR would keep two of its five bytes.
constexpr std::string_view TIROIR("\x1Bp\x00\x19\xFA", 5), COUPER("\x1DVB\x03", 4), PHOTO = "\x1Dv0";
constexpr char A_GAUCHE = 0, AU_CENTRE = 1;
// HAUTE doubles the height alone and leaves the number of columns; DOUBLE doubles the width too,
// so rendre halves the columns for it.
constexpr char NORMALE = 0x00, HAUTE = 0x01, DOUBLE = 0x11;
constexpr double INTERLIGNE = 11.3;  // points of the height of one line

// The upper half of each code page, in order: the character at index i is byte 128 + i. One
// character added or lost would shift all that follow.
constexpr std::u32string_view CP850 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗"
    U"¾¶§÷¸°¨·¹³²■\u00A0";
constexpr std::u32string_view CP858 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈ€ÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗"
    U"¾¶§÷¸°¨·¹³²■\u00A0";
constexpr std::u32string_view CP437 =
    U"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡"
    U"÷≈°∙·√ⁿ²■\u00A0";
// The zeros hold the places of bytes without a character. Because of them the length is given by
// hand, as the literal would otherwise end at the first.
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
    // utf8proc allocates the result with malloc, so it goes back through free, after the copy.
    std::free(resultat);
    return transforme;
}

/// Composed, and without the characters that no printer has but every text holds. Its length is that on paper.
std::u32string simplifier(std::string_view texte) {
    std::u32string simple;
    // Composing joins a letter and its separate accent into the one character that the code pages
    // hold. Some characters become two or three, as "…" becomes "...", and control characters
    // other than tabs and line ends are dropped.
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
            case U'\t':
            case U'\n':
            case U'\r': simple += U' '; break;
            case U'→': simple += U"->"; break;
            case U'•': simple += U'*'; break;
            case U'×': simple += U'x'; break;
            case U'œ': simple += U"oe"; break;
            case U'Œ': simple += U"OE"; break;
            default:
                if (c >= U' ' && c != U'\x7F') simple += c;  // a name is no command: one of them opens the drawer
        }
    return simple;
}

// An unknown name gives the first page of the table.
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

/// A letter that the page lacks without its accents, as "b" for "ɓ", else "?".
std::string approcher(char32_t c, const PageCodes& page) {
    const auto categorie = utf8proc_category(static_cast<utf8proc_int32_t>(c));
    // An accent that composing could not join to a letter disappears without a trace.
    if (categorie == UTF8PROC_CATEGORY_MN) return {};
    const std::string lettre = en_utf8(std::u32string_view(&c, 1));
    std::string nu;
    // The compatible decomposition may give several characters, each coded by itself: "™" becomes
    // "TM".
    for (const char32_t d :
         en_points(transformer(lettre, UTF8PROC_STABLE | UTF8PROC_DECOMPOSE | UTF8PROC_COMPAT | UTF8PROC_STRIPMARK))) {
        const char code = coder(d, page);
        nu += code ? code : '?';
    }
    // Letters such as "ɓ" have no decomposition, so plier is tried when only "?" came out. The
    // capital is then restored by the category of the letter.
    if (const std::string simple = plier(lettre); nu == "?" && simple.size() == 1)
        return categorie == UTF8PROC_CATEGORY_LU ? majuscules(simple) : simple;
    return nu.empty() ? "?" : nu;
}

std::string encoder(std::u32string_view texte, const PageCodes& page) {
    std::string octets;
    for (const char32_t c : texte)
        if (const char code = coder(c, page))
            octets += code;
        else
            octets += approcher(c, page);
    return octets;
}

// True when encoding adds no "?". Lost accents don't count, and a "?" of the text itself has its
// code.
bool se_lira(std::u32string_view texte, const PageCodes& page) {
    return std::ranges::none_of(texte,
                                [&](char32_t c) { return !coder(c, page) && approcher(c, page).find('?') != std::string::npos; });
}

/// What ends at the last column stands apart.
struct Ligne {
    std::u32string gauche, droite = {};
};
using Lignes = std::vector<Ligne>;

// In a text of blanks the search gives npos, and npos + 1 wraps to 0: the result is empty.
std::u32string_view sans_fin(std::u32string_view texte) {
    return texte.substr(0, texte.find_last_not_of(U' ') + 1);
}
// A text of blanks is indent to its end, so cutting it off leaves nothing, which ends the loop of
// couper.
std::size_t retrait(std::u32string_view texte) {
    return std::min(texte.find_first_not_of(U' '), texte.size());
}
std::u32string_view sans_bords(std::u32string_view texte) {
    return sans_fin(texte).substr(retrait(sans_fin(texte)));
}

/// The columns that a letter takes: two for a Chinese one, none for an accent of its own.
std::size_t place(char32_t c) {
    return c < 0x300 ? 1 : static_cast<std::size_t>(utf8proc_charwidth(static_cast<utf8proc_int32_t>(c)));
}
std::size_t place(std::u32string_view texte) {
    std::size_t colonnes = 0;
    for (const char32_t c : texte) colonnes += place(c);
    return colonnes;
}
/// The letters that fit into a width, one at least.
std::size_t qui_tiennent(std::u32string_view texte, std::size_t largeur) {
    std::size_t n = 0;
    for (std::size_t colonnes = 0; n < texte.size() && (colonnes += place(texte[n])) <= largeur;) ++n;
    // At least one, even for a letter of two columns in a width of one, or couper would never get
    // on.
    return std::max<std::size_t>(n, 1);
}

/// The first word: "50 000" is one.
std::u32string_view premier_mot(std::u32string_view texte) {
    const auto chiffre = [&](std::size_t i) { return i < texte.size() && texte[i] >= U'0' && texte[i] <= U'9'; };
    std::size_t fin = texte.find(U' ');
    // A space belongs to a number when a digit precedes it and exactly three follow. "1 250 000 F"
    // gives "1 250 000", while "12 5000" is cut after "12".
    while (fin != texte.npos && fin > 0 && chiffre(fin - 1) && chiffre(fin + 1) && chiffre(fin + 2) && chiffre(fin + 3) &&
           !chiffre(fin + 4))
        fin = texte.find(U' ', fin + 1);
    return texte.substr(0, fin);
}

/// Words in lines of this width; a longer word is broken.
Lignes couper(std::u32string_view texte, std::size_t largeur) {
    largeur = std::max<std::size_t>(largeur, 1);
    Lignes lignes;
    std::u32string ligne;
    const auto finir = [&] { lignes.push_back({std::exchange(ligne, {})}); };
    while (!(texte = texte.substr(retrait(texte))).empty()) {
        std::u32string_view mot = premier_mot(texte);
        texte.remove_prefix(mot.size());
        // Pieces of an overlong word fill whole lines, and its end joins the normal flow. In a
        // width of 5, "ab cdefghijk l" gives "ab", "cdefg", "hijk" and "l".
        while (place(mot) > largeur && mot.size() > 1) {
            if (!ligne.empty()) finir();
            const std::size_t debut = qui_tiennent(mot, largeur);
            lignes.push_back({std::u32string(mot.substr(0, debut))});
            mot.remove_prefix(debut);
        }
        if (!ligne.empty() && place(ligne) + 1 + place(mot) > largeur) finir();
        if (!ligne.empty()) ligne += U' ';
        ligne += mot;
    }
    // An empty text gives one empty line, so the result is never empty and paire may use back().
    if (!ligne.empty() || lignes.empty()) finir();
    return lignes;
}

/// Each line keeps the indent of the text.
Lignes avec_retrait(std::u32string_view texte, std::size_t largeur) {
    // The indent leaves at least one column for the text, so the width must not be zero. "  abc
    // def" in 6 columns gives "  abc" and "  def".
    const std::u32string marge(std::min(retrait(texte), largeur - 1), U' ');
    Lignes lignes = couper(texte, largeur - marge.size());
    for (auto& ligne : lignes) ligne.gauche = marge + ligne.gauche;
    return lignes;
}

/// A label, wrapped when it is long, and a value that ends its last line at the last column.
Lignes paire(std::u32string_view gauche, std::u32string_view droite, std::size_t largeur) {
    gauche = sans_fin(gauche);
    droite = sans_bords(droite);
    // Without a value this is a plain label. A value wider than the paper loses its beginning,
    // below, so its last characters are the ones kept.
    if (droite.empty()) return couper(gauche, largeur);
    while (place(droite) > largeur) droite.remove_prefix(1);
    // The fewest columns a label may be squeezed into. Of 32 columns, a value of 23 leaves just 8
    // and the label wraps beside it; a value of 24 goes on a line of its own, under a label of
    // full width.
    constexpr std::size_t MINIMUM = 8;
    Lignes lignes;
    if (place(gauche) + 1 + place(droite) <= largeur) {
        lignes = {{std::u32string(gauche)}};
    } else if (place(droite) + 1 + MINIMUM > largeur) {
        lignes = couper(gauche, largeur);
        lignes.emplace_back();
    } else {
        lignes = avec_retrait(gauche, largeur - place(droite) - 1);
    }
    lignes.back().droite = droite;
    return lignes;
}

std::string ecrire(const Ligne& ligne, std::size_t largeur, const PageCodes& codes) {
    std::string octets = encoder(ligne.gauche, codes);
    // The subtraction is unsigned, so both sides together must not exceed the width; paire sees to
    // that. In 32 columns, 5 and 6 leave 21 spaces.
    if (!ligne.droite.empty()) octets.append(largeur - place(ligne.gauche) - place(ligne.droite), ' ');
    return octets.append(encoder(ligne.droite, codes)) += '\n';
}

/// The printer widens and heightens the dots of a picture as it does those of its letters.
std::string montrer(const Ligne& ligne, std::size_t largeur, bool centre, bool gras, char taille, const Dessinateur& dessiner) {
    constexpr std::size_t COLONNE = 12, HAUTEUR = 30;  // the dots of its usual letters, from line to line
    // Rounded up to whole bytes: 21 columns are 252 dots and take 32 bytes.
    const std::size_t octets = (largeur * COLONNE + 7) / 8;
    std::string image(PHOTO);
    image += taille == DOUBLE ? 3 : taille == HAUTE ? 2 : 0;
    // Width in bytes, then height in dots, each with its low byte first. The printer takes the
    // next octets * HAUTEUR bytes as dots, so dessiner has to return exactly that many; with
    // fewer, the text that follows would be swallowed.
    for (const std::size_t n : {octets, HAUTEUR}) image.append({static_cast<char>(n % 256), static_cast<char>(n / 256)});
    return image + dessiner({.gauche = en_utf8(sans_bords(ligne.gauche)),
                             .droite = en_utf8(ligne.droite),
                             .retrait = retrait(ligne.gauche) * COLONNE,
                             .largeur = largeur * COLONNE,
                             .hauteur = HAUTEUR,
                             .octets = octets,
                             .centre = centre,
                             .gras = gras});
}

}  // namespace

// Name, number for the PAGE command, upper half. The first entry also serves for unknown names, so
// the order matters.
const std::vector<PageCodes> PAGES_CODES = {
    {"CP850", 2, CP850}, {"CP858", 19, CP858}, {"CP437", 0, CP437}, {"CP1252", 16, CP1252}};

std::string encoder(std::string_view texte, std::string_view page_codes) {
    return encoder(simplifier(texte), page(page_codes));
}

std::string impulsion_tiroir() {
    return std::string(INITIALISER).append(TIROIR);
}

std::string rendre(const Rouleau& rouleau, const Papier& papier, const Dessinateur& dessiner) {
    const PageCodes& codes = page(papier.page_codes);
    const auto colonnes = static_cast<std::size_t>(papier.colonnes);
    std::string octets(INITIALISER);
    octets.append(PAGE) += codes.numero;
    // All three settings are sent each time, so no line inherits the style of the one before.
    const auto regler = [&](char cadrage, bool gras, char taille) {
        octets.append(CADRAGE) += cadrage;
        octets.append(GRAS) += static_cast<char>(gras);
        octets.append(TAILLE) += taille;
    };
    for (const LigneRouleau& ligne : rouleau) {
        if (ligne.genre == LigneRouleau::ESPACE) {
            // The size goes back to normal first, as a line feed is as high as the letters. A
            // space of 20 points gives 20 / 11.3, rounded to 2 lines; one of 5 points gives none.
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
        const bool centre = ligne.genre == LigneRouleau::CENTRE, gras = ligne.police != charte_impression::F;
        // Double width only for a text that fits on one line of half the columns: on 32 columns 16
        // pass, and 18 are printed at double height instead. Pairs stay out, to keep the full
        // width for their two sides.
        const bool large = ligne.genre != LigneRouleau::PAIRE && ligne.corps >= 13 && place(sans_bords(texte)) <= colonnes / 2;
        const char taille = large ? DOUBLE : ligne.corps >= 11 ? HAUTE : NORMALE;
        const std::size_t largeur = large ? colonnes / 2 : colonnes;
        regler(centre ? AU_CENTRE : A_GAUCHE, gras, taille);
        // One line of the receipt may become several, and each is judged by itself: only those
        // with a character that would print as "?" are drawn, and none when dessiner is empty.
        for (const Ligne& l : ligne.genre == LigneRouleau::PAIRE ? paire(texte, simplifier(ligne.droite), largeur)
                              : centre                           ? couper(texte, largeur)
                                                                 : avec_retrait(texte, largeur))
            octets += dessiner && !(se_lira(l.gauche, codes) && se_lira(l.droite, codes))
                          ? montrer(l, largeur, centre, gras, taille, dessiner)
                          : ecrire(l, largeur, codes);
    }
    // Back to the plain style, so that nothing printed next is centred, bold or enlarged. Where
    // the paper is not cut, four line feeds move it on.
    regler(A_GAUCHE, false, NORMALE);
    return papier.couper ? octets.append(COUPER) : octets.append("\n\n\n\n");
}

}  // namespace escpos

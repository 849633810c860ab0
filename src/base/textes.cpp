/*
 * Handles UTF-8 text, decoding characters with utf8proc and taking shortcuts for ASCII. Trimming
 * and taking the first characters give views into the caller's text, which must outlive them;
 * changing letters, splitting and joining build new strings. Folding removes case and accents, and
 * the dictionary order falls back on it once it meets a character outside ASCII. Search words,
 * line words and replacement are built on the trimming, splitting and joining functions.
 */
#include "base/textes.h"

#include <utf8proc.h>
#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

namespace {

constexpr char32_t INCONNU = 0xFFFD;

/// Reads one character and moves past it; a damaged byte counts as one character.
char32_t suivant(std::string_view& texte) {
    utf8proc_int32_t point;
    const auto n = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(texte.data()),
                                    static_cast<utf8proc_ssize_t>(texte.size()), &point);
    // An error moves on by one byte, so that loops over damaged text still end. The text must not
    // be empty, since a byte is removed even when nothing was read.
    texte.remove_prefix(n > 0 ? static_cast<std::size_t>(n) : 1);
    return n > 0 ? static_cast<char32_t>(point) : INCONNU;
}

void ajouter(std::string& texte, char32_t point) {
    // A code point takes four bytes at most in UTF-8.
    utf8proc_uint8_t octets[4];
    const auto n = utf8proc_encode_char(static_cast<utf8proc_int32_t>(point), octets);
    texte.append(reinterpret_cast<char*>(octets), static_cast<std::size_t>(n));
}

/// Changes the letters of one case into the other; `a` is the first one to change. Most are ASCII, and quick.
template <typename Fonction>
std::string changer_casse(std::string_view texte, char a, Fonction fonction) {
    std::string resultat;
    resultat.reserve(texte.size());
    while (!texte.empty()) {
        const char c = texte.front();
        if (static_cast<unsigned char>(c) >= 0x80) {
            // `suivant` also removes the character from `texte`, hence no `remove_prefix` on this
            // path.
            ajouter(resultat, static_cast<char32_t>(fonction(static_cast<utf8proc_int32_t>(suivant(texte)))));
            continue;
        }
        // ASCII letters of both cases differ by the bit 0x20 alone: 'A' is 0x41 and 'a' is 0x61,
        // so the same flip serves both ways.
        resultat += c >= a && c <= a + 25 ? static_cast<char>(c ^ 0x20) : c;
        texte.remove_prefix(1);
    }
    return resultat;
}

}  // namespace

std::size_t longueur_blanc(std::string_view texte) {
    if (texte.empty()) return 0;
    if (texte[0] == ' ' || (texte[0] >= '\t' && texte[0] <= '\r')) return 1;
    if (static_cast<unsigned char>(texte[0]) < 0x80) return 0;
    std::string_view reste = texte;
    const char32_t c = suivant(reste);
    const bool blanc = c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 ||
                       c == 0x202F || c == 0x205F || c == 0x3000;
    // What `suivant` consumed is the length of the blank: 2 for a no-break space, written C2 A0.
    return blanc ? texte.size() - reste.size() : 0;
}

std::string_view rogner(std::string_view texte) {
    while (const std::size_t n = longueur_blanc(texte)) texte.remove_prefix(n);
    while (!texte.empty()) {
        // Blanks are recognised from their first byte, so this goes back over continuation bytes
        // (10xxxxxx) to where the last character begins.
        std::size_t debut = texte.size() - 1;
        while (debut > 0 && (texte[debut] & 0xC0) == 0x80) --debut;
        if (!longueur_blanc(texte.substr(debut))) break;
        texte.remove_suffix(texte.size() - debut);
    }
    return texte;
}

std::size_t nb_caracteres(std::string_view texte) {
    // Counts the bytes that are not continuation bytes: "été" has five bytes and gives 3. In
    // damaged text a stray continuation byte counts for nothing here, while `en_points` gives a
    // character for it.
    return static_cast<std::size_t>(std::count_if(texte.begin(), texte.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

std::string_view premiers_caracteres(std::string_view texte, std::size_t n) {
    std::string_view reste = texte;
    while (n-- > 0 && !reste.empty()) suivant(reste);
    // The cut falls between two characters, never inside one.
    return texte.substr(0, texte.size() - reste.size());
}

std::u32string en_points(std::string_view texte) {
    std::u32string points;
    points.reserve(texte.size());
    while (!texte.empty()) points += suivant(texte);
    return points;
}

std::string en_utf8(std::u32string_view points) {
    std::string texte;
    for (const char32_t point : points) ajouter(texte, point);
    return texte;
}

std::string minuscules(std::string_view texte) {
    return changer_casse(texte, 'A', utf8proc_tolower);
}

std::string majuscules(std::string_view texte) {
    return changer_casse(texte, 'a', utf8proc_toupper);
}

// Folds through utf8proc: characters are decomposed, their marks dropped and their case folded. It
// is the slow way, which `plier` avoids for ASCII and for most letters of two bytes.
static std::string plier_tout(std::string_view texte) {
    utf8proc_uint8_t* plie = nullptr;
    const auto n =
        utf8proc_map(reinterpret_cast<const utf8proc_uint8_t*>(texte.data()), static_cast<utf8proc_ssize_t>(texte.size()), &plie,
                     static_cast<utf8proc_option_t>(UTF8PROC_STABLE | UTF8PROC_COMPAT | UTF8PROC_DECOMPOSE | UTF8PROC_CASEFOLD |
                                                    UTF8PROC_STRIPMARK));
    // utf8proc allocates the result with `malloc`, so it must go back through `free`, which
    // accepts null after a failure.
    const std::unique_ptr<utf8proc_uint8_t, decltype(&std::free)> gardien(plie, std::free);
    // A negative length means an error, such as invalid UTF-8. The text is then only put in lower
    // case: its accents stay and damaged bytes become U+FFFD.
    return n < 0 ? minuscules(texte) : std::string(reinterpret_cast<char*>(plie), static_cast<std::size_t>(n));
}

std::string plier(std::string_view texte) {
    // What letters of two bytes fold to; those of French among them, asked a million times by one search.
    static const auto LATINES = [] {
        // Two bytes of UTF-8 reach up to U+07FF, so the code point itself is the index. Entries
        // below 0x80 stay empty and are not read, since ASCII is folded apart.
        std::array<std::string, 0x800> plies;
        for (char32_t c = 0x80; c < plies.size(); ++c) plies[c] = plier_tout(en_utf8({&c, 1}));
        // Unicode does not decompose these ligatures, so their spelling is set by hand, after the
        // loop that would overwrite it.
        plies[U'œ'] = plies[U'Œ'] = "oe";
        plies[U'æ'] = plies[U'Æ'] = "ae";
        // African letters that many keyboards lack.
        for (const auto& [lettre, base] : {std::pair{U'ɓ', "b"},
                                           {U'Ɓ', "b"},
                                           {U'ɗ', "d"},
                                           {U'Ɗ', "d"},
                                           {U'ƙ', "k"},
                                           {U'Ƙ', "k"},
                                           {U'ƴ', "y"},
                                           {U'Ƴ', "y"},
                                           {U'ɛ', "e"},
                                           {U'Ɛ', "e"},
                                           {U'ɔ', "o"},
                                           {U'Ɔ', "o"},
                                           {U'ŋ', "n"},
                                           {U'Ŋ', "n"},
                                           {U'ɲ', "n"},
                                           {U'Ɲ', "n"}})
            plies[lettre] = base;
        return plies;
    }();
    std::string plie;
    plie.reserve(texte.size());
    while (!texte.empty()) {
        const auto c = static_cast<unsigned char>(texte.front());
        std::size_t lus = 1;
        if (c < 0x80) {
            plie += static_cast<char>(c >= 'A' && c <= 'Z' ? c + 32 : c);
        } else if (c >= 0xC2 && c < 0xE0 && texte.size() > 1 && (texte[1] & 0xC0) == 0x80) {
            // Five bits of the first byte and six of the second make the code point: "é" is C3 A9,
            // so 3 << 6 | 0x29 gives 0xE9, whose entry is "e". A combining accent folds to
            // nothing, so "e" followed by U+0301 gives "e" too.
            plie += LATINES[(c & 0x1Fu) << 6 | (static_cast<unsigned char>(texte[1]) & 0x3Fu)];
            lus = 2;
        } else {
            while (lus < texte.size() && static_cast<unsigned char>(texte[lus]) >= 0x80) ++lus;
            // Everything up to the next ASCII byte goes to utf8proc in one call.
            plie += plier_tout(texte.substr(0, lus));
        }
        texte.remove_prefix(lus);
    }
    return plie;
}

int comparer(std::string_view a, std::string_view b) {
    // Most differ within their first letters, which need no table.
    const auto bas = [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; };
    // Goes on while both texts begin with ASCII and returns at the first difference. A byte above
    // 0x7F in either one ends the loop.
    for (; !a.empty() && !b.empty() && !((a.front() | b.front()) & 0x80); a.remove_prefix(1), b.remove_prefix(1))
        if (const int ecart = bas(a.front()) - bas(b.front())) return ecart;
    // When a text has run out, the shorter comes first: "ab" against "abc" gives 0 - 1 = -1.
    // Otherwise only what remains is folded and compared.
    return a.empty() || b.empty() ? !a.empty() - !b.empty() : plier(a).compare(plier(b));
}

bool egal_sans_casse(std::string_view a, std::string_view b) {
    const auto bas = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
    // With both ends given, texts of different lengths are unequal. Bytes outside ASCII must match
    // exactly, so "É" and "é" differ.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) { return bas(x) == bas(y); });
}

std::vector<std::string> decouper(std::string_view texte, std::string_view separateur) {
    std::vector<std::string> morceaux;
    // The separator must not be empty: it would be found at 0 each time and nothing would be
    // removed. A separator at the end leaves an empty last piece: "a;b;" gives "a", "b" and "".
    for (std::size_t fin; (fin = texte.find(separateur)) != texte.npos; texte.remove_prefix(fin + separateur.size()))
        morceaux.emplace_back(texte.substr(0, fin));
    morceaux.emplace_back(texte);
    return morceaux;
}

std::vector<std::string> mots_cherches(std::string_view texte) {
    std::vector<std::string> mots;
    // Leading blanks are removed before the cut, so they don't use up the 200 characters; the
    // second trim removes a blank that the cut left at the end.
    for (texte = rogner(premiers_caracteres(rogner(texte), 200)); !texte.empty();) {
        const auto fin = std::min(texte.find_first_of(" \t\r\n"), texte.size());
        mots.emplace_back(texte.substr(0, fin));
        // Trimming takes a whole run of blanks, so two spaces don't make an empty word. A no-break
        // space directly between two words does not part them.
        texte = rogner(texte.substr(fin));
    }
    return mots;
}

std::string joindre(const std::vector<std::string>& morceaux, std::string_view separateur) {
    std::string texte;
    for (const auto& morceau : morceaux) {
        // The first piece is known by its address, not its content: "a", "" and "a" joined by "-"
        // give "a--a".
        if (&morceau != &morceaux.front()) texte += separateur;
        texte += morceau;
    }
    return texte;
}

std::vector<std::string> mots_de_ligne(std::string_view texte) {
    std::vector<std::string> mots;
    bool ouvert = false;  // by a quote, which the next word follows
    for (std::string& mot : decouper(texte, " ")) {
        const bool suit =
            std::ranges::any_of(std::array{"»", ":", ";", "!", "?", "%", "▸"}, [&](auto s) { return mot.starts_with(s); });
        // Read before the word is moved into the list below, after which its content can't be
        // relied on.
        const bool ouvre = mot.ends_with("«");
        if (!mots.empty() && (ouvert || suit))
            mots.back() += " " + mot;
        else
            mots.push_back(std::move(mot));
        // "« Riz »" arrives as three pieces: "«" starts a word and opens it, "Riz" joins because
        // it is open, and "»" joins by its own sign.
        ouvert = ouvre;
    }
    return mots;
}

std::string remplacer(std::string_view texte, std::string_view cherche, std::string_view par) {
    // Replaced text is not searched again, because the cutting is over before the joining. An
    // empty search text must not reach `decouper`.
    return cherche.empty() ? std::string(texte) : joindre(decouper(texte, cherche), par);
}

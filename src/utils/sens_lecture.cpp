#include "utils/sens_lecture.h"

#include "base/textes.h"
#include "utils/langues.h"

#include <utf8proc.h>
#include <algorithm>

namespace sens_lecture {
namespace {

constexpr char32_t VERS_LA_DROITE = 0x200E, VERS_LA_GAUCHE = 0x200F;  // marks without a shape

bool est_de_droite(char32_t c) {
    return (c >= 0x590 && c < 0x900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
}
bool est_de_gauche(char32_t c) {
    const auto categorie = utf8proc_category(static_cast<utf8proc_int32_t>(c));
    return !est_de_droite(c) &&
           ((categorie >= UTF8PROC_CATEGORY_LU && categorie <= UTF8PROC_CATEGORY_LO) || categorie == UTF8PROC_CATEGORY_ND);
}
/// Begins an amount or a path.
bool est_un_signe(char32_t c) {
    return std::u32string_view(U"+-−/").find(c) != std::u32string_view::npos;
}
/// Stands between the parts of an amount, a date, a number, a name or an address.
bool lie(char32_t c) {
    return est_un_signe(c) || std::u32string_view(U" \u00A0\u202F.,:%'’&°@_\\").find(c) != std::u32string_view::npos;
}

}  // namespace

std::size_t fin_de_gauche(std::u32string_view texte, std::size_t debut) {
    const bool signe = est_un_signe(texte[debut]) && debut + 1 < texte.size() && est_de_gauche(texte[debut + 1]);
    if (!signe && !est_de_gauche(texte[debut])) return debut;
    std::size_t fin = debut + 1;
    for (std::size_t i = fin; i < texte.size() && (est_de_gauche(texte[i]) || lie(texte[i])); ++i)
        if (est_de_gauche(texte[i]) || texte[i] == '%') fin = i + 1;
    return fin;
}

std::string ordonner_de_droite(std::string_view texte) {
    const std::u32string lu = en_points(texte);
    const bool mixte = std::ranges::any_of(lu, est_de_droite);
    std::u32string ecrit;
    for (std::size_t i = 0; i < lu.size();) {
        // Else a line goes the way of its first letter, whatever signs stand before.
        if (mixte && (i == 0 || lu[i - 1] == '\n')) {
            const auto lettre = std::find_if(lu.begin() + static_cast<std::ptrdiff_t>(i), lu.end(),
                                             [](char32_t c) { return c == '\n' || sens(c) != SANS; });
            const bool montant = !est_de_gauche(lu[i]) && fin_de_gauche(lu, i) > i;  // which is marked below
            if (lettre != lu.end() && sens(*lettre) == DE_GAUCHE && !montant) ecrit += VERS_LA_GAUCHE;
        }
        const std::size_t fin = fin_de_gauche(lu, i);
        if (fin == i) {
            ecrit += lu[i++];
            continue;
        }
        const std::u32string suite = lu.substr(i, fin - i);
        // A single word has but one order.
        const bool a_tenir = !std::ranges::all_of(suite, est_de_gauche);
        if (a_tenir && mixte) ecrit += VERS_LA_GAUCHE;
        if (a_tenir) ecrit += VERS_LA_DROITE;
        ecrit += suite;
        if (a_tenir) ecrit += VERS_LA_DROITE;
        if (a_tenir && mixte) ecrit += VERS_LA_GAUCHE;
        i = fin;
    }
    return en_utf8(ecrit);
}

std::string ordonner(std::string_view texte) {
    if (!langues::est_rtl() || texte.find("\u200E") != texte.npos) return std::string(texte);
#ifdef _WIN32
    // What is drawn there goes from left to right, unless the text says otherwise.
    if (std::ranges::any_of(en_points(texte), est_de_droite)) {
        std::vector<std::string> lignes = decouper(ordonner_de_droite(texte), "\n");
        for (std::string& ligne : lignes) ligne = "\u202B" + ligne + "\u202C";
        return joindre(lignes, "\n");
    }
#endif
    return ordonner_de_droite(texte);
}

Sens sens(char32_t lettre) {
    return est_de_droite(lettre) ? DE_DROITE : est_de_gauche(lettre) ? DE_GAUCHE : SANS;
}

Sens sens(std::string_view mot) {
    for (const char32_t c : en_points(mot))
        if (const Sens trouve = sens(c)) return trouve;
    return SANS;
}

std::string retourner(std::string_view signes) {
    static constexpr std::u32string_view SIGNES = U"«»‹›◀▶◂▸←→";
    constexpr std::size_t GUILLEMETS = 4;  // some desktops turn these by themselves, unless they stand in a text of the left
    std::u32string tournes;
    for (const char32_t c : en_points(signes)) {
        const auto i = SIGNES.find(c);
        if (i < GUILLEMETS) tournes += VERS_LA_DROITE;
        tournes += i == SIGNES.npos ? c : SIGNES[i ^ 1];
        if (i < GUILLEMETS) tournes += VERS_LA_DROITE;
    }
    return en_utf8(tournes);
}

}  // namespace sens_lecture

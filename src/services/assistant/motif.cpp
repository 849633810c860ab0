/*
 * Wraps PCRE2: a pattern is compiled once, with its group names read out, and then searched in as
 * many texts as needed. chercher does the matching; tous repeats it along the text, entier checks
 * that it covers the text, and remplacer rebuilds the text from what tous found. Positions are
 * byte offsets into the UTF-8 text.
 */
#include "services/assistant/motif.h"

#include "base/textes.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <stdexcept>

// Owns the PCRE2 handles. Both free functions accept null, so it can be destroyed half filled, as
// happens when the constructor throws on a bad pattern.
struct Motif::Compile {
    pcre2_code* code = nullptr;
    pcre2_match_context* contexte = nullptr;
    std::vector<std::pair<std::string, std::uint32_t>> noms;  // of the groups

    ~Compile() {
        pcre2_match_context_free(contexte);
        pcre2_code_free(code);
    }
};

Motif::Motif(const std::string& texte, Casse casse) : compile_(std::make_unique<Compile>()) {
    int erreur = 0;
    PCRE2_SIZE ou = 0;
    // The duplicate names let one pattern say the same thing in several orders.
    compile_->code =
        pcre2_compile(reinterpret_cast<PCRE2_SPTR>(texte.data()), texte.size(),
                      PCRE2_UTF | PCRE2_DUPNAMES | (casse == INDIFFERENTE ? PCRE2_CASELESS : 0), &erreur, &ou, nullptr);
    if (!compile_->code) throw std::invalid_argument("Motif illisible : " + texte);
    compile_->contexte = pcre2_match_context_create(nullptr);
    // A search that needs more steps than this ends with an error code, which chercher reports as
    // no match.
    pcre2_set_match_limit(compile_->contexte, 100'000);

    // PCRE2 keeps the names in a table of entries of equal size: two bytes for the group number,
    // high byte first, then the name ending in a zero. Bytes 0 and 3 give 0 << 8 | 3, group 3. A
    // name used twice has an entry for each of its groups.
    std::uint32_t nombre = 0, taille = 0;
    PCRE2_SPTR table = nullptr;
    pcre2_pattern_info(compile_->code, PCRE2_INFO_NAMECOUNT, &nombre);
    pcre2_pattern_info(compile_->code, PCRE2_INFO_NAMEENTRYSIZE, &taille);
    pcre2_pattern_info(compile_->code, PCRE2_INFO_NAMETABLE, &table);
    for (; nombre > 0; --nombre, table += taille)
        compile_->noms.emplace_back(reinterpret_cast<const char*>(table + 2), table[0] << 8 | table[1]);
}

// Defaulted here and not in the header, because unique_ptr needs the full Compile to destroy it.
Motif::~Motif() = default;
Motif::Motif(Motif&&) noexcept = default;
Motif& Motif::operator=(Motif&&) noexcept = default;

std::string Motif::Trouve::operator[](std::string_view groupe) const {
    const auto trouve = groupes.find(groupe);
    return trouve == groupes.end() ? "" : trouve->second;
}

std::optional<Motif::Trouve> Motif::chercher(std::string_view texte, std::size_t depuis) const {
    // The result block is made for each call, so a search changes nothing in the pattern. The text
    // is passed whole with a start offset, so a look-behind can still see what stands before
    // depuis.
    const std::unique_ptr<pcre2_match_data, void (*)(pcre2_match_data*)> donnees(
        pcre2_match_data_create_from_pattern(compile_->code, nullptr), pcre2_match_data_free);
    // Below zero is no match, but also the limit reached or text that isn't valid UTF-8: the
    // caller can't tell them apart.
    if (pcre2_match(compile_->code, reinterpret_cast<PCRE2_SPTR>(texte.data()), texte.size(), depuis, 0, donnees.get(),
                    compile_->contexte) < 0)
        return {};
    const PCRE2_SIZE* bornes = pcre2_get_ovector_pointer(donnees.get());
    Trouve trouve{bornes[0], bornes[1]};
    // Group n has its bounds at 2n and 2n + 1, so group 3 is read from 6 and 7. A group that took
    // no part is skipped, so it doesn't wipe out another one of the same name that did.
    for (const auto& [nom, numero] : compile_->noms)
        if (const PCRE2_SIZE debut = bornes[2 * numero]; debut != PCRE2_UNSET)
            trouve.groupes[nom] = texte.substr(debut, bornes[2 * numero + 1] - debut);
    return trouve;
}

std::vector<Motif::Trouve> Motif::tous(std::string_view texte) const {
    std::vector<Trouve> trouves;
    for (std::size_t depuis = 0; depuis <= texte.size();) {
        auto trouve = chercher(texte, depuis);
        if (!trouve) break;
        depuis = std::max(trouve->fin, trouve->debut + 1);
        // Empty matches are passed over, so remplacer inserts nothing where the pattern matches no
        // text.
        if (trouve->fin > trouve->debut) trouves.push_back(std::move(*trouve));
    }
    return trouves;
}

std::optional<Motif::Trouve> Motif::entier(std::string_view texte) const {
    auto trouve = chercher(texte);
    // Only the leftmost match is judged, and no longer one is tried: with « a|ab » the text « ab »
    // gives nothing. Longer alternatives must come first.
    return trouve && trouve->debut == 0 && trouve->fin == texte.size() ? trouve : std::nullopt;
}

std::string Motif::remplacer(std::string_view texte, std::string_view par) const {
    std::string sortie;
    std::size_t depuis = 0;
    for (const Trouve& trouve : tous(texte)) {
        std::string ici(par);
        for (const auto& [groupe, dit] : trouve.groupes) ici = ::remplacer(ici, "{" + groupe + "}", dit);
        // What is still between braces names a group that took no part. This must come after the
        // groups are filled in, or it would erase them as well.
        for (std::size_t debut; (debut = ici.find('{')) != ici.npos && ici.find('}', debut) != ici.npos;)
            ici.erase(debut, ici.find('}', debut) + 1 - debut);
        // Copies what lies between the last match and this one, then the replacement; the rest of
        // the text follows after the loop.
        sortie.append(texte.substr(depuis, trouve.debut - depuis)).append(ici);
        depuis = trouve.fin;
    }
    return sortie.append(texte.substr(depuis));
}

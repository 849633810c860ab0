/*
 * Finds a system font for Arabic or Chinese letters and makes sure that the shapes they need end
 * up in the PDF. `pour` maps a letter to its alphabet and loads that alphabet's font once per
 * document. `embarquer` then marks the glyphs of a text inside libharu's own structures, and has
 * to run before the document is saved.
 */
#include "impression/autres_fontes.h"

#include <hpdf_font.h>
#include <algorithm>
#include <array>
#include <filesystem>
#include <vector>

namespace {

struct Alphabet {
    bool (*contient)(char32_t);
    std::array<const char*, 4> fichiers;  // in the order in which they are tried
};
// The ranges stay below 0x10000, so their letters fit the 16 bits that `embarquer` passes on. The
// entries' addresses serve as keys in `fontes_`.
constexpr Alphabet ALPHABETS[] = {{[](char32_t c) { return (c >= 0x600 && c < 0x700) || (c >= 0xFE70 && c < 0xFEFF); },
                                   {"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", "C:/Windows/Fonts/arial.ttf",
                                    "C:/Windows/Fonts/tahoma.ttf", "/usr/share/fonts/truetype/noto/NotoSansArabic-Regular.ttf"}},
                                  {[](char32_t c) { return (c >= 0x2E80 && c < 0xA000) || (c >= 0xFF00 && c < 0xFFF0); },
                                   {"/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", "C:/Windows/Fonts/msyh.ttc",
                                    "C:/Windows/Fonts/simsun.ttc", "/usr/share/fonts/truetype/wqy/wqy-zenhei.ttc"}}};

HPDF_Font charger(HPDF_Doc pdf, const Alphabet& alphabet) {
    for (const char* fichier : alphabet.fichiers) {
        std::error_code absent;
        if (!std::filesystem::exists(fichier, absent)) continue;
        // A .ttc file holds several fonts, of which the first, number 0, is taken. "UTF-8" is
        // known to `HPDF_GetFont` only once `HPDF_UseUTFEncodings` has been called on the
        // document.
        const char* nom = std::string_view(fichier).ends_with(".ttc") ? HPDF_LoadTTFontFromFile2(pdf, fichier, 0, HPDF_TRUE)
                                                                      : HPDF_LoadTTFontFromFile(pdf, fichier, HPDF_TRUE);
        if (HPDF_Font fonte = nom ? HPDF_GetFont(pdf, nom, "UTF-8") : nullptr) return fonte;
        // libharu remembers an error, and the next attempt would fail because of it.
        HPDF_ResetError(pdf);
    }
    return nullptr;
}

/// Marks a shape and those that it is made of. The writer forgets the latter where they are many or made of others themselves.
void garder(HPDF_TTFontDefAttr_Rec& fonte, std::size_t forme) {
    const auto& table = fonte.glyph_tbl;
    if (forme >= fonte.num_glyphs) return;
    table.flgs[forme] = 1;
    // The length of a glyph is the distance to the next offset. It is 0 for one without a drawing,
    // such as a space, and is tested first below because `dessin[0]` would not exist.
    HPDF_UINT taille = table.offsets[forme + 1] - table.offsets[forme];
    std::vector<HPDF_BYTE> dessin(taille);
    if (taille == 0 ||
        HPDF_Stream_Seek(fonte.stream, static_cast<HPDF_INT>(table.base_offset + table.offsets[forme]), HPDF_SEEK_SET) !=
            HPDF_OK ||
        HPDF_Stream_Read(fonte.stream, dessin.data(), &taille) != HPDF_OK || dessin[0] < 0x80)
        return;  // an outline of its own
    const auto nombre = [&](std::size_t i) { return dessin[i] << 8 | dessin[i + 1]; };
    // Components start after a header of 10 bytes, each with its flags and then its glyph number.
    // Flags 0x29 put the next one 4 + 4 + 2 = 10 bytes further; 0x20 says that there is a next
    // one.
    for (std::size_t i = 10; i + 4 <= dessin.size();) {
        const int genre = nombre(i);
        garder(fonte, static_cast<std::size_t>(nombre(i + 2)));
        // How far the next one is: its place in bytes or words, then its scale.
        i += 4 + (genre & 0x01 ? 4 : 2) + (genre & 0x08 ? 2 : genre & 0x40 ? 4 : genre & 0x80 ? 8 : 0);
        if (!(genre & 0x20)) break;
    }
}

}  // namespace

HPDF_Font AutresFontes::pour(char32_t lettre) {
    const auto* alphabet = std::ranges::find_if(ALPHABETS, [&](const Alphabet& a) { return a.contient(lettre); });
    if (alphabet == std::end(ALPHABETS)) return nullptr;
    // A failed load is remembered as null too, so the files are not searched again for each
    // letter.
    const auto it = fontes_.find(alphabet);
    return it != fontes_.end() ? it->second : fontes_[alphabet] = charger(pdf_, *alphabet);
}

void AutresFontes::embarquer(HPDF_Font fonte, std::u32string_view texte) {
    // Expects a TrueType font such as `pour` gives, not null: the casts below rest on it.
    HPDF_FontDef definition = static_cast<HPDF_FontAttr>(fonte->attr)->fontdef;
    for (const char32_t c : texte)
        garder(*static_cast<HPDF_TTFontDefAttr>(definition->attr),
               HPDF_TTFontDef_GetGlyphid(definition, static_cast<HPDF_UINT16>(c)));
}

/*
 * GIF bytes become a wxImage, or a yes or no about animation. One walk over the blocks, parcourir,
 * serves both: it hands each picture's description to a callback that says whether to go on.
 * Drawing then unpacks the compressed data into palette ranks and places them row by row. Palettes
 * are views into the caller's bytes, so a description must not outlive them.
 */
#include "images/gif.h"

#include "images/photos.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace gif {
namespace {

/// Bytes, one after the other; none is left after the last.
class Flux {
public:
    explicit Flux(std::string_view octets) : reste_(octets) {}
    std::optional<unsigned> octet() {
        const auto lu = prendre(1);
        return lu ? std::optional<unsigned>(static_cast<unsigned char>(lu->front())) : std::nullopt;
    }
    /// The least byte comes first.
    std::optional<int> mot() {
        const auto lu = prendre(2);
        // 0x40 then 0x01 gives 64 + 256 = 320.
        return lu ? std::optional(static_cast<unsigned char>((*lu)[0]) | static_cast<unsigned char>((*lu)[1]) << 8)
                  : std::nullopt;
    }
    // All or nothing: when fewer than `n` bytes are left, none is consumed. Asking for 0 succeeds
    // with an empty view, which is how an absent palette differs from a cut one.
    std::optional<std::string_view> prendre(std::size_t n) {
        if (n > reste_.size()) return {};
        const auto lus = reste_.substr(0, n);
        reste_.remove_prefix(n);
        return lus;
    }
    /// The data of a block, which comes in pieces that say how long they are, up to an empty one. What is cut is read as far as
    /// it goes.
    std::string bloc() {
        std::string donnees;
        while (const auto n = octet()) {
            // A length of 0 closes the block. A piece shorter than it says is left out, and the
            // pieces before it are kept.
            const auto morceau = *n ? prendre(*n) : std::nullopt;
            if (!morceau) break;
            donnees += *morceau;
        }
        return donnees;
    }

private:
    std::string_view reste_;
};

struct Cadre {
    int largeur = 0, hauteur = 0;
    bool entrelace = false;
    std::string_view palette = {};              // red, green, blue
    std::optional<unsigned> transparente = {};  // of these colours
    unsigned bits = 0;
    std::string donnees = {};
};

constexpr std::size_t couleurs(unsigned drapeaux) {
    // The size in bytes, three per colour: flags 0x80 give 3 << 1 = 6 for two colours, 0x87 give 3
    // << 8 = 768 for 256. Without the high bit there is no palette.
    return drapeaux & 0x80 ? std::size_t{3} << ((drapeaux & 7) + 1) : 0;
}

/// Calls `vu` with each picture, until it returns false.
template <typename Fonction>
void parcourir(std::string_view contenu, Fonction&& vu) {
    Flux flux(contenu);
    const auto tete = flux.prendre(13);
    if (!tete || !est_gif(contenu)) return;
    const auto commune = flux.prendre(couleurs(static_cast<unsigned char>((*tete)[10])));
    std::optional<unsigned> transparente;
    while (const auto genre = flux.octet()) {
        if (*genre == 0x21) {
            const auto extension = flux.octet();
            const std::string donnees = flux.bloc();
            if (extension == 0xF9u && donnees.size() >= 4) {
                // The latest such extension prevails, even when it only says that nothing is
                // transparent.
                transparente.reset();
                if (donnees[0] & 1) transparente = static_cast<unsigned char>(donnees[3]);
            }
            continue;
        }
        // Anything else, the trailer included, ends the walk.
        if (*genre != 0x2C) return;
        // Transparency holds for the next picture only, so it is taken away as it is used.
        Cadre cadre{.transparente = std::exchange(transparente, {})};
        // The position is read to get past it; the picture is drawn alone, not on its canvas.
        const auto place = flux.prendre(4);
        const auto largeur = flux.mot(), hauteur = flux.mot();
        const auto drapeaux = flux.octet();
        if (!place || !largeur || !hauteur || !drapeaux) return;
        const auto propre = flux.prendre(couleurs(*drapeaux));
        const auto bits = flux.octet();
        if (!propre || !bits) return;
        cadre.largeur = *largeur;
        cadre.hauteur = *hauteur;
        cadre.entrelace = *drapeaux & 0x40;
        // A picture's own palette replaces the common one.
        cadre.palette = propre->empty() ? commune.value_or("") : *propre;
        cadre.bits = *bits;
        cadre.donnees = flux.bloc();
        if (!vu(cadre)) return;
    }
}

/// The colours of its points, each by its rank: a code stands for one of them, or for what an earlier code meant and one more.
std::vector<std::uint8_t> decoder(const Cadre& cadre) {
    constexpr unsigned CODES = 4096;
    const std::size_t attendus = static_cast<std::size_t>(cadre.largeur) * static_cast<std::size_t>(cadre.hauteur);
    std::vector<std::uint8_t> points;
    // Up to 8 bits, each rank fits in a byte and the first code width is at most 9.
    if (cadre.bits < 1 || cadre.bits > 8) return points;
    points.reserve(attendus);
    // With 2 bits, 0 to 3 are colours, 4 clears the table, 5 ends, and 6 is the first code to be
    // defined; codes start 3 bits wide.
    const unsigned vider = 1u << cadre.bits, finir = vider + 1;
    // A defined code is a link: the code it extends, and the one point it adds.
    std::array<std::uint16_t, CODES> avant{};
    std::array<std::uint8_t, CODES> dernier{};
    std::vector<std::uint8_t> suite;
    unsigned libre = vider + 2, largeur = cadre.bits + 1, reserve = 0, presents = 0;
    std::optional<unsigned> precedent;
    for (const char c : cadre.donnees) {
        if (points.size() >= attendus) break;
        // Codes are packed from the lowest bit. Fewer than 12 bits remain before each byte is
        // added, so `reserve` can't overflow.
        reserve |= static_cast<unsigned>(static_cast<unsigned char>(c)) << presents;
        presents += 8;
        while (presents >= largeur && points.size() < attendus) {
            const unsigned code = reserve & ((1u << largeur) - 1);
            reserve >>= largeur;
            presents -= largeur;
            if (code == finir) return points;
            if (code == vider) {
                libre = vider + 2;
                largeur = cadre.bits + 1;
                precedent.reset();
                continue;
            }
            // An empty result makes dessiner give an invalid picture.
            if (code > libre || (code == libre && !precedent)) return {};  // it means nothing yet
            suite.clear();
            // The one that is being made: the former, and its own first point again.
            unsigned lu = code == libre ? *precedent : code;
            // The links go from the last point to the first, hence the reversed insertion. Each
            // leads to a lower code, so the walk ends. With 2 bits, code 1 followed by 6, still
            // undefined, gives 1, then 1 1, and defines 6 as 1 1.
            for (; lu >= vider + 2; lu = avant[lu]) suite.push_back(dernier[lu]);
            suite.push_back(static_cast<std::uint8_t>(lu));
            const std::uint8_t premier = suite.back();
            points.insert(points.end(), suite.rbegin(), suite.rend());
            if (code == libre) points.push_back(premier);
            // The first code after a clearing defines nothing, having no former. Once 4096 codes
            // exist, the table stays as it is until cleared.
            if (precedent && libre < CODES) {
                avant[libre] = static_cast<std::uint16_t>(*precedent);
                dernier[libre] = premier;
                // The width grows as soon as the next code to define needs it: from 3 bits to 4
                // when `libre` reaches 8.
                if (++libre == 1u << largeur && largeur < 12) ++largeur;
            }
            precedent = code;
        }
    }
    return points;
}

/// The rows in the order in which an interlaced picture has them: each eighth first, then those between.
std::vector<int> rangees(const Cadre& cadre) {
    std::vector<int> ordre;
    // For 8 interlaced rows: 0, 4, 2, 6, 1, 3, 5, 7.
    for (const auto& [debut, pas] : cadre.entrelace ? std::vector<std::pair<int, int>>{{0, 8}, {4, 8}, {2, 4}, {1, 2}}
                                                    : std::vector<std::pair<int, int>>{{0, 1}})
        for (int y = debut; y < cadre.hauteur; y += pas) ordre.push_back(y);
    return ordre;
}

wxImage dessiner(const Cadre& cadre) {
    const auto largeur = static_cast<std::size_t>(cadre.largeur);
    const std::vector<std::uint8_t> points = decoder(cadre);
    // Data that ends too early gives no picture at all. Points beyond the expected number are
    // ignored.
    if (!largeur || !cadre.hauteur || points.size() < largeur * static_cast<std::size_t>(cadre.hauteur)) return {};
    wxImage image(cadre.largeur, cadre.hauteur);
    if (cadre.transparente) image.InitAlpha();
    std::size_t i = 0;
    for (const int y : rangees(cadre))
        for (std::size_t x = 0; x < largeur; ++x, ++i) {
            const std::size_t couleur = points[i] * std::size_t{3}, place = static_cast<std::size_t>(y) * largeur + x;
            // A rank outside the palette leaves its point black, as wxImage creates it.
            if (couleur + 3 <= cadre.palette.size())
                std::copy_n(cadre.palette.begin() + static_cast<std::ptrdiff_t>(couleur), 3, image.GetData() + place * 3);
            if (cadre.transparente) image.GetAlpha()[place] = points[i] == *cadre.transparente ? 0 : 255;
        }
    return image;
}

}  // namespace

bool est_gif(std::string_view contenu) {
    return contenu.starts_with("GIF8");
}

wxImage lire(std::string_view contenu) {
    wxImage image;
    parcourir(contenu, [&](const Cadre& cadre) {
        // The size is checked before anything is decoded, in 64 bits so that the product can't
        // overflow. Returning false stops at the first picture, even one that is too large.
        if (static_cast<std::int64_t>(cadre.largeur) * cadre.hauteur <= photos::PIXELS_MAX) image = dessiner(cadre);
        return false;
    });
    return image;
}

bool est_animee(std::string_view contenu) {
    int images = 0;
    // The second picture settles the answer; none is decoded.
    parcourir(contenu, [&](const Cadre&) { return ++images < 2; });
    return images > 1;
}

}  // namespace gif

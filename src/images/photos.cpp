/*
 * Turns the bytes of a picture into an upright one of bounded size and weight, or into a small
 * thumbnail. The first bytes choose the decoder, and the sides are read from the header so that a
 * picture known to have too many pixels is refused before it is decoded. `lire` decodes and turns
 * upright, `reduire` shrinks, and `encoder` calls `ecrire` again and again until the weight fits.
 * `alleger` chains them and falls back on copying the source bytes, while `miniature` encodes once
 * on a white ground. No state is kept between calls.
 */
#include "images/photos.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "images/gif.h"
#include "images/lecture.h"
#include "utils/langues.h"

#include <webp/decode.h>
#include <wx/imagbmp.h>
#include <wx/imagjpeg.h>
#include <wx/imagpng.h>
#include <wx/log.h>
#include <wx/mstream.h>
#include <cmath>

namespace photos {

namespace {

// From 82 down by 8, a JPEG is tried at 82, 74, 66, 58 and 50 before its size is touched.
constexpr int QUALITE = 82, QUALITE_MIN = 50, PAS_QUALITE = 8, QUALITE_MINIATURE = 72;

/// Bytes of a file, each read within its bounds: what lies beyond reads as 0.
class Lecteur {
public:
    // Only a view is kept, so the bytes must outlive the reader.
    explicit Lecteur(std::string_view octets) : octets_(octets) {}
    // Without the cast, a byte above 0x7F would be negative where char is signed, and would spoil
    // the sums made from it.
    std::uint32_t octet(std::size_t i) const { return i < octets_.size() ? static_cast<unsigned char>(octets_[i]) : 0; }
    /// `n` bytes, the first one being the greatest, or the least.
    std::uint32_t nombre(std::size_t i, int n, bool petit_bout = false) const {
        // Bytes 01 02 give 0x0102 = 258, or 0x0201 = 513 with `petit_bout`, which takes them from
        // the last to the first. Four bytes at most fit in the result.
        std::uint32_t x = 0;
        for (int k = 0; k < n; ++k) x = x << 8 | octet(i + static_cast<std::size_t>(petit_bout ? n - 1 - k : k));
        return x;
    }
    std::size_t size() const { return octets_.size(); }

private:
    std::string_view octets_;
};

bool est_jpeg(std::string_view contenu) {
    return contenu.starts_with("\xFF\xD8");
}
bool est_png(std::string_view contenu) {
    return contenu.starts_with("\x89PNG\r\n");
}
bool est_webp(std::string_view contenu) {
    // `substr` throws when it starts past the end, which a file cut just after "RIFF" would cause;
    // hence the bound on 8.
    return contenu.starts_with("RIFF") && contenu.substr(std::min<std::size_t>(8, contenu.size())).starts_with("WEBP");
}

/// Calls `vu` with the marker of each segment of a JPEG and its data, until it returns true.
template <typename Fonction>
void parcourir_jpeg(std::string_view contenu, Fonction&& vu) {
    if (!est_jpeg(contenu)) return;
    const Lecteur lecteur(contenu);
    // The bound keeps the marker and its length inside the file, so the `substr` below can't start
    // past the end. Data cut short by the end of the file is passed on shorter than announced.
    for (std::size_t i = 2; i + 4 <= contenu.size() && lecteur.octet(i) == 0xFF;) {
        const std::uint32_t marque = lecteur.octet(i + 1), longueur = lecteur.nombre(i + 2, 2);
        // Compressed data follows 0xDA and nothing follows 0xD9, so there are no more segments to
        // walk. A length counts its own two bytes: under 2 it is false, and `longueur - 2` would
        // wrap around.
        if (marque == 0xDA || marque == 0xD9 || longueur < 2) return;
        if (vu(marque, contenu.substr(i + 4, longueur - 2))) return;
        // The length leaves out the two bytes of the marker. With a length of 16, the data takes
        // 14 bytes and the next segment is 18 bytes further.
        i += 2 + longueur;
    }
}

int orientation_tiff(std::string_view bloc) {
    const Lecteur tiff(bloc);
    const bool petit_bout = bloc.starts_with("II");
    // Offsets count from the start of the block, not of the file. The directory opens with its
    // number of entries on 2 bytes, then come entries of 12: at offset 8 with 3 entries, `i` takes
    // 10, 22 and 34.
    const std::size_t dossier = tiff.nombre(4, 4, petit_bout), entrees = tiff.nombre(dossier, 2, petit_bout);
    for (std::size_t i = dossier + 2; i < dossier + 2 + entrees * 12 && i + 12 <= bloc.size(); i += 12)
        if (tiff.nombre(i, 2, petit_bout) == 274) {
            // The value sits 8 bytes into the entry, after the tag, the type and the count.
            // Anything outside 1 to 8 is taken as upright.
            const auto orientation = tiff.nombre(i + 8, 2, petit_bout);
            return orientation >= 1 && orientation <= 8 ? static_cast<int>(orientation) : 1;
        }
    return 1;
}

wxImage redresser(const wxImage& image, int orientation) {
    // In 5 and 7 the mirror must come before the quarter turn: the other way round, each would
    // give the result of the other. From 5 to 8, width and height change places.
    switch (orientation) {
        case 2: return image.Mirror();
        case 3: return image.Rotate180();
        case 4: return image.Mirror(false);
        case 5: return image.Mirror().Rotate90(false);
        case 6: return image.Rotate90();
        case 7: return image.Mirror().Rotate90();
        case 8: return image.Rotate90(false);
        default: return image;
    }
}

wxImage lire_webp(std::string_view contenu) {
    const auto* octets = reinterpret_cast<const std::uint8_t*>(contenu.data());
    int largeur = 0, hauteur = 0;
    // The buffer belongs to the caller and has to go back through `WebPFree`. Null means that the
    // data could not be decoded.
    std::uint8_t* pixels = WebPDecodeRGBA(octets, contenu.size(), &largeur, &hauteur);
    if (!pixels) return {};
    wxImage image(largeur, hauteur, false);
    WebPBitstreamFeatures traits;
    const bool transparente = WebPGetFeatures(octets, contenu.size(), &traits) == VP8_STATUS_OK && traits.has_alpha;
    // Must come before `GetAlpha`, which gives null without an alpha channel; the loop relies on
    // that null to skip the fourth byte.
    if (transparente) image.InitAlpha();
    unsigned char *rvb = image.GetData(), *alpha = image.GetAlpha();
    // WEBP gives four bytes a pixel, while wxImage keeps colours and alpha in two separate arrays:
    // pixel 2 is read from byte 8 and its colours go to byte 6.
    for (std::size_t i = 0, n = static_cast<std::size_t>(largeur) * static_cast<std::size_t>(hauteur); i < n; ++i) {
        std::copy_n(pixels + i * 4, 3, rvb + i * 3);
        if (alpha) alpha[i] = pixels[i * 4 + 3];
    }
    WebPFree(pixels);
    return image;
}

/// The handlers are used by themselves: their common list belongs to the interface.
std::unique_ptr<wxImageHandler> format(std::string_view contenu) {
    // Null for WEBP and GIF, which `lire` decodes by other means, as well as for an unknown kind.
    // A caller that wants to know whether a picture is recognised has to test those two as well.
    if (est_jpeg(contenu)) return std::make_unique<wxJPEGHandler>();
    if (est_png(contenu)) return std::make_unique<wxPNGHandler>();
    if (contenu.starts_with("BM")) return std::make_unique<wxBMPHandler>();
    return nullptr;
}

bool trop_grande(std::string_view contenu) {
    const auto t = taille(contenu);
    // The product is made on 64 bits, as two sides may exceed an int together. 10000 x 5000 is
    // exactly the limit and passes. A size that can't be read does not count as too large.
    return t && static_cast<std::int64_t>(t->largeur) * t->hauteur > PIXELS_MAX;
}

/// Empty when the encoder refuses.
std::string ecrire(wxImage image, bool png, int qualite) {
    wxMemoryOutputStream flux;
    bool ecrite;
    if (png) {
        // PNG loses nothing, so `qualite` has no effect here; only the effort of compression is
        // set, at its highest.
        image.SetOption(wxIMAGE_OPTION_PNG_COMPRESSION_LEVEL, 9);
        ecrite = wxPNGHandler().SaveFile(&image, flux, false);
    } else {
        image.SetOption(wxIMAGE_OPTION_QUALITY, qualite);
        ecrite = wxJPEGHandler().SaveFile(&image, flux, false);
    }
    std::string octets(ecrite ? flux.GetSize() : 0, '\0');
    flux.CopyTo(octets.data(), octets.size());
    return octets;
}

/// Less quality first, then less size, until it weighs what is asked.
std::string encoder(wxImage image, std::size_t poids_max) {
    // JPEG has no transparency, so a picture with alpha has to stay a PNG. `alleger` picks the
    // extension by the same test.
    const bool png = image.HasAlpha();
    for (int qualite = QUALITE;;) {
        std::string octets = ecrire(image, png, qualite);
        const int cote = std::max(image.GetWidth(), image.GetHeight());
        // A refusal by the encoder gives an empty string, which passes this test and goes back to
        // the caller at once.
        if (octets.size() <= poids_max) return octets;
        // A PNG goes straight to shrinking. From 1200 the longest side becomes 1020, 867, 736,
        // 625, then 600, with a JPEG staying at quality 50. At 600 or less the result is returned
        // even if it is still too heavy.
        if (!png && qualite > QUALITE_MIN)
            qualite = std::max(QUALITE_MIN, qualite - PAS_QUALITE);
        else if (cote <= COTE_MIN)
            return octets;
        else
            image = reduire(image, std::max(COTE_MIN, static_cast<int>(cote * 0.85)));
    }
}

// Blends each colour with white by its alpha: 100 under an alpha of 51 gives (5100 + 52020) / 255
// = 224. The alpha is then dropped, since the colours already include it.
void sur_blanc(wxImage& image) {
    if (!image.HasAlpha()) return;
    unsigned char *rvb = image.GetData(), *alpha = image.GetAlpha();
    for (int i = 0, n = image.GetWidth() * image.GetHeight(); i < n; ++i)
        for (int c = 0; c < 3; ++c)
            rvb[i * 3 + c] = static_cast<unsigned char>((rvb[i * 3 + c] * alpha[i] + 255 * (255 - alpha[i])) / 255);
    image.ClearAlpha();
}

}  // namespace

int orientation_exif(std::string_view contenu) {
    int orientation = 1;
    parcourir_jpeg(contenu, [&](std::uint32_t marque, std::string_view donnees) {
        // The length is given because the text holds two zero bytes, at the first of which it
        // would otherwise end.
        constexpr std::string_view EXIF("Exif\0\0", 6);
        // Other kinds of data use the marker 0xE1 too, so a segment without this prefix is passed
        // over and the search goes on.
        if (marque != 0xE1 || !donnees.starts_with(EXIF)) return false;
        orientation = orientation_tiff(donnees.substr(EXIF.size()));
        return true;
    });
    return orientation;
}

std::optional<Taille> taille(std::string_view contenu) {
    const Lecteur tete(contenu);
    const auto cote = [&](std::size_t i, int n, bool petit_bout) {
        // Capped at 2^30, so that the value fits an int and the product of two sides fits the 64
        // bits of `trop_grande`.
        return static_cast<int>(std::min<std::uint32_t>(tete.nombre(i, n, petit_bout), 1 << 30));
    };
    std::optional<Taille> taille;
    if (est_png(contenu)) {
        taille = {cote(16, 4, false), cote(20, 4, false)};
    } else if (gif::est_gif(contenu)) {
        taille = {cote(6, 2, true), cote(8, 2, true)};
    } else if (contenu.starts_with("BM")) {
        // A height below zero is that of a picture that begins at its top.
        const auto hauteur = static_cast<std::int32_t>(tete.nombre(22, 4, true));
        // Capped before its sign is changed, because the lowest 32-bit number has no positive
        // counterpart. A stored -480 gives 480.
        taille = {cote(18, 4, true), hauteur < 0 ? std::max(-(1 << 30), hauteur) * -1 : hauteur};
    } else if (est_webp(contenu)) {
        Taille t;
        if (WebPGetInfo(reinterpret_cast<const std::uint8_t*>(contenu.data()), contenu.size(), &t.largeur, &t.hauteur))
            taille = t;
    } else {
        parcourir_jpeg(contenu, [&](std::uint32_t marque, std::string_view donnees) {
            // The markers C0 to CF open a frame, except C4, C8 and CC. The frame's data holds a
            // byte of precision, then the height, then the width, which is why the width is read
            // at 3 and the height at 1.
            const bool cadre = marque >= 0xC0 && marque <= 0xCF && marque != 0xC4 && marque != 0xC8 && marque != 0xCC;
            const Lecteur lecteur(donnees);
            if (cadre) taille = {static_cast<int>(lecteur.nombre(3, 2)), static_cast<int>(lecteur.nombre(1, 2))};
            return cadre;
        });
    }
    return taille;
}

wxImage lire(std::string_view contenu, int cote_utile) {
    if (trop_grande(contenu)) return {};
    // Keeps wxWidgets from reporting decoding errors until the function returns; the caller learns
    // of them from an image that is not `IsOk`.
    const wxLogNull muet;
    wxImage image;
    if (est_webp(contenu)) {
        image = lire_webp(contenu);
    } else if (gif::est_gif(contenu)) {
        image = gif::lire(contenu);
    } else if (const auto lecteur = format(contenu)) {
        // The handler reads these options during `LoadFile`, so they are set before it. For 1200
        // the bound is 2399: a side of 2400 is halved to 1200 and one of 2399 stays whole, so the
        // halving alone does not go below the useful side. `reduire` does the rest.
        if (cote_utile > 0 && est_jpeg(contenu))  // it halves until both sides are within
            for (const auto& borne : {wxIMAGE_OPTION_MAX_WIDTH, wxIMAGE_OPTION_MAX_HEIGHT})
                image.SetOption(borne, cote_utile * 2 - 1);
        wxMemoryInputStream flux(contenu.data(), contenu.size());
        if (!lecteur->LoadFile(&image, flux, false)) return {};
    }
    if (!image.IsOk()) return {};
    // Turns a mask into alpha, so that `HasAlpha` is enough for `encoder` and `sur_blanc` to
    // detect transparency.
    if (image.HasMask()) image.InitAlpha();
    return redresser(image, orientation_exif(contenu));
}

wxImage reduire(const wxImage& image, int cote_max) {
    const int cote = std::max(image.GetWidth(), image.GetHeight());
    if (cote <= cote_max) return image;
    // 4000 x 3000 within 1200 gives 1200 x 900. The 1.0 moves the product out of int, and a very
    // thin picture keeps at least one pixel: 5000 x 2 would otherwise get a height of 0.
    const auto mesure = [&](int pixels) { return std::max(1, static_cast<int>(std::nearbyint(1.0 * pixels * cote_max / cote))); };
    return image.Scale(mesure(image.GetWidth()), mesure(image.GetHeight()), wxIMAGE_QUALITY_HIGH);
}

/// A file that can stay as it is: of a kind that everybody shows, upright, small and light.
static bool convient(std::string_view contenu, std::string_view extension, int cote_max, std::size_t poids_max) {
    // The extension has to agree with the content: a PNG named .jpg is not kept as it is.
    const bool gardable = (est_jpeg(contenu) && extension == ".jpg") || (est_png(contenu) && extension == ".png");
    const auto mesures = gardable && contenu.size() <= poids_max ? taille(contenu) : std::nullopt;
    return mesures && std::max(mesures->largeur, mesures->hauteur) <= cote_max && orientation_exif(contenu) == 1;
}

static std::string extension_de(const std::filesystem::path& photo) {
    const std::string extension = minuscules(fichiers::en_texte(photo.extension()));
    return extension == ".jpeg" ? ".jpg" : extension;
}

bool est_legere(const std::filesystem::path& photo) {
    std::error_code absente;
    // The weight is asked of the file system first, so a heavy file is not loaded just to be
    // turned down. A missing file gives false instead of throwing.
    if (const auto octets = std::filesystem::file_size(photo, absente); absente || octets > POIDS_MAX) return false;
    const auto contenu = fichiers::lire(photo);
    return contenu && convient(*contenu, extension_de(photo), COTE_MAX, POIDS_MAX);
}

std::filesystem::path alleger(const std::filesystem::path& source, const std::filesystem::path& sans_extension, int cote_max,
                              std::size_t poids_max) {
    const auto contenu = fichiers::lire(source);
    if (!contenu) throw std::filesystem::filesystem_error("", source, std::make_error_code(std::errc::no_such_file_or_directory));
    // Has to come before `lire`, which gives an empty image in this case too: the user would be
    // told that the picture is damaged.
    if (trop_grande(*contenu)) throw ErreurMetier(tr("Cette image est trop grande : 50 millions de pixels au plus."));

    const std::string extension = extension_de(source);
    // Appends the extension instead of replacing one, so a name with a dot stays whole: "photo.1"
    // becomes "photo.1.jpg".
    const auto poser = [&](const std::string& octets, const std::string& fin) {
        auto fichier = sans_extension;
        fichier += fichiers::en_chemin(fin);
        fichiers::ecrire(fichier, octets);
        return fichier;
    };
    const wxImage image = lire(*contenu, cote_max);
    // Decoded even when it may be kept unchanged, so that a damaged picture is reported and not
    // copied. Content of no known kind gets through and is copied further down.
    if (!image.IsOk() && (est_webp(*contenu) || gif::est_gif(*contenu) || format(*contenu)))
        throw ErreurMetier(tr("Cette image est abîmée : elle ne peut pas être lue. Choisissez-en une autre."));
    // An animation is copied whatever its weight, as encoding it would leave a single still
    // picture.
    if (gif::est_animee(*contenu) || convient(*contenu, extension, cote_max, poids_max)) return poser(*contenu, extension);
    const std::string octets = image.IsOk() ? encoder(reduire(image, cote_max), poids_max) : "";
    if (octets.empty()) return poser(*contenu, extension);
    return poser(octets, image.HasAlpha() ? ".png" : ".jpg");
}

std::optional<std::string> miniature(std::string_view contenu) {
    wxImage image = lire(contenu, COTE_MINIATURE);
    if (!image.IsOk()) return std::nullopt;
    // Shrunk before it is laid on white, which leaves fewer pixels to blend; the white has to come
    // before `ecrire`, since a JPEG keeps no alpha.
    image = reduire(image, COTE_MINIATURE);
    sur_blanc(image);
    const std::string octets = ecrire(image, false, QUALITE_MINIATURE);
    return octets.empty() ? std::nullopt : std::optional(octets);
}

}  // namespace photos

#pragma once
// Pictures made on the spot.

#include "base/fichiers.h"
#include "images/photos.h"

/// A BMP file whose four quarters are red, green, blue and black, read like a text; `grain` makes it heavy to compress.
inline std::string bmp(int largeur, int hauteur, bool grain = false) {
    const int ligne = (largeur * 3 + 3) / 4 * 4;
    std::string octets("BM");
    const auto ecrire = [&](std::uint32_t x, int n) {
        for (int i = 0; i < n; ++i) octets += static_cast<char>(x >> 8 * i & 255);
    };
    ecrire(static_cast<std::uint32_t>(54 + ligne * hauteur), 4);
    for (const std::uint32_t x : {0u, 54u, 40u, static_cast<std::uint32_t>(largeur), static_cast<std::uint32_t>(hauteur)})
        ecrire(x, 4);
    ecrire(1, 2), ecrire(24, 2);
    for (int i = 0; i < 6; ++i) ecrire(0, 4);
    octets.resize(54 + static_cast<std::size_t>(ligne) * static_cast<std::size_t>(hauteur));
    std::uint32_t hasard = 1;
    for (int y = 0; y < hauteur; ++y)
        for (int x = 0; x < largeur; ++x) {
            const int quart = (y < hauteur / 2 ? 2 : 0) + (x >= largeur / 2);  // the file begins at the bottom
            char* bvr =
                &octets[54 + static_cast<std::size_t>(y) * static_cast<std::size_t>(ligne) + static_cast<std::size_t>(x) * 3];
            hasard = hasard * 1664525 + 1013904223;
            for (int c = 0; c < 3; ++c)
                bvr[c] =
                    static_cast<char>((quart == 2 - c ? 220 : 20) + (grain ? static_cast<int>(hasard >> (8 + 6 * c) & 31) : 0));
        }
    return octets;
}

/// A JPEG as a phone writes it, lying as `orientation` says.
inline std::string photo_de_telephone(const std::filesystem::path& dossier, int largeur, int hauteur, int orientation,
                                      bool grain = false) {
    fichiers::ecrire(dossier / "brute.bmp", bmp(largeur, hauteur, grain));
    const auto jpeg = photos::alleger(dossier / "brute.bmp", dossier / "brute", 100'000, 100'000'000);
    std::string octets = fichiers::lire(jpeg).value();
    std::string exif(
        "\xFF\xE1\0\x22"
        "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0",
        36);
    exif[29] = static_cast<char>(orientation);
    return octets.insert(2, exif);
}

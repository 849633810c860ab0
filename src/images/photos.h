#pragma once
// Photos without a window: made light enough to keep, upright whatever way the phone was held, and drawn small for lists.

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace photos {

inline constexpr int COTE_MAX = 1200, COTE_MIN = 600, COTE_MINIATURE = 400;  // pixels of the longest side
inline constexpr std::size_t POIDS_MAX = 200 * 1024;
/// More pixels than this are refused before they are read: a small file may hold a picture that fills the memory.
inline constexpr std::int64_t PIXELS_MAX = 50'000'000;

/// How a JPEG says that it lies, 1 to 8 as its standard numbers them; 1, upright, for whatever is no such file.
int orientation_exif(std::string_view contenu);

struct Taille {
    int largeur = 0, hauteur = 0;
};
/// Read from the head of a JPEG, PNG, GIF, BMP or WEBP file.
std::optional<Taille> taille(std::string_view contenu);

/// Writes a photo upright, no larger than asked and as light as its size allows, and gives the file: `sans_extension` with
/// the extension that suits it. One that needs no change, moves, or can't be read is copied as it is. Throws an ErreurMetier
/// when it has too many pixels, and std::filesystem::filesystem_error.
std::filesystem::path alleger(const std::filesystem::path& source, const std::filesystem::path& sans_extension,
                              int cote_max = COTE_MAX, std::size_t poids_max = POIDS_MAX);

/// Whether `alleger` would keep a photo as it is.
bool est_legere(const std::filesystem::path& photo);

/// A small JPEG of a picture, on white; nothing when it can't be read.
std::optional<std::string> miniature(std::string_view contenu);

}  // namespace photos

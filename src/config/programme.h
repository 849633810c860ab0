#pragma once
// Which program a file holds: written into each of them, so that updates and who publishes them need not believe its name.
//
//     [[gnu::used]] static constexpr programme::Marque MARQUE("caldor", SCHEMA_VERSION);

#include "config/version.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace programme {

#if defined(_WIN32)
inline constexpr std::string_view SYSTEME = "windows";
#elif defined(__APPLE__)
inline constexpr std::string_view SYSTEME = "macos";
#else
inline constexpr std::string_view SYSTEME = "linux";
#endif

/// "programme-vernalis caldor 1.0.0 linux 0.46\n"
struct Marque {
    static constexpr std::string_view DEBUT = "programme-vernalis ";
    char texte[80] = {};

    constexpr Marque(std::string_view nom, std::string_view schema) {
        char* ici = texte;
        for (const std::string_view partie :
             {DEBUT, nom, std::string_view(" "), std::string_view(APP_VERSION), std::string_view(" "), SYSTEME,
              std::string_view(" "), schema, std::string_view("\n")})
            for (const char c : partie) *ici++ = c;
    }
};

struct Programme {
    std::string nom, version, systeme, schema;  // the last one: of the bases it works on
};
/// Nothing when the file is none of ours, or can't be read.
std::optional<Programme> lire(const std::filesystem::path& fichier);

}  // namespace programme

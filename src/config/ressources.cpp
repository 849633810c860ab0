#include "config/ressources.h"

#include "base/fichiers.h"
#include "config/chemins.h"
#include "config/version.h"

#include <cstdlib>
#include <ctime>
#include <fstream>
#include <stdexcept>
#include <string>

#ifdef VERNALIS_EMPAQUETE
extern "C" const char vernalis_ressources[];
extern "C" const char vernalis_ressources_fin[];
#endif

namespace ressources {

namespace fs = std::filesystem;

void extraire_tar(std::string_view archive, const fs::path& dossier) {
    constexpr std::size_t BLOC = 512;
    const auto champ = [](std::string_view entete, std::size_t debut, std::size_t taille) {
        const auto brut = entete.substr(debut, taille);
        return std::string(brut.substr(0, brut.find('\0')));
    };
    while (archive.size() >= BLOC && archive[0] != '\0') {
        const auto entete = archive.substr(0, BLOC);
        const std::string prefixe = champ(entete, 345, 155);
        const std::string nom = entete.substr(257, 6) == std::string_view("ustar\0", 6) && !prefixe.empty()
                                    ? prefixe + "/" + champ(entete, 0, 100)
                                    : champ(entete, 0, 100);
        const std::size_t taille = std::strtoull(champ(entete, 124, 12).c_str(), nullptr, 8);
        archive.remove_prefix(BLOC);
        if (taille > archive.size()) throw std::runtime_error("resource archive cut short");
        if (entete[156] == '0' || entete[156] == '\0') {
            const fs::path relatif = fichiers::en_chemin(nom).lexically_normal();
            if (relatif.is_absolute() || relatif.begin()->string() == "..")
                throw std::runtime_error("resource outside its folder: " + nom);
            fs::create_directories((dossier / relatif).parent_path());
            std::ofstream fichier(dossier / relatif, std::ios::binary);
            if (!fichier.write(archive.data(), static_cast<std::streamsize>(taille)).flush())
                throw fs::filesystem_error("write", dossier / relatif, std::make_error_code(std::errc::io_error));
        }
        archive.remove_prefix(std::min(archive.size(), (taille + BLOC - 1) / BLOC * BLOC));
    }
}

#ifdef VERNALIS_EMPAQUETE

static fs::path dossier_cache() {
    for (const auto& [variable, suite] : {std::pair{"LOCALAPPDATA", ""}, {"XDG_CACHE_HOME", ""}, {"HOME", ".cache"}})
        if (const char* valeur = std::getenv(variable); valeur && *valeur) return fichiers::en_chemin(valeur) / suite;
    return chemins::executable().parent_path();
}

fs::path deballer() {
    // The digest of the archive tells apart two builds of one version.
    const fs::path dossier = dossier_cache() / "vernalis" / (std::string(APP_VERSION) + "-" VERNALIS_EMPREINTE);
    if (fs::exists(dossier)) return dossier;
    // Unpacked beside, then moved: a folder that exists is whole, also when two programs start at once.
    fs::path neuf = dossier;
    neuf += "." + std::to_string(reinterpret_cast<std::uintptr_t>(&neuf) ^ static_cast<std::uintptr_t>(std::time(nullptr)));
    fs::create_directories(neuf);
    extraire_tar({vernalis_ressources, static_cast<std::size_t>(vernalis_ressources_fin - vernalis_ressources)}, neuf);
    std::error_code erreur;
    fs::rename(neuf, dossier, erreur);
    if (erreur) fs::remove_all(neuf);
    return dossier;
}

#endif

}  // namespace ressources

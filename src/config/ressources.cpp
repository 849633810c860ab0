#include "config/ressources.h"

#include "base/fichiers.h"
#include "base/processus.h"
#include "config/chemins.h"
#include "config/version.h"

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#ifdef _WIN32
#include <process.h>
#else
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#endif

#ifdef VERNALIS_EMPAQUETE
extern "C" const char vernalis_ressources[];
extern "C" const char vernalis_ressources_fin[];
#endif

namespace ressources {

namespace fs = std::filesystem;

namespace {

/// One member of an archive. Its texts end at a NUL, its numbers are octal.
struct Entete {
    std::string_view brut;

    std::string texte(std::size_t debut, std::size_t taille) const {
        const auto champ = brut.substr(debut, taille);
        return std::string(champ.substr(0, champ.find('\0')));
    }
    std::size_t nombre(std::size_t debut, std::size_t taille) const {
        return std::strtoull(texte(debut, taille).c_str(), nullptr, 8);
    }
    char genre() const { return brut[156] ? brut[156] : '0'; }
    std::string nom() const {
        const std::string prefixe = texte(345, 155);
        return brut.substr(257, 6) == std::string_view("ustar\0", 6) && !prefixe.empty() ? prefixe + "/" + texte(0, 100)
                                                                                         : texte(0, 100);
    }
};

/// A name inside the folder.
fs::path dedans(const fs::path& nom) {
    const fs::path relatif = nom.lexically_normal();
    if (relatif.empty() || relatif.is_absolute() || relatif.begin()->string() == "..")
        throw std::runtime_error("resource outside its folder: " + fichiers::en_texte(nom));
    return relatif;
}

/// Written beside, then moved: a file of the right size is whole, also when two programs start at once.
void ecrire(const fs::path& chemin, std::string_view contenu, bool executable) {
    std::error_code absent, refuse;
    const auto entier = [&] { return fs::is_regular_file(chemin, absent) && fs::file_size(chemin, absent) == contenu.size(); };
    if (entier()) return;
    fs::create_directories(chemin.parent_path());
    fs::path neuf = chemin;
    neuf += "." + std::to_string(getpid());
    errno = 0;
    std::ofstream fichier(neuf, std::ios::binary);
    if (!fichier.write(contenu.data(), static_cast<std::streamsize>(contenu.size())).flush()) {
        const std::error_code raison(errno ? errno : EIO, std::generic_category());
        fichier.close();
        fs::remove(neuf, absent);  // a full disk has no room for it
        throw fs::filesystem_error("write", neuf, raison);
    }
    fichier.close();
    if (executable) fs::permissions(neuf, fs::perms(0755));
    fs::rename(neuf, chemin, refuse);
    if (!refuse) return;
    fs::remove(neuf, absent);
    // Windows replaces no file that the other program reads already.
    if (!entier()) throw fs::filesystem_error("rename", chemin, refuse);
}

void lier(const fs::path& dossier, const fs::path& nom, const std::string& cible) {
    dedans(nom.parent_path() / fichiers::en_chemin(cible));
    std::error_code absent;
    if (fs::exists(dossier / nom, absent)) return;
    fs::create_directories((dossier / nom).parent_path());
    fs::remove(dossier / nom, absent);  // a link to what is no more
    fs::create_symlink(fichiers::en_chemin(cible), dossier / nom, absent);
    if (absent && !fs::exists(dossier / nom)) throw fs::filesystem_error("symlink", dossier / nom, absent);
}

}  // namespace

void extraire_tar(std::string_view archive, const fs::path& dossier) {
    constexpr std::size_t BLOC = 512;
    std::string nom_long, cible_longue;  // what is too long for a header comes in a member before it
    while (archive.size() >= BLOC && archive[0] != '\0') {
        const Entete entete{archive.substr(0, BLOC)};
        const std::size_t taille = entete.nombre(124, 12);
        archive.remove_prefix(BLOC);
        if (taille > archive.size()) throw std::runtime_error("resource archive cut short");
        const std::string_view contenu = archive.substr(0, taille);
        archive.remove_prefix(std::min(archive.size(), (taille + BLOC - 1) / BLOC * BLOC));
        if (entete.genre() == 'L' || entete.genre() == 'K') {
            (entete.genre() == 'L' ? nom_long : cible_longue) = contenu.substr(0, contenu.find('\0'));
            continue;
        }
        const std::string nom = nom_long.empty() ? entete.nom() : nom_long;
        if (entete.genre() == '0')
            ecrire(dossier / dedans(fichiers::en_chemin(nom)), contenu, entete.nombre(100, 8) & 0100);
        else if (entete.genre() == '2')
            lier(dossier, dedans(fichiers::en_chemin(nom)), cible_longue.empty() ? entete.texte(157, 100) : cible_longue);
        nom_long.clear(), cible_longue.clear();
    }
}

/// A lock that ends with the program; Windows refuses to move a folder that holds an open file.
static bool tenir([[maybe_unused]] const fs::path& dossier, [[maybe_unused]] bool seul) {
#ifdef _WIN32
    static std::ofstream tenu;
    if (!seul) tenu.open(dossier / ".en-service");
    return true;
#else
    const int fd = open((dossier / ".en-service").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    if (fd < 0) return false;
    const bool tenu = flock(fd, (seul ? LOCK_EX : LOCK_SH) | LOCK_NB) == 0;
    if (seul || !tenu) close(fd);
    return tenu;
#endif
}

void garder_seul(const fs::path& dossier) {
    tenir(dossier, false);
    for (const fs::path& autre : fichiers::sous_dossiers(dossier.parent_path())) {
        if (autre == dossier || !tenir(autre, true)) continue;
        std::error_code refuse;
        fs::path vieux = autre;
        if (vieux.extension() != ".vieux") vieux += ".vieux";
        if (vieux != autre) fs::rename(autre, vieux, refuse);
        if (!refuse) fs::remove_all(vieux, refuse);
    }
}

#ifdef VERNALIS_EMPAQUETE

/// Where this user's programs keep what can be made again; beside the program when they may not write there.
static std::vector<fs::path> caches() {
    std::vector<fs::path> dossiers;
    for (const auto& [variable, suite] : {std::pair{"LOCALAPPDATA", ""}, {"XDG_CACHE_HOME", ""}, {"HOME", ".cache"}})
        if (const std::string valeur = processus::variable(variable); !valeur.empty())
            dossiers.push_back(fichiers::en_chemin(valeur) / suite);
    dossiers.push_back(chemins::executable().parent_path());
    return dossiers;
}

fs::path deballer() {
    const std::string_view archive{vernalis_ressources, static_cast<std::size_t>(vernalis_ressources_fin - vernalis_ressources)};
    const auto dossiers = caches();
    for (const fs::path& cache : dossiers) {
        // The digest of the archive tells apart two builds of one version.
        const fs::path dossier = cache / "vernalis" / "ressources" / (std::string(APP_VERSION) + "-" VERNALIS_EMPREINTE);
        try {
            fs::create_directories(dossier);
            garder_seul(dossier);
            extraire_tar(archive, dossier);
            return dossier;
        } catch (const fs::filesystem_error&) {
            if (cache == dossiers.back()) throw;
        }
    }
    return {};
}

#endif

}  // namespace ressources

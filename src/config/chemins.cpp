#include "config/chemins.h"

#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/produit.h"
#include "config/ressources.h"

#include <vector>

#ifdef _WIN32
#include <windows.h>
#elif defined(__APPLE__)
#include <mach-o/dyld.h>
#endif

namespace fs = std::filesystem;
using processus::variable;

namespace {

fs::path lire_executable() {
    std::error_code erreur;
#ifdef _WIN32
    wchar_t tampon[32768];
    const DWORD n = GetModuleFileNameW(nullptr, tampon, 32768);
    return fs::weakly_canonical(fs::path(std::wstring(tampon, n)), erreur);
#elif defined(__APPLE__)
    char tampon[4096];
    uint32_t taille = sizeof tampon;
    return _NSGetExecutablePath(tampon, &taille) == 0 ? fs::weakly_canonical(tampon, erreur) : fs::path();
#else
    return fs::read_symlink("/proc/self/exe", erreur);
#endif
}

[[maybe_unused]] fs::path profil_local() {
    const std::string local = variable("LOCALAPPDATA");
    if (!local.empty()) return fichiers::en_chemin(local);
    return fichiers::en_chemin(variable("USERPROFILE")) / "AppData" / "Local";
}

#ifndef VERNALIS_EMPAQUETE
/// The source tree around the program, wherever the tree stands now; for one built elsewhere, the tree that it was built from.
const fs::path& sources() {
    static const fs::path racine = [] {
        for (fs::path dossier = chemins::executable().parent_path(); dossier.has_relative_path(); dossier = dossier.parent_path())
            if (fs::exists(dossier / "CMakePresets.json")) return dossier;
        return fs::path(VERNALIS_RACINE);
    }();
    return racine;
}
#endif

}  // namespace

namespace chemins {

void initialiser() {
    executable();
#ifdef _WIN32
    SetConsoleOutputCP(CP_UTF8);  // as all our texts are
#endif
}

const Chemin& executable() {
    static const Chemin chemin = lire_executable();
    return chemin;
}

bool est_empaquete() {
#ifdef VERNALIS_EMPAQUETE
    return true;
#else
    return false;
#endif
}

Chemin bibliotheque(const char* nom) {
    for (const Chemin& dossier : {executable().parent_path(), resource_path("vendor/windows")})
        if (std::error_code absente; fs::exists(dossier / nom, absente)) return dossier / nom;
    return nom;
}

bool sous_dossier_programmes(std::string_view dossier, const std::vector<std::string>& programmes) {
    const auto norme = [](std::string_view chemin) {
        std::string s = remplacer(minuscules(chemin), "/", "\\");
        while (s.ends_with('\\')) s.pop_back();
        return s + "\\";
    };
    for (const auto& programme : programmes)
        if (!programme.empty() && norme(dossier).starts_with(norme(programme))) return true;
    return false;
}

bool donnees_dans_profil() {
#if defined(_WIN32) && defined(VERNALIS_EMPAQUETE)
    const std::string systeme = variable("SystemDrive").empty() ? "C:" : variable("SystemDrive");
    std::vector<std::string> programmes;
    for (const auto& dossier : {variable("ProgramFiles"), variable("ProgramFiles(x86)"), variable("ProgramW6432"),
                                systeme + "/Program Files", systeme + "/Program Files (x86)"})
        if (!dossier.empty()) {
            std::error_code erreur;
            programmes.push_back(fichiers::en_texte(fs::weakly_canonical(fichiers::en_chemin(dossier), erreur)));
        }
    return sous_dossier_programmes(fichiers::en_texte(executable().parent_path()), programmes);
#else
    return false;
#endif
}

}  // namespace chemins

fs::path resource_path(std::string_view relatif) {
#ifdef VERNALIS_EMPAQUETE
    static const fs::path racine = ressources::deballer();
#else
    const fs::path& racine = sources();
#endif
    return (racine / fichiers::en_chemin(relatif)).make_preferred();
}

fs::path user_data_path(std::string_view relatif) {
    fs::path racine;
#ifdef VERNALIS_EMPAQUETE
    racine = chemins::donnees_dans_profil() ? profil_local() / produit::actuel().nom : chemins::executable().parent_path();
#else
    // Development runs and tests may keep the station's files away from the source tree.
    const std::string ailleurs = variable("VERNALIS_DONNEES");
    racine = ailleurs.empty() ? sources() : fichiers::en_chemin(ailleurs);
#endif
    return (racine / fichiers::en_chemin(relatif)).make_preferred();
}

/*
 * Works out where the program, its resources and its data lie, in a development run or, under
 * VERNALIS_EMPAQUETE, a packaged one. The path of the executable is read once and kept; the search
 * for the source tree and the choice of the profile start from it and are kept too. Data paths
 * pass through `racine_donnees`, which picks a root, and the relative part is joined last.
 * `initialiser` has to come before anything renames the program.
 */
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

// A filesystem error gives an empty path instead of an exception.
fs::path lire_executable() {
    std::error_code erreur;
#ifdef _WIN32
    // Room for the longest path that Windows allows, with its final zero.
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

#ifndef VERNALIS_EMPAQUETE
/// The source tree around the program, wherever the tree stands now; for one built elsewhere, the tree that it was built from.
const fs::path& sources() {
    static const fs::path racine = [] {
        // Climbs from the program's folder and stops at the root of the disk, whose parent is
        // itself: without that test the loop would never end.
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
    // Both folders are computed before the first test, so a packaged build has its resources
    // unpacked even when the library lies beside the program.
    for (const Chemin& dossier : {executable().parent_path(), resource_path("vendor/windows")})
        if (std::error_code absente; fs::exists(dossier / nom, absente)) return dossier / nom;
    return nom;
}

bool sous_dossier_programmes(std::string_view dossier, const std::vector<std::string>& programmes) {
    // The closing backslash makes the prefix test stop at a whole folder name: "C:/Program Files"
    // becomes "c:\program files\", which doesn't match "c:\program files old\".
    const auto norme = [](std::string_view chemin) {
        std::string s = remplacer(minuscules(chemin), "/", "\\");
        while (s.ends_with('\\')) s.pop_back();
        return s + "\\";
    };
    // An empty entry would become "\" and match network paths, so it is skipped.
    for (const auto& programme : programmes)
        if (!programme.empty() && norme(dossier).starts_with(norme(programme))) return true;
    return false;
}

#ifdef VERNALIS_EMPAQUETE
static bool sous_les_programmes([[maybe_unused]] const Chemin& dossier) {
#ifdef _WIN32
    const std::string systeme = variable("SystemDrive").empty() ? "C:" : variable("SystemDrive");
    std::vector<std::string> programmes;
    // The usual names on the system drive stand in for variables that are not set.
    for (const auto& connu : {variable("ProgramFiles"), variable("ProgramFiles(x86)"), variable("ProgramW6432"),
                              systeme + "/Program Files", systeme + "/Program Files (x86)"})
        if (!connu.empty()) {
            std::error_code erreur;
            // Resolved as the executable's path was, so that the two texts can be compared.
            programmes.push_back(fichiers::en_texte(fs::weakly_canonical(fichiers::en_chemin(connu), erreur)));
        }
    return sous_dossier_programmes(fichiers::en_texte(dossier), programmes);
#else
    return false;
#endif
}
#endif

bool donnees_dans_profil() {
#ifdef VERNALIS_EMPAQUETE
    // Settled once, so that data can't change folders during a run. The program folders come
    // first: an administrator could write there, yet his data still goes to the profile.
    static const bool profil = [] {
        const Chemin dossier = executable().parent_path();
        return sous_les_programmes(dossier) || !(fichiers::modifiable(dossier) || fichiers::modifiable(dossier / "config"));
    }();
    return profil;
#else
    return false;
#endif
}

Chemin profil() {
#ifdef _WIN32
    const std::string local = variable("LOCALAPPDATA");
    return local.empty() ? fichiers::en_chemin(variable("USERPROFILE")) / "AppData" / "Local" : fichiers::en_chemin(local);
#else
    const std::string choisi = variable("XDG_DATA_HOME");
    return choisi.empty() ? fichiers::en_chemin(variable("HOME")) / ".local/share" : fichiers::en_chemin(choisi);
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

static fs::path racine_donnees(const Produit& produit) {
    // Taken as it is, without the product's name: products started with this variable share one
    // folder, while in the profile each has its own.
    if (const std::string ailleurs = variable("VERNALIS_DONNEES"); !ailleurs.empty()) return fichiers::en_chemin(ailleurs);
    if (chemins::donnees_dans_profil()) return chemins::profil() / produit.nom;
#ifdef VERNALIS_EMPAQUETE
    return chemins::executable().parent_path();
#else
    return sources();
#endif
}

fs::path user_data_path(const Produit& produit, std::string_view relatif) {
    return (racine_donnees(produit) / fichiers::en_chemin(relatif)).make_preferred();
}

// Asks for the product at each call: a path requested before `produit::choisir` would be that of
// the default product.
fs::path user_data_path(std::string_view relatif) {
    return user_data_path(produit::actuel(), relatif);
}

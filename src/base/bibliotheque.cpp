/*
 * Names a shared library as the platform does, loads it, and finds its functions by name. The
 * constructor keeps the handle in poignee_, and adresse() searches that library through it. Both
 * throw std::runtime_error on failure, so an object that exists has a library loaded, and an
 * address that is returned is not null.
 */
#include "base/bibliotheque.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"

#include <stdexcept>

#ifdef _WIN32
#include <windows.h>
#include <system_error>
#else
#include <dlfcn.h>
#endif

// With "x" and "5": libx.so.5 on Linux, libx.5.dylib on macOS, and libx.dll on Windows, where the
// version plays no part.
std::string Bibliotheque::fichier(const std::string& nom, [[maybe_unused]] const std::string& version) {
#if defined(_WIN32)
    return "lib" + nom + ".dll";
#elif defined(__APPLE__)
    return "lib" + nom + "." + version + ".dylib";
#else
    return "lib" + nom + ".so." + version;
#endif
}

#ifdef _WIN32

Bibliotheque::Bibliotheque(const std::filesystem::path& fichier) {
    // With a path, the libraries beside it are found too.
    const DWORD options = fichier.is_absolute() ? LOAD_WITH_ALTERED_SEARCH_PATH : 0;
    poignee_ = LoadLibraryExW(fichier.c_str(), nullptr, options);
    if (!poignee_) throw std::runtime_error(en_mots({static_cast<int>(GetLastError()), std::system_category()}));
}

void* Bibliotheque::adresse(const char* nom) const {
    void* adresse = reinterpret_cast<void*>(GetProcAddress(static_cast<HMODULE>(poignee_), nom));
    if (!adresse) throw std::runtime_error(std::string("Fonction absente : ") + nom);
    return adresse;
}

#else

// RTLD_NOW resolves the functions at once, so a missing dependency fails here and not at a later
// call; RTLD_LOCAL keeps the library's names from those loaded after it.
Bibliotheque::Bibliotheque(const std::filesystem::path& fichier) : poignee_(dlopen(fichier.c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!poignee_) throw std::runtime_error(dlerror());
}

void* Bibliotheque::adresse(const char* nom) const {
    void* adresse = dlsym(poignee_, nom);
    if (!adresse) throw std::runtime_error(std::string("Fonction absente : ") + nom);
    return adresse;
}

#endif

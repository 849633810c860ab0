#pragma once
// A shared library opened at run time, for what a station may not have. It stays loaded until the process ends:
// such libraries keep threads and handlers of their own.

#include <filesystem>
#include <string>

class Bibliotheque {
public:
    /// Its file on this system: that of "mariadb", "3" is "libmariadb.so.3" on Linux.
    static std::string fichier(const std::string& nom, const std::string& version);

    /// A path, or a bare name that the system looks up. Throws std::runtime_error with the system's reason.
    explicit Bibliotheque(const std::filesystem::path& fichier);

    /// A function of the library, as its header declares it: `bib.trouver(api.fermer, "client_close")`. Throws
    /// std::runtime_error when it is missing.
    template <typename Fonction>
    void trouver(Fonction*& fonction, const char* nom) const {
        fonction = reinterpret_cast<Fonction*>(adresse(nom));
    }

private:
    void* adresse(const char* nom) const;

    void* poignee_ = nullptr;
};

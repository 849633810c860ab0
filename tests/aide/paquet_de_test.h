#pragma once
// A version of the suite whose programs are scripts, and the package that brings it.

#include "aide/dossier.h"
#include "base/processus.h"
#include "config/programme.h"
#include "services/maj/maj_service.h"
#include "utils/crypto.h"

#include <map>

/// `fait` is what it does when it is started.
inline std::string programme_de_test(const std::string& nom, const std::string& version, const std::string& fait = "exit 0") {
    return "#!/bin/sh\n# programme-vernalis " + nom + " " + version + " " + std::string(programme::SYSTEME) + " 0.99\n" + fait +
           "\n";
}

/// The content of a package that holds these files.
inline std::string paquet_de_test(const std::map<std::string, std::string>& fichiers) {
    const DossierDeTest dossier;
    std::vector<std::string> tar = {"tar", "-C", (dossier / "dans").string(), "-cJf", (dossier / "paquet").string()};
    for (const auto& [nom, contenu] : fichiers) {
        std::filesystem::permissions(dossier.poser("dans/" + nom, contenu), std::filesystem::perms(0755));
        tar.push_back(nom);
    }
    if (const auto fait = processus::executer(tar); !fait.reussi()) throw std::runtime_error(fait.sortie);
    return dossier.lire("paquet");
}

inline MiseAJour annoncer(const std::string& version, const std::string& paquet) {
    return {.version = version,
            .taille = static_cast<std::int64_t>(paquet.size()),
            .sha256 = crypto::en_hexa(crypto::sha256(paquet))};
}

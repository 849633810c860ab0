#pragma once
// The certificate of the gateway: two files in a folder of the station. It is made once and kept, since phones know the gateway
// by its fingerprint; one of a public authority, laid there under the same names, serves as it is.

#include <filesystem>
#include <string>
#include <vector>

namespace certificat {

struct Fichiers {
    std::filesystem::path certificat, cle;  // PEM; the key can be read by its owner alone
};
Fichiers chemins(const std::filesystem::path& dossier);

/// Makes both when one is missing, and keeps the one that was there under another name. `adresses` are those of this machine;
/// what is none is left out. Throws an ErreurMetier or std::filesystem::filesystem_error.
Fichiers assurer(const std::filesystem::path& dossier, const std::vector<std::string>& adresses = {});

/// SHA-256 of the certificate: "A1:B2:…". Throws an ErreurMetier for a file that holds none.
std::string empreinte(const std::filesystem::path& certificat);

}  // namespace certificat

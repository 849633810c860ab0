#pragma once
// Updates of the program by itself. The publisher places on his mirrors a manifest, its signature, and one package for each
// system; what a mirror serves is believed for two reasons alone: the signature, made with the publisher's key, and the digest
// that the signed manifest gives of the package. What becomes of a package is told by `maj_programmes.h`.

#include "base/erreurs.h"
#include "base/value.h"
#include "config/programme.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// A manifest or package that is not to be trusted.
class MajInvalide : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};
/// This station can't install: why, and what to do.
class MajImpossible : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

/// An update offered to this station.
struct MiseAJour {
    std::string version;
    std::string date;     // YYYY-MM-DD, may be empty
    std::string notes;    // may be empty
    std::string fichier;  // the package, on the mirrors
    std::int64_t taille = 0;
    std::string sha256;
    std::string miroir = {};                     // the address that offered it
    std::string manifeste = {}, signature = {};  // the publisher's word, for who installs it after us
};

namespace maj {

using Chemin = std::filesystem::path;

// The manifest --------------------------------------------------------------------------------------------------

constexpr const char* NOM_MANIFESTE = "manifeste.json";
constexpr const char* NOM_SIGNATURE = "manifeste.json.sig";
constexpr std::size_t TAILLE_MAX_MANIFESTE = 65'536;
constexpr std::int64_t TAILLE_MAX_PAQUET = 1 << 30;

/// The numbers of "1.2.0", to compare: without the zeros that end it. Throws MajInvalide when it is no version.
std::vector<std::uint64_t> version_tuple(std::string_view version);

/// What a manifest offers this system; nothing when that is not newer. Throws MajInvalide when it is not the publisher's
/// own word about the running product.
std::optional<MiseAJour> lire_manifeste(std::string_view manifeste, std::string_view signature_hex,
                                        std::string_view version_en_service = APP_VERSION,
                                        std::string_view systeme_cible = programme::SYSTEME);
/// The signature that goes with a manifest, for who publishes it.
std::string signer_manifeste(const Octets& cle_privee, std::string_view manifeste);

// The package ---------------------------------------------------------------------------------------------------

/// Throws MajInvalide unless the file is the one that was announced.
void verifier_paquet(const Chemin& paquet, const MiseAJour& maj);

}  // namespace maj

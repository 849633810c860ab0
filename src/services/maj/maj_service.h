#pragma once
// Updates of the program by itself. The publisher places on his mirrors a manifest, its signature, and one executable for
// each system; what a mirror serves is believed for two reasons alone: the signature, made with the publisher's key, and the
// digest that the signed manifest gives of the package.
//
// A package takes the place of the running executable E, which goes on from `E.ancien`. The new version runs from the next
// start, and that start removes the old one.

#include "base/erreurs.h"
#include "base/value.h"
#include "config/version.h"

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
    std::string miroir = {};  // the address that offered it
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

/// "windows", "macos" or "linux".
std::string_view systeme();

/// What a manifest offers this system; nothing when that is not newer. Throws MajInvalide when it is not the publisher's
/// own word about the running product.
std::optional<MiseAJour> lire_manifeste(std::string_view manifeste, std::string_view signature_hex,
                                        std::string_view version_en_service = APP_VERSION,
                                        std::string_view systeme_cible = systeme());
/// The signature that goes with a manifest, for who publishes it.
std::string signer_manifeste(const Octets& cle_privee, std::string_view manifeste);

// The package ---------------------------------------------------------------------------------------------------

/// Throws MajInvalide unless the file is the one that was announced.
void verifier_paquet(const Chemin& paquet, const MiseAJour& maj);

/// The executable that updates replace; none in a development run.
std::optional<Chemin> executable();
/// Where its next version is downloaded.
Chemin chemin_nouveau(const Chemin& exe);
/// Where its previous version waits for the next start.
Chemin chemin_ancien(const Chemin& exe);

/// Why no update can be installed here, ready to show; empty when one can.
std::string motif_non_installable(const std::optional<Chemin>& exe = executable());

/// Puts a package in the place of `exe` and gives the path of the version set aside. Throws MajInvalide or MajImpossible
/// with the old version still in its place.
Chemin installer(const Chemin& paquet, const MiseAJour& maj, const Chemin& exe);

/// Removes what an earlier update left. Called once, at the start; never fails.
void nettoyer(const std::optional<Chemin>& exe = executable());

}  // namespace maj

/*
 * Decides what the text from a mirror is worth and how versions compare. lire_manifeste checks the
 * signature over the raw bytes before it parses them, then the product, the version and the
 * package for this system, and returns an offer only when they all fit. verifier_paquet later
 * holds the downloaded file against the size and digest of that offer. Signing and checking build
 * the signed text with the same helper, message_signe, so that both sides agree on its bytes.
 */
#include "services/maj/maj_service.h"

#include "base/textes.h"
#include "config/produit.h"
#include "utils/crypto.h"
#include "utils/langues.h"

#include <algorithm>
#include <charconv>
#include <nlohmann/json.hpp>

namespace fs = std::filesystem;
using nlohmann::json;

namespace maj {

namespace {

/// Stands before the manifest in what is signed, so that no other text signed with this key is ever taken for one.
constexpr std::string_view PREFIXE = "vernalis-maj-v1\n";

/// A member as text, empty when it is missing.
std::string texte(const json& objet, const char* cle) {
    const auto membre = objet.find(cle);
    if (membre == objet.end() || membre->is_null()) return {};
    return membre->is_string() ? membre->get<std::string>() : membre->dump();
}

bool est_nom_de_paquet(std::string_view nom) {
    // A plain file name: it begins with a letter or digit and holds neither a slash nor two dots
    // in a row, so it can't lead to another folder.
    const auto simple = [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return !nom.empty() && nom.size() <= 121 && simple(nom.front()) && nom.find("..") == nom.npos &&
           std::all_of(nom.begin(), nom.end(), [&](char c) { return simple(c) || c == '.' || c == '_' || c == '-'; });
}

}  // namespace

// "1.2.0" gives {1, 2}, and "1.10" gives {1, 10}, which is above the {1, 9} of "1.9". A lone 0
// stays. A part with other characters, as in "1.2-beta", a number too big for 64 bits, or a fifth
// part is refused.
std::vector<std::uint64_t> version_tuple(std::string_view version) {
    std::vector<std::uint64_t> nombres;
    const auto morceaux = decouper(rogner(version), ".");
    for (const std::string& morceau : morceaux) {
        std::uint64_t nombre = 0;
        const char* fin = morceau.data() + morceau.size();
        const auto [lu, erreur] = std::from_chars(morceau.data(), fin, nombre);
        if (erreur != std::errc() || lu != fin || morceaux.size() > 4)
            throw MajInvalide(tr("Numéro de version illisible : '{version}'.", {{"version", rogner(version)}}));
        nombres.push_back(nombre);
    }
    while (nombres.size() > 1 && nombres.back() == 0) nombres.pop_back();
    return nombres;
}

static std::string message_signe(std::string_view manifeste) {
    return std::string(PREFIXE).append(manifeste);
}

std::string signer_manifeste(const Octets& cle_privee, std::string_view manifeste) {
    return crypto::en_hexa(crypto::signer(cle_privee, message_signe(manifeste)));
}

std::optional<MiseAJour> lire_manifeste(std::string_view manifeste, std::string_view signature_hex,
                                        std::string_view version_en_service, std::string_view systeme_cible) {
    const Produit& produit = produit::actuel();
    if (manifeste.size() > TAILLE_MAX_MANIFESTE) throw MajInvalide(tr("Manifeste trop volumineux."));
    std::string chiffres(signature_hex);
    // Drops blanks such as a line end after the signature, so that only the digits are read.
    std::erase_if(chiffres, [](char c) { return longueur_blanc({&c, 1}) > 0; });
    const auto signature = crypto::lire_hexa(chiffres);
    if (!signature) throw MajInvalide(tr("Signature illisible."));
    // One matching key is enough, and a key that doesn't read as hexadecimal is passed over.
    const bool de_l_editeur = std::ranges::any_of(produit.cles_maj, [&](const std::string& publique) {
        const auto cle = crypto::lire_hexa(publique);
        return cle && crypto::verifier(*cle, message_signe(manifeste), *signature);
    });
    if (!de_l_editeur) throw MajInvalide(tr("Signature du manifeste incorrecte."));

    // From here on it is the publisher who speaks.
    const json lu = json::parse(manifeste, nullptr, false);
    if (lu.is_discarded()) throw MajInvalide(tr("Manifeste illisible."));
    if (!lu.is_object() || lu.value("format", json()) != 1) throw MajInvalide(tr("Format de manifeste inconnu."));
    if (texte(lu, "produit") != produit.maj)
        throw MajInvalide(tr("Ce manifeste n'est pas celui de {produit}.", {{"produit", produit.nom}}));

    MiseAJour maj = {.version = texte(lu, "version"), .date = texte(lu, "date"), .notes = texte(lu, "notes")};
    // An offer that is not newer is no error: the caller gets nothing, as he does below when there
    // is no package for this system.
    if (version_tuple(maj.version) <= version_tuple(version_en_service)) return {};
    const json paquets = lu.value("paquets", json());
    const json paquet = paquets.is_object() ? paquets.value(systeme_cible, json()) : json();
    if (!paquet.is_object()) return {};

    maj.fichier = texte(paquet, "fichier");
    if (!est_nom_de_paquet(maj.fichier)) throw MajInvalide(tr("Nom de paquet refusé."));
    const auto empreinte = crypto::lire_hexa(texte(paquet, "sha256"));
    if (!empreinte || empreinte->size() != 32) throw MajInvalide(tr("Empreinte du paquet illisible."));
    // Written again from its bytes, so that verifier_paquet can compare plain text even if the
    // manifest used capital digits.
    maj.sha256 = crypto::en_hexa(*empreinte);
    const json taille = paquet.value("taille", json());
    // A whole number from 1 to 1,073,741,824; a missing member is null and fails the first test.
    if (!taille.is_number_integer() || taille < 1 || taille > TAILLE_MAX_PAQUET)
        throw MajInvalide(tr("Taille du paquet refusée."));
    maj.taille = taille;
    // Kept byte for byte, since the signature covers this exact text and installer may pass both
    // on to a raised run.
    maj.manifeste = manifeste;
    maj.signature = signature_hex;
    return maj;
}

void verifier_paquet(const Chemin& paquet, const MiseAJour& maj) {
    std::error_code erreur;
    // The size costs little to read, so it is compared before the whole file goes through the
    // digest.
    if (!fs::is_regular_file(paquet, erreur) || fs::file_size(paquet, erreur) != static_cast<std::uintmax_t>(maj.taille))
        throw MajInvalide(tr("Le paquet téléchargé n'a pas la taille annoncée."));
    if (crypto::en_hexa(crypto::sha256_fichier(paquet)) != maj.sha256)
        throw MajInvalide(tr("Le paquet téléchargé ne correspond pas à son empreinte."));
}

}  // namespace maj

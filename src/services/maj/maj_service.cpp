#include "services/maj/maj_service.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "utils/crypto.h"
#include "utils/integration_bureau.h"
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
    const auto simple = [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return !nom.empty() && nom.size() <= 121 && simple(nom.front()) && nom.find("..") == nom.npos &&
           std::all_of(nom.begin(), nom.end(), [&](char c) { return simple(c) || c == '.' || c == '_' || c == '-'; });
}

Chemin avec_suffixe(Chemin exe, const char* suffixe) {
    return exe += suffixe;
}

/// The version in service gets a second name; the program goes on from it.
void mettre_de_cote(const Chemin& exe, const Chemin& ancien) {
#ifdef _WIN32
    fs::rename(exe, ancien);  // a program that runs can be renamed there, but not replaced
#else
    // Its own name stays too, so that there is a program to start whatever happens now.
    std::error_code sans_liens;
    fs::create_hard_link(exe, ancien, sans_liens);
    if (sans_liens) fs::copy_file(exe, ancien);
#endif
}

}  // namespace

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

std::string_view systeme() {
#if defined(_WIN32)
    return "windows";
#elif defined(__APPLE__)
    return "macos";
#else
    return "linux";
#endif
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
    std::erase_if(chiffres, [](char c) { return longueur_blanc({&c, 1}) > 0; });
    const auto signature = crypto::lire_hexa(chiffres);
    if (!signature) throw MajInvalide(tr("Signature illisible."));
    const auto cle = crypto::lire_hexa(produit.cle_maj);
    if (!cle || !crypto::verifier(*cle, message_signe(manifeste), *signature))
        throw MajInvalide(tr("Signature du manifeste incorrecte."));

    // From here on it is the publisher who speaks.
    const json lu = json::parse(manifeste, nullptr, false);
    if (lu.is_discarded()) throw MajInvalide(tr("Manifeste illisible."));
    if (!lu.is_object() || lu.value("format", json()) != 1) throw MajInvalide(tr("Format de manifeste inconnu."));
    if (texte(lu, "produit") != produit.maj)
        throw MajInvalide(tr("Ce manifeste n'est pas celui de {produit}.", {{"produit", produit.nom}}));

    MiseAJour maj = {.version = texte(lu, "version"), .date = texte(lu, "date"), .notes = texte(lu, "notes")};
    if (version_tuple(maj.version) <= version_tuple(version_en_service)) return {};
    const json paquets = lu.value("paquets", json());
    const json paquet = paquets.is_object() ? paquets.value(systeme_cible, json()) : json();
    if (!paquet.is_object()) return {};

    maj.fichier = texte(paquet, "fichier");
    if (!est_nom_de_paquet(maj.fichier)) throw MajInvalide(tr("Nom de paquet refusé."));
    const auto empreinte = crypto::lire_hexa(texte(paquet, "sha256"));
    if (!empreinte || empreinte->size() != 32) throw MajInvalide(tr("Empreinte du paquet illisible."));
    maj.sha256 = crypto::en_hexa(*empreinte);
    const json taille = paquet.value("taille", json());
    if (!taille.is_number_integer() || taille < 1 || taille > TAILLE_MAX_PAQUET)
        throw MajInvalide(tr("Taille du paquet refusée."));
    maj.taille = taille;
    return maj;
}

void verifier_paquet(const Chemin& paquet, const MiseAJour& maj) {
    std::error_code erreur;
    if (!fs::is_regular_file(paquet, erreur) || fs::file_size(paquet, erreur) != static_cast<std::uintmax_t>(maj.taille))
        throw MajInvalide(tr("Le paquet téléchargé n'a pas la taille annoncée."));
    if (crypto::en_hexa(crypto::sha256_fichier(paquet)) != maj.sha256)
        throw MajInvalide(tr("Le paquet téléchargé ne correspond pas à son empreinte."));
}

std::optional<Chemin> executable() {
    if (!chemins::est_empaquete()) return {};
    return chemins::executable();
}

Chemin chemin_nouveau(const Chemin& exe) {
    return avec_suffixe(exe, ".nouveau");
}
Chemin chemin_ancien(const Chemin& exe) {
    return avec_suffixe(exe, ".ancien");
}

std::string motif_non_installable(const std::optional<Chemin>& exe) {
    if (!exe) return tr("Le logiciel est lancé depuis ses sources : il n'y a pas d'exécutable à remplacer.");
    if (fichiers::modifiable(exe->parent_path())) return {};
    return tr(
        "Ce compte n'a pas le droit d'écrire dans le dossier du logiciel ({dossier}). Relancez {produit} en tant "
        "qu'administrateur de l'ordinateur, ou demandez-lui d'installer la mise à jour.",
        {{"dossier", fichiers::en_texte(exe->parent_path())}, {"produit", produit::actuel().nom}});
}

Chemin installer(const Chemin& paquet, const MiseAJour& maj, const Chemin& exe) {
    if (const std::string motif = motif_non_installable(exe); !motif.empty()) throw MajImpossible(motif);
    const Chemin ancien = chemin_ancien(exe);
    const auto echec = [](const std::error_code& erreur) {
        return MajImpossible(tr("L'exécutable n'a pas pu être remplacé : {erreur}", {{"erreur", en_mots(erreur)}}));
    };
    verifier_paquet(paquet, maj);
    try {
#ifndef _WIN32
        fs::permissions(paquet, fs::status(exe).permissions());
#endif
        fs::remove(ancien);
        mettre_de_cote(exe, ancien);
    } catch (const fs::filesystem_error& e) {
        throw echec(e.code());
    }
    std::error_code erreur;
    fs::rename(paquet, exe, erreur);
    if (erreur) {
        std::error_code ignoree;
        fs::exists(exe) ? static_cast<void>(fs::remove(ancien, ignoree)) : fs::rename(ancien, exe);
        throw echec(erreur);
    }
    if (!produit::est_caldor()) integration_bureau::annoncer_version(exe, maj.version);
    return ancien;
}

void nettoyer(const std::optional<Chemin>& exe) {
    std::error_code ignoree;
    if (!exe) return;
    fs::remove(chemin_ancien(*exe), ignoree);
    fs::remove(chemin_nouveau(*exe), ignoree);
}

}  // namespace maj

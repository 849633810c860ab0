/*
 * Makes a self-signed certificate and its private key for the gateway, stores them as two PEM
 * files, and computes the fingerprint of such a file. `assurer` returns at once when both files
 * exist. Otherwise it generates a key, has `signer` fill in and sign the certificate, turns both
 * into text in memory, and only then touches the folder. OpenSSL objects sit in owning pointers,
 * so a refusal by `exiger` at any step releases what was built so far.
 */
#include "passerelle/certificat.h"

#include "base/dates.h"
#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "utils/crypto.h"
#include "utils/langues.h"
#include "utils/reseau.h"

#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace fs = std::filesystem;

namespace certificat {
namespace {

// Turns an OpenSSL free function into a deleter type, so that the pointers below cost no extra
// storage and free with the function of their own kind.
template <auto Liberer>
struct Libere {
    void operator()(auto* p) const { Liberer(p); }
};
using Certificat = std::unique_ptr<X509, Libere<X509_free>>;
using Cle = std::unique_ptr<EVP_PKEY, Libere<EVP_PKEY_free>>;
using Memoire = std::unique_ptr<BIO, Libere<BIO_free>>;

constexpr long JOUR = 24 * 3600;
// With the dates set in `signer`, the certificate starts one day in the past and ends 3649 days
// ahead: 3650 days in all. The day behind tolerates a phone whose clock is slightly late.
constexpr int JOURS = 3650;

void exiger(bool reussi) {
    if (!reussi) throw ErreurMetier(tr("Le certificat de la passerelle n'a pas pu être créé sur cette machine."));
}

// The memory BIO keeps ownership of the bytes it points to, so they are copied before it goes.
std::string contenu(const Memoire& memoire) {
    char* debut = nullptr;
    const long taille = BIO_get_mem_data(memoire.get(), &debut);
    return std::string(debut, static_cast<std::size_t>(taille));
}

void ajouter_extension(X509* certificat, int genre, const std::string& texte) {
    const std::unique_ptr<X509_EXTENSION, Libere<X509_EXTENSION_free>> extension(
        X509V3_EXT_conf_nid(nullptr, nullptr, genre, texte.c_str()));
    // X509_add_ext stores a copy, which is why the extension here is still ours to free. The
    // position -1 appends it.
    exiger(extension && X509_add_ext(certificat, extension.get(), -1));
}

std::string noms_alternatifs(const std::string& machine, const std::vector<std::string>& adresses) {
    std::string noms = "DNS:" + machine + ",DNS:" + machine + ".local,DNS:localhost,IP:127.0.0.1";
    for (const std::string& adresse : adresses)
        if (adresse != "127.0.0.1" && reseau::lire_adresse(adresse)) noms += ",IP:" + adresse;
    return noms;
}

/// What a name may hold in a certificate and on a network.
std::string nom_de_machine() {
    std::string nom = reseau::nom_machine();
    // Commas and colons separate entries in the text of the alternative names, so they must not
    // come through. "POSTE_1" becomes "POSTE1".
    std::erase_if(nom, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)) && c != '-' && c != '.'; });
    return nom.empty() ? "vernalis" : nom;
}

Certificat signer(EVP_PKEY* cle, const std::vector<std::string>& adresses) {
    Certificat certificat(X509_new());
    exiger(certificat != nullptr);
    X509* x = certificat.get();
    const Octets hasard = crypto::octets_aleatoires(16);
    const std::unique_ptr<BIGNUM, Libere<BN_free>> serie(BN_bin2bn(hasard.data(), static_cast<int>(hasard.size()), nullptr));
    // Version numbers count from zero: 2 means X.509 v3, the version that allows extensions.
    exiger(X509_set_version(x, 2) && serie && BN_to_ASN1_INTEGER(serie.get(), X509_get_serialNumber(x)) &&
           X509_gmtime_adj(X509_getm_notBefore(x), -JOUR) && X509_gmtime_adj(X509_getm_notAfter(x), (JOURS - 1) * JOUR) &&
           X509_set_pubkey(x, cle));
    const std::string machine = nom_de_machine();
    // The standard limits a common name to 64 characters, and OpenSSL refuses a longer one.
    const std::string commun(premiers_caracteres("Vernalis passerelle " + machine, 64));
    X509_NAME* nom = X509_get_subject_name(x);
    const auto poser = [&](const char* champ, const std::string& texte) {
        exiger(X509_NAME_add_entry_by_txt(nom, champ, MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(texte.c_str()), -1,
                                          -1, 0));
    };
    poser("CN", commun);
    poser("O", "Vernalis");
    // Issuer and subject are the same, since the certificate signs itself. The name is copied
    // here, so its entries must be complete by now.
    exiger(X509_set_issuer_name(x, nom));
    ajouter_extension(x, NID_subject_alt_name, noms_alternatifs(machine, adresses));
    ajouter_extension(x, NID_basic_constraints, "critical,CA:FALSE");
    // Signing comes last because the signature covers all that was set above. X509_sign returns
    // the length of the signature, and 0 when it fails.
    exiger(X509_sign(x, cle, EVP_sha256()) > 0);
    return certificat;
}

/// What somebody laid there, or bought, is never written over.
void mettre_de_cote(const fs::path& fichier) {
    if (!fs::exists(fichier)) return;
    fs::path ancien = fichier;
    ancien += "." + instant_compact(maintenant()) + ".ancien";
    fs::rename(fichier, ancien);
}

}  // namespace

Fichiers chemins(const fs::path& dossier) {
    return {dossier / "passerelle.crt", dossier / "passerelle.key"};
}

Fichiers assurer(const fs::path& dossier, const std::vector<std::string>& adresses) {
    const Fichiers fichiers = chemins(dossier);
    if (fs::exists(fichiers.certificat) && fs::exists(fichiers.cle)) return fichiers;

    const Cle cle(EVP_EC_gen("P-256"));
    exiger(cle != nullptr);
    const Certificat certificat = signer(cle.get(), adresses);
    const Memoire pem_cle(BIO_new(BIO_s_mem())), pem_certificat(BIO_new(BIO_s_mem()));
    exiger(PEM_write_bio_PKCS8PrivateKey(pem_cle.get(), cle.get(), nullptr, nullptr, 0, nullptr, nullptr) &&
           PEM_write_bio_X509(pem_certificat.get(), certificat.get()));
    // Nothing on disk has moved until now, so a failure while generating or signing leaves the
    // files that were there in place.
    mettre_de_cote(fichiers.certificat);
    mettre_de_cote(fichiers.cle);
    // The key goes first: if writing the certificate then fails, the next call finds one file
    // missing and makes a new pair.
    fichiers::ecrire(fichiers.cle, contenu(pem_cle), true);
    fichiers::ecrire(fichiers.certificat, contenu(pem_certificat));
    return fichiers;
}

// The digest is taken over the decoded certificate, so line breaks or text around the PEM block do
// not change it. A file that cannot be read counts as empty and is refused like one without a
// certificate.
std::string empreinte(const fs::path& chemin) {
    const std::string pem = fichiers::lire(chemin).value_or("");
    // This BIO reads straight from `pem` without copying, so the string must outlive it.
    const Memoire memoire(BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())));
    const Certificat certificat(PEM_read_bio_X509(memoire.get(), nullptr, nullptr, nullptr));
    unsigned char condense[EVP_MAX_MD_SIZE];
    unsigned taille = 0;
    if (!certificat || !X509_digest(certificat.get(), EVP_sha256(), condense, &taille))
        throw ErreurMetier(tr("« {fichier} » ne contient pas de certificat.", {{"fichier", fichiers::en_texte(chemin)}}));
    const std::string chiffres = majuscules(crypto::en_hexa(Octets(condense, condense + taille)));
    std::string texte;
    for (std::size_t i = 0; i < chiffres.size(); i += 2) texte += (i ? ":" : "") + chiffres.substr(i, 2);
    return texte;
}

}  // namespace certificat

/*
 * Makes random bytes, digests, derived keys and Ed25519 signatures with OpenSSL, and turns bytes
 * into hexadecimal or Base64 and back. Library results that pass through `exiger` become
 * exceptions when they are failures, while `verifier` and the text readers answer bad input with
 * false or nothing. Keys and contexts are held by pointers that free them, also when something
 * throws. Signing and finding the public key both start from `lire_cle_privee`.
 */
#include "utils/crypto.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>
#include <algorithm>
#include <cerrno>
#include <fstream>
#include <stdexcept>

namespace crypto {

static void exiger(bool reussi) {
    if (!reussi) throw std::runtime_error("OpenSSL refuse l'opération");
}

using Calcul = std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)>;

Octets octets_aleatoires(std::size_t n) {
    Octets octets(n);
    exiger(RAND_bytes(octets.data(), static_cast<int>(n)) == 1);
    return octets;
}

std::string identifiant() {
    Octets octets = octets_aleatoires(16);
    // The high half of the byte becomes 4 and the low half stays random: 0xab gives 0x4b.
    octets[6] = (octets[6] & 0x0f) | 0x40;  // version 4
    // The two top bits become 10, the variant that UUIDs of this kind carry: 0xff gives 0xbf.
    octets[8] = (octets[8] & 0x3f) | 0x80;
    return en_hexa(octets);
}

Octets sha256(std::string_view octets) {
    Octets empreinte(SHA256_DIGEST_LENGTH);
    SHA256(reinterpret_cast<const unsigned char*>(octets.data()), octets.size(), empreinte.data());
    return empreinte;
}

Octets sha256_fichier(const std::filesystem::path& fichier) {
    const auto echouer = [&] {
        // A stream need not set errno; EIO then stands in, so that the error never carries the
        // code for success.
        throw std::filesystem::filesystem_error("read", fichier, std::error_code(errno ? errno : EIO, std::generic_category()));
    };
    std::ifstream flux(fichier, std::ios::binary);
    if (!flux) echouer();
    const Calcul calcul(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    exiger(EVP_DigestInit_ex(calcul.get(), EVP_sha256(), nullptr) == 1);
    std::vector<char> bloc(1 << 20);
    // The last read comes up short and ends the loop, but its bytes still count: 2.5 MiB are
    // digested as two full blocks and a half. An empty file gives the digest of no bytes.
    while (flux) {
        flux.read(bloc.data(), static_cast<std::streamsize>(bloc.size()));
        exiger(EVP_DigestUpdate(calcul.get(), bloc.data(), static_cast<std::size_t>(flux.gcount())) == 1);
    }
    // The loop ends at the end of the file and on a read error alike; only the latter sets this
    // bit.
    if (flux.bad()) echouer();
    Octets empreinte(SHA256_DIGEST_LENGTH);
    exiger(EVP_DigestFinal_ex(calcul.get(), empreinte.data(), nullptr) == 1);
    return empreinte;
}

Octets pbkdf2(std::string_view mot_de_passe, const Octets& sel, int iterations) {
    // As long as one SHA-256 digest, so PBKDF2 has a single block to derive and runs the
    // iterations once.
    Octets cle(SHA256_DIGEST_LENGTH);
    exiger(PKCS5_PBKDF2_HMAC(mot_de_passe.data(), static_cast<int>(mot_de_passe.size()), sel.data(), static_cast<int>(sel.size()),
                             iterations, EVP_sha256(), static_cast<int>(cle.size()), cle.data()) == 1);
    return cle;
}

namespace {

constexpr std::size_t CLE = 32, SIGNATURE = 64;

using Cle = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;
Cle lire_cle_privee(const Octets& cle) {
    // OpenSSL is told 32 bytes whatever the vector holds, so a shorter one would be read past its
    // end.
    if (cle.size() != CLE) throw std::invalid_argument("Une clé privée Ed25519 fait 32 octets.");
    Cle lue(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, cle.data(), CLE), EVP_PKEY_free);
    exiger(lue != nullptr);
    return lue;
}

/// OpenSSL reads points that are not written in the one way that the RFC allows.
bool est_canonique(Octets point) {
    // The lowest byte comes first, so the prime begins with 0xed and ends with 0x7f.
    Octets premier(CLE, 0xff), un(CLE, 0);  // the field's prime, 2^255 - 19
    premier.front() = 0xed, premier.back() = 0x7f, un.front() = 1;
    Octets moins_un = premier;
    --moins_un.front();
    // The top bit is the sign of x; it is taken off to leave y alone.
    const bool signe = point.back() & 0x80;
    point.back() &= 0x7f;
    // Compared from the highest byte down, y must be below the prime. Prime + 1, which begins with
    // 0xee, would be a second way to write 1.
    return std::lexicographical_compare(point.rbegin(), point.rend(), premier.rbegin(), premier.rend()) &&
           !(signe && (point == un || point == moins_un));  // there x is 0, which has no sign
}

}  // namespace

Octets cle_publique(const Octets& cle_privee) {
    const Cle cle = lire_cle_privee(cle_privee);
    Octets publique(CLE);
    std::size_t taille = CLE;
    exiger(EVP_PKEY_get_raw_public_key(cle.get(), publique.data(), &taille) == 1);
    return publique;
}

Octets signer(const Octets& cle_privee, std::string_view message) {
    const Cle cle = lire_cle_privee(cle_privee);
    const Calcul calcul(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    Octets signature(SIGNATURE);
    std::size_t taille = SIGNATURE;
    // No digest is named, since Ed25519 does its own hashing; it also needs the whole message in
    // one call.
    exiger(EVP_DigestSignInit(calcul.get(), nullptr, nullptr, nullptr, cle.get()) == 1 &&
           EVP_DigestSign(calcul.get(), signature.data(), &taille, reinterpret_cast<const unsigned char*>(message.data()),
                          message.size()) == 1);
    return signature;
}

bool verifier(const Octets& cle_publique, std::string_view message, const Octets& signature) {
    // The lengths come first: the calls below are given fixed sizes, and `est_canonique` looks at
    // the last byte.
    if (cle_publique.size() != CLE || signature.size() != SIGNATURE || !est_canonique(cle_publique)) return false;
    const Cle cle(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, cle_publique.data(), CLE), EVP_PKEY_free);
    const Calcul calcul(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // Only 1 means a match; OpenSSL may also give 0 or a negative number.
    return cle && calcul && EVP_DigestVerifyInit(calcul.get(), nullptr, nullptr, nullptr, cle.get()) == 1 &&
           EVP_DigestVerify(calcul.get(), signature.data(), SIGNATURE, reinterpret_cast<const unsigned char*>(message.data()),
                            message.size()) == 1;
}

std::string en_hexa(const Octets& octets) {
    constexpr std::string_view CHIFFRES = "0123456789abcdef";
    std::string texte;
    for (const auto octet : octets) texte.append({CHIFFRES[octet >> 4], CHIFFRES[octet & 15]});
    return texte;
}

std::optional<Octets> lire_hexa(std::string_view texte) {
    // Two digits make a byte, so an odd length is refused. An empty text gives empty bytes, not
    // nothing.
    if (texte.size() % 2) return {};
    const auto chiffre = [](char c) {
        if (c >= '0' && c <= '9') return c - '0';
        if (c >= 'a' && c <= 'f') return c - 'a' + 10;
        if (c >= 'A' && c <= 'F') return c - 'A' + 10;
        return -1;
    };
    Octets octets;
    for (std::size_t i = 0; i < texte.size(); i += 2) {
        const int haut = chiffre(texte[i]), bas = chiffre(texte[i + 1]);
        if (haut < 0 || bas < 0) return {};
        octets.push_back(static_cast<unsigned char>(haut << 4 | bas));
    }
    return octets;
}

std::string en_base64(std::string_view octets) {
    // Each group of three bytes, even an incomplete one, takes four characters: 4 bytes give (4 +
    // 2) / 3 * 4 = 8, plus one for the zero.
    std::string texte((octets.size() + 2) / 3 * 4 + 1, '\0');  // OpenSSL closes it with a zero
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(texte.data()), reinterpret_cast<const unsigned char*>(octets.data()),
                    static_cast<int>(octets.size()));
    texte.pop_back();
    return texte;
}

std::optional<std::string> lire_base64(std::string_view texte) {
    constexpr const char* ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    // Without any other character the search gives npos, and adding 1 makes it 0: "====" then
    // counts four signs and is refused, while an empty text passes.
    const std::size_t fin = texte.find_last_not_of('=') + 1, egales = texte.size() - fin;
    if (texte.size() % 4 || egales > 2 || texte.substr(0, fin).find_first_not_of(ALPHABET) != std::string_view::npos) return {};
    std::string octets(texte.size() / 4 * 3, '\0');
    EVP_DecodeBlock(reinterpret_cast<unsigned char*>(octets.data()), reinterpret_cast<const unsigned char*>(texte.data()),
                    static_cast<int>(texte.size()));
    // Decoding fills three bytes for every four characters, with zeros for "=": "TQ==" gives
    // three, and dropping two leaves "M".
    octets.resize(octets.size() - egales);
    return octets;
}

bool egaux(std::string_view a, std::string_view b) {
    // Texts of different lengths are told apart at once; only the content is compared in constant
    // time.
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace crypto

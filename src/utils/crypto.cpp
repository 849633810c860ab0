#include "utils/crypto.h"

#include "base/textes.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>
#include <stdexcept>

namespace crypto {

static void exiger(bool reussi) {
    if (!reussi) throw std::runtime_error("OpenSSL refuse l'opération");
}

Octets octets_aleatoires(std::size_t n) {
    Octets octets(n);
    exiger(RAND_bytes(octets.data(), static_cast<int>(n)) == 1);
    return octets;
}

std::string identifiant() {
    Octets octets = octets_aleatoires(16);
    octets[6] = (octets[6] & 0x0f) | 0x40;  // version 4
    octets[8] = (octets[8] & 0x3f) | 0x80;
    return en_hexa(octets);
}

Octets sha256(std::string_view octets) {
    Octets empreinte(SHA256_DIGEST_LENGTH);
    SHA256(reinterpret_cast<const unsigned char*>(octets.data()), octets.size(), empreinte.data());
    return empreinte;
}

Octets pbkdf2(std::string_view mot_de_passe, const Octets& sel, int iterations) {
    Octets cle(SHA256_DIGEST_LENGTH);
    exiger(PKCS5_PBKDF2_HMAC(mot_de_passe.data(), static_cast<int>(mot_de_passe.size()), sel.data(), static_cast<int>(sel.size()),
                             iterations, EVP_sha256(), static_cast<int>(cle.size()), cle.data()) == 1);
    return cle;
}

static constexpr std::string_view CHIFFRES = "0123456789abcdef";

std::string en_hexa(const Octets& octets) {
    std::string texte;
    for (const auto octet : octets) texte.append({CHIFFRES[octet >> 4], CHIFFRES[octet & 15]});
    return texte;
}

std::optional<Octets> lire_hexa(std::string_view texte) {
    if (texte.size() % 2) return {};
    const std::string petits = minuscules(texte);
    Octets octets;
    for (std::size_t i = 0; i < texte.size(); i += 2) {
        const auto haut = CHIFFRES.find(petits[i]), bas = CHIFFRES.find(petits[i + 1]);
        if (haut == CHIFFRES.npos || bas == CHIFFRES.npos) return {};
        octets.push_back(static_cast<unsigned char>(haut << 4 | bas));
    }
    return octets;
}

bool egaux(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

}  // namespace crypto

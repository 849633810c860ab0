#pragma once
// Random bytes, digests and signatures, from OpenSSL.

#include "base/value.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace crypto {

/// Fit for salts and keys. Throws std::runtime_error when the system has none to give.
Octets octets_aleatoires(std::size_t n);
/// A name that nobody else has: a random UUID as 32 hexadecimal digits.
std::string identifiant();

Octets sha256(std::string_view octets);
/// Of a file of any size. Throws std::filesystem::filesystem_error when it can't be read.
Octets sha256_fichier(const std::filesystem::path& fichier);
/// The key that PBKDF2 with HMAC-SHA-256 derives from a password.
Octets pbkdf2(std::string_view mot_de_passe, const Octets& sel, int iterations);

// Ed25519, as RFC 8032 defines it: a private key of 32 bytes, a public one of 32, signatures of 64 -------------

/// Both throw std::invalid_argument when the private key has another length.
Octets cle_publique(const Octets& cle_privee);
Octets signer(const Octets& cle_privee, std::string_view message);
/// Whatever is wrong with the key or the signature gives false.
bool verifier(const Octets& cle_publique, std::string_view message, const Octets& signature);

// Texts ----------------------------------------------------------------------------------------------------------

/// Lower-case hexadecimal; and back from either case, nothing when a character is no digit of it.
std::string en_hexa(const Octets& octets);
std::optional<Octets> lire_hexa(std::string_view texte);
std::string en_base64(std::string_view octets);
/// Standard Base64 with its closing "=", and nothing else: no blanks, no line ends.
std::optional<std::string> lire_base64(std::string_view texte);

/// Compares secrets in a time that does not tell where they differ.
bool egaux(std::string_view a, std::string_view b);

}  // namespace crypto

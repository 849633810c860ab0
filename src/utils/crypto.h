#pragma once
// Random bytes and digests, from OpenSSL.

#include "base/value.h"

#include <optional>
#include <string>
#include <string_view>

namespace crypto {

/// Fit for salts and keys. Throws std::runtime_error when the system has none to give.
Octets octets_aleatoires(std::size_t n);
/// A name that nobody else has: a random UUID as 32 hexadecimal digits.
std::string identifiant();

Octets sha256(std::string_view octets);
/// The key that PBKDF2 with HMAC-SHA-256 derives from a password.
Octets pbkdf2(std::string_view mot_de_passe, const Octets& sel, int iterations);

/// Lower-case hexadecimal; and back from either case, nothing when a character is no digit of it.
std::string en_hexa(const Octets& octets);
std::optional<Octets> lire_hexa(std::string_view texte);

/// Compares secrets in a time that does not tell where they differ.
bool egaux(std::string_view a, std::string_view b);

}  // namespace crypto

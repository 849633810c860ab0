/*
 * Makes and checks the stored form of passwords. hash_password writes the count of iterations and
 * the salt beside the key, so verify_password can derive the same key from the text alone,
 * whatever the count was.
 */
#include "services/droits/mots_de_passe.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "utils/crypto.h"

static constexpr std::string_view SCHEMA = "pbkdf2_sha256$", ACTUEL = "pbkdf2_sha256$200000$";
// ITERATIONS must equal the number written in ACTUEL: verification trusts the text, and new hashes
// would fail if the two differed.
static constexpr int ITERATIONS = 200'000, ITERATIONS_MAX = 10'000'000;  // more would hang the login

std::string hash_password(std::string_view mot_de_passe) {
    const Octets sel = crypto::octets_aleatoires(16);
    return std::string(ACTUEL) + crypto::en_hexa(sel) + "$" + crypto::en_hexa(crypto::pbkdf2(mot_de_passe, sel, ITERATIONS));
}

bool verify_password(std::string_view mot_de_passe, std::string_view stocke) {
    if (!stocke.starts_with(SCHEMA)) return crypto::egaux(crypto::en_hexa(crypto::sha256(mot_de_passe)), stocke);
    const auto champs = decouper(stocke, "$");
    // Scheme, iterations, salt and key: anything else is damaged.
    if (champs.size() != 4) return false;
    const auto iterations = lire_entier(champs[1]);
    const auto sel = crypto::lire_hexa(champs[2]);
    if (!iterations || *iterations < 1 || *iterations > ITERATIONS_MAX || !sel) return false;
    return crypto::egaux(crypto::en_hexa(crypto::pbkdf2(mot_de_passe, *sel, static_cast<int>(*iterations))), champs[3]);
}

bool password_needs_rehash(std::string_view stocke) {
    // The prefix includes the count, so a hash of the same scheme with 100000 iterations still
    // verifies but is renewed.
    return !stocke.starts_with(ACTUEL);
}

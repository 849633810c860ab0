/*
 * Checks password hashing and the stored forms that verification accepts. A text made by
 * hash_password opens with its own password and needs no rehash. The RFC vector, with its single
 * iteration, and the text without a prefix still open but ask for a rehash, and a malformed text
 * gives false instead of throwing.
 */
#include "services/droits/mots_de_passe.h"

#include <gtest/gtest.h>

TEST(MotsDePasse, un_mot_de_passe_ne_se_retrouve_que_par_lui_meme) {
    const auto stocke = hash_password("Sésame 2026");
    EXPECT_EQ(stocke.size(), 118);
    // The same password gives two different texts, since each has its own salt.
    EXPECT_NE(stocke, hash_password("Sésame 2026"));
    EXPECT_TRUE(verify_password("Sésame 2026", stocke));
    EXPECT_FALSE(verify_password("sésame 2026", stocke));
    EXPECT_FALSE(password_needs_rehash(stocke));
}

TEST(MotsDePasse, les_textes_stockes_d_ailleurs) {
    // RFC 7914, test vector of PBKDF2-HMAC-SHA-256: "passwd", salt "salt", 1 iteration, first 32 bytes.
    const std::string rfc = "$1$73616c74$55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc";
    const std::string sha = "0d6be69b264717f2dd33652e212b173104b4a647b7c11ae72e9885f11cd312fb";
    // The broken texts lack a field, have zero iterations, a count too large for an integer or a
    // salt that is not hexadecimal. Upper-case digits do not pass either.
    const struct {
        std::string stocke;
        bool ouvre;
    } cas[] = {
        {"pbkdf2_sha256" + rfc, true},
        {sha, true},
        {"0D6BE69B264717F2DD33652E212B173104B4A647B7C11AE72E9885F11CD312FB", false},
        {"", false},
        {"pbkdf2_sha256$200000$73616c74", false},
        {"pbkdf2_sha256$0$73616c74$55ac", false},
        {"pbkdf2_sha256$99999999999999999999$73616c74$55ac", false},
        {"pbkdf2_sha256$1$7361zz74$55ac", false},
    };
    for (const auto& [stocke, ouvre] : cas) EXPECT_EQ(verify_password("passwd", stocke), ouvre) << stocke;
    EXPECT_TRUE(password_needs_rehash("pbkdf2_sha256" + rfc) && password_needs_rehash(sha));
    EXPECT_FALSE(verify_password("", ""));
}

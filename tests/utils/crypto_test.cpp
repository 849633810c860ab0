/*
 * Holds the cryptographic helpers to known answers and to exact refusals: Ed25519 keys and
 * signatures, hexadecimal, base64 and SHA-256 of files. Malformed text gives an empty optional and
 * a bad signature gives false, while a private key of the wrong length or an absent file throws.
 * The signature tests also build inputs that satisfy the equation but are not written in the one
 * accepted form.
 */
#include "utils/crypto.h"

#include "aide/dossier.h"

#include <gtest/gtest.h>

using namespace crypto;

// value() throws on malformed text, so a mistyped constant stops the test instead of passing as
// empty bytes.
static Octets lu(std::string_view hexa) {
    return lire_hexa(hexa).value();
}

TEST(CryptoTest, signe_comme_le_veut_la_rfc_8032) {
    // Messages are C strings, so a vector whose message holds a zero byte would be cut short here.
    const struct {
        const char *privee, *publique, *message, *signature;
    } vecteurs[] = {
        {"9d61b19deffd5a60ba844af492ec2cc44449c5697b326919703bac031cae7f60",
         "d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a", "",
         "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e06522490155"
         "5fb8821590a33bacc61e39701cf9b46bd25bf5f0595bbe24655141438e7a100b"},
        {"4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb",
         "3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c", "\x72",
         "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
         "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00"},
        {"c5aa8df43f9f837bedb7442f31dcb7b166d38535076f094b85ce3a2e0b4458f7",
         "fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025", "\xaf\x82",
         "6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac"
         "18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a"},
    };
    for (const auto& v : vecteurs) {
        EXPECT_EQ(en_hexa(cle_publique(lu(v.privee))), v.publique);
        EXPECT_EQ(en_hexa(signer(lu(v.privee), v.message)), v.signature);
        EXPECT_TRUE(verifier(lu(v.publique), v.message, lu(v.signature)));
    }
    EXPECT_THROW(cle_publique(Octets(31)), std::invalid_argument);
    EXPECT_THROW(signer(Octets(33), "x"), std::invalid_argument);
}

TEST(CryptoTest, refuse_une_signature_qui_n_est_pas_exacte) {
    const Octets privee(32, 9), publique = cle_publique(privee), signature = signer(privee, "message");
    // Works on its own copy and flips the lowest bit of one byte, so the caller's key or signature
    // stays intact for the next round.
    const auto change = [](Octets octets, std::size_t i) { return octets[i] ^= 1, octets; };
    EXPECT_TRUE(verifier(publique, "message", signature));
    EXPECT_FALSE(verifier(publique, "messagf", signature));
    // Bytes 0 to 31 of a signature are the point R and 32 to 63 the scalar S, so these indexes
    // touch both ends of each half.
    for (const std::size_t i : {0, 31, 32, 63}) EXPECT_FALSE(verifier(publique, "message", change(signature, i))) << i;
    for (const std::size_t i : {0, 31}) EXPECT_FALSE(verifier(change(publique, i), "message", signature)) << i;

    Octets courte = signature, longue = signature;
    courte.pop_back(), longue.push_back(0);
    // Lengths of 63, 65 and 0 bytes give false, not an exception.
    for (const Octets& autre : {courte, longue, Octets()}) EXPECT_FALSE(verifier(publique, "message", autre));
    EXPECT_FALSE(verifier(Octets(publique.begin(), publique.end() - 1), "message", signature));
    EXPECT_FALSE(verifier({}, "message", signature));

    // The same scalar plus the order of the group: the equation still holds.
    const Octets ordre = lu("edd3f55c1a631258d69cf7a2def9de1400000000000000000000000000000010");
    Octets autre = signature;
    // Adds two little-endian numbers byte by byte, with the carry kept in retenue. If the first
    // byte of S were 200, adding 0xed (237) would give 437: 181 is stored and the shift leaves 1
    // for the next byte. R stays as it was.
    for (int i = 0, retenue = 0; i < 32; ++i, retenue >>= 8)
        autre[32 + i] = static_cast<unsigned char>(retenue += signature[32 + i] + ordre[i]);
    EXPECT_FALSE(verifier(publique, "message", autre));

    // The point y = 1 signs anything; it may be written in one way alone.
    const Octets neutre = lu("01" + std::string(62, '0')), debordant = lu("ee" + std::string(60, 'f') + "7f"),
                 signe = lu("01" + std::string(60, '0') + "80");
    // Growing to 64 bytes adds zeros, so R is the neutral point and S is 0.
    Octets passe_partout = neutre;
    passe_partout.resize(64);
    EXPECT_TRUE(verifier(neutre, "message", passe_partout));
    // This key encodes p + 1, with p = 2^255 − 19. It reduces to y = 1 but is not below p, so it
    // is refused.
    EXPECT_FALSE(verifier(debordant, "message", passe_partout));
    // Here y is 1 and the sign bit is set although x is 0, a second spelling of the same point.
    EXPECT_FALSE(verifier(signe, "message", passe_partout));
}

TEST(CryptoTest, lit_l_hexadecimal_et_rien_d_autre) {
    EXPECT_EQ(en_hexa(lu("00fFA9")), "00ffa9");
    for (const char* texte : {"0", "0g", "é", " 00 ", "\u212a\u212a"}) EXPECT_FALSE(lire_hexa(texte)) << texte;
}

TEST(CryptoTest, lit_le_base64_et_rien_d_autre) {
    for (const auto& [texte, octets] : {std::pair("", ""), {"YQ==", "a"}, {"YWI=", "ab"}, {"YWJj", "abc"}}) {
        EXPECT_EQ(lire_base64(texte), octets);
        EXPECT_EQ(en_base64(octets), texte);
    }
    // Covers missing or excess padding, a trailing newline, data after the padding, the URL
    // alphabet's hyphen and a letter outside ASCII.
    for (const char* texte : {"YQ", "YQ=", "Y===", "====", "YQ==\n", "YQ==YWJj", "Y-Jj", "é==="})
        EXPECT_FALSE(lire_base64(texte)) << texte;
}

TEST(CryptoTest, resume_un_fichier_de_toute_taille) {
    const DossierDeTest dossier;
    // 1 MiB plus 17 bytes is an odd size, so a reader working in even-sized blocks must cope with
    // a partial last one.
    const std::string contenu((1 << 20) + 17, 'x');
    EXPECT_EQ(sha256_fichier(dossier.poser("gros", contenu)), sha256(contenu));
    EXPECT_EQ(sha256_fichier(dossier.poser("vide", "")), sha256(""));
    // An absent file must not pass for an empty one, whose digest is valid.
    EXPECT_THROW(sha256_fichier(dossier / "absent"), std::filesystem::filesystem_error);
}

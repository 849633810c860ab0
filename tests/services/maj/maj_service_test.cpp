/*
 * Checks what a station accepts from an update manifest: who signed it, whether it offers
 * something newer for this system, and whether the announced package is plausible. `avec` alters
 * one member of a valid manifest, and the one-argument `lire` signs the result properly, so a
 * refusal comes from that member and not from the signature. `lire` turns the outcome into one
 * string, be it an offer, `rien` or the text of `MajInvalide`.
 */
#include "services/maj/maj_service.h"

#include "aide/miroir_de_test.h"

#include <gmock/gmock.h>

using nlohmann::json;

namespace {

class Manifeste : public testing::Test {
protected:
    /// What a signed manifest gives a station: "version fichier taille", "rien", or why it is refused.
    static std::string lire(const std::string& manifeste, const std::string& signature, std::string_view en_service = "1.0.0") {
        try {
            const auto maj = maj::lire_manifeste(manifeste, signature, en_service, "linux");
            return maj ? maj->version + " " + maj->fichier + " " + std::to_string(maj->taille) : "rien";
        } catch (const MajInvalide& e) {
            return e.what();
        }
    }
    static std::string lire(const std::string& manifeste) { return lire(manifeste, MiroirDeTest::signer(manifeste)); }

    /// The manifest of 1.2 with one member replaced, found by its path.
    static std::string avec(const std::string& chemin, const json& valeur) {
        json manifeste = json::parse(R"({"format": 1, "produit": "vernalis", "version": "1.2", "paquets":
            {"linux": {"fichier": "vernalis-1.2", "taille": 5}}})");
        manifeste["paquets"]["linux"]["sha256"] = std::string(64, 'A');
        // The pointer also creates a member that is missing, such as `/notes`, and can replace a
        // whole object, such as `/paquets`.
        manifeste[json::json_pointer(chemin)] = valeur;
        return manifeste.dump();
    }

    MiroirDeTest miroir;
};

}  // namespace

TEST_F(Manifeste, n_est_lu_que_signe_par_l_editeur) {
    const std::string manifeste = avec("/notes", "Été"), signature = MiroirDeTest::signer(manifeste);
    std::string majuscules = signature, alteree = signature;
    for (char& c : majuscules) c = static_cast<char>(toupper(c));
    // Changes one digit and keeps valid hexadecimal, so it fails in verification and not in
    // decoding.
    alteree[10] = alteree[10] == '0' ? '1' : '0';

    // Case and surrounding blanks do not matter in the signature.
    EXPECT_EQ(lire(manifeste, " " + majuscules + "\r\n"), "1.2 vernalis-1.2 5");
    constexpr const char* REFUS = "Signature du manifeste incorrecte.";
    EXPECT_EQ(lire(manifeste, alteree), REFUS);
    EXPECT_EQ(lire(avec("/notes", "été"), signature), REFUS);
    EXPECT_EQ(lire(manifeste, signature + "00"), REFUS);
    EXPECT_EQ(lire(manifeste, crypto::en_hexa(crypto::signer(Octets(32, 7), manifeste))), REFUS);  // for another purpose
    // The signature is checked before the JSON is parsed, so text that is no JSON gets the same
    // refusal.
    EXPECT_EQ(lire("pas même du JSON", signature), REFUS);
    EXPECT_EQ(lire(manifeste, "<html>"), "Signature illisible.");
    // 65,536 bytes still reach the parser, which finds only blanks; one more is refused by size.
    EXPECT_EQ(lire(std::string(65'536, ' ')), "Manifeste illisible.");
    EXPECT_EQ(lire(std::string(65'537, ' ')), "Manifeste trop volumineux.");

    produit::choisir(produit::VERNALIS);  // whose publisher has given no key yet
    EXPECT_EQ(lire(manifeste, signature), REFUS);
}

TEST_F(Manifeste, n_offre_que_du_plus_recent_pour_ce_systeme) {
    // Parts are compared as numbers, so 1.10 is above 1.9.9, and missing ones count as zero, so
    // 1.0 equals 1.0.0. Up to four are allowed. Blanks around are ignored for comparing but kept
    // in the version returned.
    for (const auto& [offerte, en_service, attendu] :
         std::vector<std::tuple<json, std::string, std::string>>{{"1.0.1", "1.0.0", "1.0.1 vernalis-1.2 5"},
                                                                 {"1.10", "1.9.9", "1.10 vernalis-1.2 5"},
                                                                 {" 2 ", "1.0", " 2  vernalis-1.2 5"},
                                                                 {"1.0", "1.0.0", "rien"},
                                                                 {"1.0.0", "1", "rien"},
                                                                 {"0.9.9.9", "1.0.0", "rien"},
                                                                 {"1.2.3.4.5", "1", "Numéro de version illisible : '1.2.3.4.5'."},
                                                                 {"1..2", "1", "Numéro de version illisible : '1..2'."},
                                                                 {"1.2b", "1", "Numéro de version illisible : '1.2b'."},
                                                                 {"-2", "1", "Numéro de version illisible : '-2'."},
                                                                 {nullptr, "1", "Numéro de version illisible : ''."}}) {
        const std::string manifeste = avec("/version", offerte);
        EXPECT_EQ(lire(manifeste, MiroirDeTest::signer(manifeste), en_service), attendu) << offerte;
    }
    // No usable entry for this system means no offer, not an error.
    EXPECT_EQ(lire(avec("/paquets", {{"windows", json::object()}})), "rien");
    EXPECT_EQ(lire(avec("/paquets", 3)), "rien");
    EXPECT_EQ(lire(avec("/produit", "caldor")), "Ce manifeste n'est pas celui de Vernalis.");
    EXPECT_EQ(lire(avec("/format", 2)), "Format de manifeste inconnu.");
    EXPECT_EQ(lire("[1]"), "Format de manifeste inconnu.");
}

TEST_F(Manifeste, n_annonce_que_des_paquets_possibles) {
    // A slash, two dots in a row, a leading dot, nothing or an accented letter: none of these can
    // name a package.
    for (const std::string nom : {"../x", "a..b", ".x", "a/b", "", "é"})
        EXPECT_EQ(lire(avec("/paquets/linux/fichier", nom)), "Nom de paquet refusé.") << nom;
    EXPECT_EQ(lire(avec("/paquets/linux/fichier", std::string(122, 'a'))), "Nom de paquet refusé.");
    EXPECT_NE(lire(avec("/paquets/linux/fichier", std::string(121, 'a'))), "Nom de paquet refusé.");
    // The upper limit is 2^30 bytes, included. `~0ull` would read as -1 if it were taken as
    // signed; a fraction, a boolean and a quoted number are refused although they look
    // convertible.
    for (const json& taille : {json(0), json(-1), json(5.5), json(true), json("5"), json(1'073'741'825), json(~0ull), json()})
        EXPECT_EQ(lire(avec("/paquets/linux/taille", taille)), "Taille du paquet refusée.") << taille;
    EXPECT_EQ(lire(avec("/paquets/linux/taille", 1'073'741'824)), "1.2 vernalis-1.2 1073741824");
    // 62 digits give 31 bytes, one short of a SHA-256 digest.
    EXPECT_EQ(lire(avec("/paquets/linux/sha256", std::string(62, 'a'))), "Empreinte du paquet illisible.");
}

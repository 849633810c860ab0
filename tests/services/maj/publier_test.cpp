/*
 * Runs the tool `outils/publier` as a separate process, then reads and installs its result with
 * the code the stations use, or checks the message with which it refuses. The constructor has to
 * ask for the keys first, because the programs it builds carry `cle` in their bytes. A refusal
 * must leave no mirror folder behind, which is why those checks come before the first successful
 * publication.
 */
#include "aide/paquet_de_test.h"
#include "config/chemins.h"
#include "config/produit.h"
#include "services/maj/maj_programmes.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class Publier : public testing::Test {
protected:
    Publier() {
        const std::string dit = publier({"--cle"});
        // The keys are cut out of the printed text: 64 characters after the first quote, and 64
        // before the last.
        cle = dit.substr(dit.find('"') + 1, 64);
        secours = dit.substr(dit.rfind('"') - 64, 64);
        for (const char* nom : {"vernalis", "caldor", "passerelle"})
            dossier.poser(std::string("neuf/") + nom, programme(nom, "1.1"));
    }
    // The chosen product is global and would stay on for later tests.
    ~Publier() override { produit::choisir(produit::VERNALIS); }

    /// What it says, of success or failure.
    std::string publier(std::vector<std::string> arguments) const {
        arguments.insert(arguments.begin(), resource_path("outils/publier").string());
        // The standard input becomes the notes of the manifest, which the first test reads back.
        return processus::executer(arguments,
                                   {.entree = "Été", .environnement = {"VERNALIS_CLE_MAJ=" + (dossier / "cle.pem").string()}})
            .sortie;
    }
    /// As a packaged build is, which carries its resources and the publisher's key.
    std::string programme(const std::string& nom, const std::string& version, const std::string& fait = "exit 0") const {
        // `exit` ends the script before the raw bytes that follow. The length 27 is 23 characters
        // and four NULs, which a plain C string would lose.
        return programme_de_test(nom, version, fait) + "exit\n" + cle + std::string("data/sqlite/1tables.sql\0\0\0\0", 27);
    }
    std::string chemin(const std::string& nom) const { return (dossier / nom).string(); }

    const DossierDeTest dossier;
    std::string cle, secours;
};

}  // namespace

TEST_F(Publier, ecrit_ce_que_les_postes_installent) {
    EXPECT_THAT(publier({chemin("miroir"), chemin("neuf")}), HasSubstr("Version 1.1 dans"));
    for (Produit produit : {produit::VERNALIS, produit::CALDOR}) {
        // The programs carry `cle`, the signing key, here in second place: a signature that does
        // not match the first key has to be tried with the next.
        produit.cles_maj = {secours, cle};
        produit::choisir(produit);
        const std::string canal = "miroir/" + produit.maj + "/";
        const auto maj =
            maj::lire_manifeste(dossier.lire(canal + "manifeste.json"), dossier.lire(canal + "manifeste.json.sig"), "1.0");
        ASSERT_TRUE(maj);
        EXPECT_EQ(maj->notes, "Été");
        const auto exe = dossier.poser("poste/" + produit.maj, programme(produit.maj, "1.0"));
        maj::installer(dossier / (canal + maj->fichier), *maj, exe);
        EXPECT_EQ(programme::lire(exe)->version, "1.1");
    }
}

TEST_F(Publier, refuse_ce_qui_arreterait_les_postes) {
    const auto refus = [&](const std::string& fichier, const std::string& contenu) {
        dossier.poser("essai/vernalis", programme("vernalis", "1.1")), dossier.poser("essai/caldor", programme("caldor", "1.1"));
        dossier.poser("essai/passerelle", programme("passerelle", "1.1"));
        // Replaces one of the three good programs just written, so a single fault is left to be
        // found.
        dossier.poser("essai/" + fichier, contenu);
        const std::string dit =
            publier({chemin("miroir"), chemin("essai/vernalis"), chemin("essai/caldor"), chemin("essai/passerelle")});
        EXPECT_FALSE(std::filesystem::exists(dossier / "miroir")) << dit;
        return dit;
    };
    EXPECT_THAT(refus("vernalis", "# Vernalis\n"), HasSubstr("n'est pas un programme de la suite"));
    EXPECT_THAT(refus("caldor", programme("caldor", "1.0")), HasSubstr("ne sont pas d'une même version"));
    EXPECT_THAT(refus("caldor", programme("vernalis", "1.1")), HasSubstr("est donné deux fois"));
    EXPECT_THAT(refus("caldor", programme_de_test("caldor", "1.1")), HasSubstr("est fait pour le développement"));
    EXPECT_THAT(refus("passerelle", programme("passerelle", "1.1", "kill -SEGV $$")), HasSubstr("ne démarre pas"));
    EXPECT_THAT(publier({chemin("miroir"), chemin("neuf/vernalis")}), HasSubstr("Il manque caldor et passerelle pour linux"));
    EXPECT_THAT(publier({chemin("miroir"), chemin("absent")}), HasSubstr("il n'y a là aucun programme"));
    // `programme` reads `cle` when called, so the three programs now carry another key than the
    // one that signs.
    cle = std::string(64, '0');
    EXPECT_THAT(refus("vernalis", programme("vernalis", "1.1")), HasSubstr("ne connaît pas la clé"));

    EXPECT_THAT(publier({chemin("miroir"), chemin("neuf")}), HasSubstr("Version 1.1 dans"));
    EXPECT_THAT(publier({chemin("miroir"), chemin("neuf")}), HasSubstr("La version 1.1 est déjà publiée"));
    // The mirror now lists windows as well; publishing linux alone would take the offer away from
    // those stations.
    dossier.poser("miroir/vernalis/manifeste.json", R"({"version": "1.0", "paquets": {"linux": {}, "windows": {}}})");
    EXPECT_THAT(publier({chemin("miroir"), chemin("neuf")}), HasSubstr("Il manque les programmes pour windows"));
}

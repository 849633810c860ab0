#include "services/maj/maj_service.h"

#include "aide/dossier.h"
#include "aide/miroir_de_test.h"
#include "aide/processus_de_test.h"
#include "base/processus.h"
#include "config/chemins.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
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
    alteree[10] = alteree[10] == '0' ? '1' : '0';

    EXPECT_EQ(lire(manifeste, " " + majuscules + "\r\n"), "1.2 vernalis-1.2 5");
    constexpr const char* REFUS = "Signature du manifeste incorrecte.";
    EXPECT_EQ(lire(manifeste, alteree), REFUS);
    EXPECT_EQ(lire(avec("/notes", "été"), signature), REFUS);
    EXPECT_EQ(lire(manifeste, signature + "00"), REFUS);
    EXPECT_EQ(lire(manifeste, crypto::en_hexa(crypto::signer(Octets(32, 7), manifeste))), REFUS);  // for another purpose
    EXPECT_EQ(lire("pas même du JSON", signature), REFUS);
    EXPECT_EQ(lire(manifeste, "<html>"), "Signature illisible.");
    EXPECT_EQ(lire(std::string(65'536, ' ')), "Manifeste illisible.");
    EXPECT_EQ(lire(std::string(65'537, ' ')), "Manifeste trop volumineux.");

    produit::choisir(produit::VERNALIS);  // whose publisher has given no key yet
    EXPECT_EQ(lire(manifeste, signature), REFUS);
}

TEST_F(Manifeste, n_offre_que_du_plus_recent_pour_ce_systeme) {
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
    EXPECT_EQ(lire(avec("/paquets", {{"windows", json::object()}})), "rien");
    EXPECT_EQ(lire(avec("/paquets", 3)), "rien");
    EXPECT_EQ(lire(avec("/produit", "caldor")), "Ce manifeste n'est pas celui de Vernalis.");
    EXPECT_EQ(lire(avec("/format", 2)), "Format de manifeste inconnu.");
    EXPECT_EQ(lire("[1]"), "Format de manifeste inconnu.");
}

TEST_F(Manifeste, n_annonce_que_des_paquets_possibles) {
    for (const std::string nom : {"../x", "a..b", ".x", "a/b", "", "é"})
        EXPECT_EQ(lire(avec("/paquets/linux/fichier", nom)), "Nom de paquet refusé.") << nom;
    EXPECT_EQ(lire(avec("/paquets/linux/fichier", std::string(122, 'a'))), "Nom de paquet refusé.");
    EXPECT_NE(lire(avec("/paquets/linux/fichier", std::string(121, 'a'))), "Nom de paquet refusé.");
    for (const json& taille : {json(0), json(-1), json(5.5), json(true), json("5"), json(1'073'741'825), json(~0ull), json()})
        EXPECT_EQ(lire(avec("/paquets/linux/taille", taille)), "Taille du paquet refusée.") << taille;
    EXPECT_EQ(lire(avec("/paquets/linux/taille", 1'073'741'824)), "1.2 vernalis-1.2 1073741824");
    EXPECT_EQ(lire(avec("/paquets/linux/sha256", std::string(62, 'a'))), "Empreinte du paquet illisible.");
}

TEST(PublierTest, ecrit_ce_que_les_postes_acceptent) {
    const DossierDeTest dossier;
    const processus::Options options{.entree = "Été", .environnement = {"VERNALIS_CLE_MAJ=" + (dossier / "cle").string()}};
    const auto publier = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), resource_path("outils/publier").string());
        const auto fait = processus::executer(arguments, options);
        EXPECT_TRUE(fait.reussi()) << fait.sortie;
        return fait.sortie;
    };
    Produit produit = produit::CALDOR;
    produit.cle_maj = publier({"--cle"});
    produit.cle_maj = produit.cle_maj.substr(produit.cle_maj.size() - 65, 64);
    publier({dossier / "miroir", "caldor", "1.1", "linux=" + dossier.poser("programme", "version 2").string()});

    produit::choisir(produit);
    const auto maj =
        maj::lire_manifeste(dossier.lire("miroir/manifeste.json"), dossier.lire("miroir/manifeste.json.sig"), "1.0", "linux");
    produit::choisir(produit::VERNALIS);
    ASSERT_TRUE(maj);
    EXPECT_EQ(maj->notes, "Été");
    EXPECT_NO_THROW(maj::verifier_paquet(dossier / "miroir" / maj->fichier, *maj));
}

// Installation ---------------------------------------------------------------------------------------------------

namespace {

class Installation : public testing::Test {
protected:
    Installation() {
        fs::permissions(exe, fs::perms(0750));
        dossier.poser("vernalis.nouveau", "version 2");
    }
    /// Why an installation is refused; empty when it was done.
    std::string installer(const fs::path& paquet) const {
        try {
            EXPECT_EQ(maj::installer(paquet, maj, exe), maj::chemin_ancien(exe));
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }

    DossierDeTest dossier;
    const fs::path exe = dossier.poser("vernalis", "version 1");
    MiseAJour maj{.version = "2", .taille = 9, .sha256 = crypto::en_hexa(crypto::sha256("version 2"))};
};

}  // namespace

TEST_F(Installation, met_le_paquet_a_la_place_de_l_executable) {
    dossier.poser("vernalis.ancien", "version 0");
    EXPECT_EQ(installer(maj::chemin_nouveau(exe)), "");
    EXPECT_EQ(dossier.lire("vernalis"), "version 2");
    EXPECT_EQ(dossier.lire("vernalis.ancien"), "version 1");
    EXPECT_EQ(fs::status(exe).permissions(), fs::perms(0750));

    dossier.poser("vernalis.nouveau", "un début");
    maj::nettoyer(exe);
    EXPECT_TRUE(fs::exists(exe));
    EXPECT_FALSE(fs::exists(maj::chemin_ancien(exe)) || fs::exists(maj::chemin_nouveau(exe)));
    maj::nettoyer(exe);
    maj::nettoyer({});
}

TEST_F(Installation, ne_touche_a_rien_quand_le_paquet_n_est_pas_le_bon) {
    dossier.poser("vernalis.nouveau", "version 3");
    EXPECT_EQ(installer(maj::chemin_nouveau(exe)), "Le paquet téléchargé ne correspond pas à son empreinte.");
    dossier.poser("vernalis.nouveau", "version");
    EXPECT_EQ(installer(maj::chemin_nouveau(exe)), "Le paquet téléchargé n'a pas la taille annoncée.");
    EXPECT_EQ(installer(dossier / "absent"), "Le paquet téléchargé n'a pas la taille annoncée.");
    EXPECT_EQ(dossier.lire("vernalis"), "version 1");
    EXPECT_FALSE(fs::exists(maj::chemin_ancien(exe)));
}

TEST_F(Installation, laisse_l_ancienne_version_quand_elle_echoue) {
    // A package on another disk can't be moved into place.
    const fs::path ailleurs = "/dev/shm/vernalis-" + std::to_string(getpid());
    fs::copy_file(maj::chemin_nouveau(exe), ailleurs);
    EXPECT_THAT(installer(ailleurs), testing::StartsWith("L'exécutable n'a pas pu être remplacé : "));
    fs::remove(ailleurs);
    EXPECT_EQ(dossier.lire("vernalis"), "version 1");
    EXPECT_FALSE(fs::exists(maj::chemin_ancien(exe)));

    fs::create_directories(dossier / "vernalis.ancien/plein");
    EXPECT_THAT(installer(maj::chemin_nouveau(exe)), testing::StartsWith("L'exécutable n'a pas pu être remplacé : "));
    EXPECT_EQ(dossier.lire("vernalis"), "version 1");
}

TEST_F(Installation, remplace_un_programme_qui_tourne) {
    fs::copy_file("/bin/cat", exe, fs::copy_options::overwrite_existing);
    ProcessusDeTest programme({exe.string()});
    EXPECT_EQ(programme.demander("avant"), "avant");
    EXPECT_EQ(installer(maj::chemin_nouveau(exe)), "");
    maj::nettoyer(exe);
    EXPECT_EQ(programme.demander("après"), "après");
    EXPECT_EQ(dossier.lire("vernalis"), "version 2");
}

TEST_F(Installation, ne_laisse_jamais_le_poste_sans_programme) {
    std::atomic<int> absences = 0;
    const std::jthread utilisateur([&](std::stop_token arret) {
        while (!arret.stop_requested()) absences += access(exe.c_str(), X_OK) != 0;
    });
    for (int i = 0; i < 200; ++i) {
        dossier.poser("vernalis.nouveau", "version 2");
        ASSERT_EQ(installer(maj::chemin_nouveau(exe)), "");
    }
    EXPECT_EQ(absences, 0);
}

TEST(MajTest, dit_pourquoi_on_ne_peut_pas_installer) {
    EXPECT_THAT(maj::motif_non_installable(), testing::StartsWith("Le logiciel est lancé depuis ses sources"));
    EXPECT_THAT(maj::motif_non_installable("/absent/vernalis"),
                testing::AllOf(testing::HasSubstr("le dossier du logiciel (/absent). Relancez Vernalis en tant"),
                               testing::HasSubstr("demandez-lui d'installer la mise à jour.")));
}

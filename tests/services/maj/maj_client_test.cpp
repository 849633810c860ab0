/*
 * Runs the update client against two local test mirrors: one usually gives a faulty answer, and
 * the other shows whether the client moves on to it. `chercher` asks a list of mirrors for an
 * offer, and `telecharger` fetches the package of `offre` into the temporary folder. Both turn
 * expected errors into text, so a test compares a single string.
 */
#include "services/maj/maj_client.h"

#include "aide/dossier.h"
#include "aide/miroir_de_test.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

class Miroirs : public testing::Test {
protected:
    using Liste = std::vector<std::string>;

    std::string chercher(const Liste& miroirs) {
        try {
            const auto maj = maj::chercher(options, miroirs);
            return maj ? maj->version + " " + maj->miroir : "rien";
        } catch (const MajIndisponible& e) {
            return e.what();
        }
    }
    /// Why nothing was downloaded; empty when the package has come.
    std::string telecharger(const Liste& miroirs) {
        try {
            // The last count reported stays in `recus`. If the call throws, `delivre` keeps its
            // former value; a cancellation passes through to the test.
            delivre = maj::telecharger(offre, destination, [this](std::int64_t n) { recus = n; }, options, miroirs);
            return "";
        } catch (const ErreurMetier& e) {
            return e.what();
        }
    }

    DossierDeTest dossier;
    const std::filesystem::path destination = dossier / "vernalis.nouveau";
    MiroirDeTest premier, second;
    http::Options options{.delai = 300ms};
    const std::string paquet = std::string(1'000'000, 'v');
    // `taille` and `sha256` describe `paquet`, which must therefore be declared above; `miroir`
    // stays empty until a test sets it.
    MiseAJour offre{
        .version = "2", .fichier = "paquet-2", .taille = 1'000'000, .sha256 = crypto::en_hexa(crypto::sha256(paquet))};
    std::int64_t recus = 0;
    std::string delivre;
};

}  // namespace

TEST_F(Miroirs, sont_essayes_jusqu_au_premier_qui_est_en_ordre) {
    const std::string perdu = "http://127.0.0.1:1", introuvable = "http://nulle-part.invalid";
    second.publier("2.5", paquet);
    EXPECT_EQ(chercher({perdu, introuvable, premier.adresse, second.adresse + "//"}), "2.5 " + second.adresse);

    premier.publier("3", paquet);
    // 128 zeros decode as 64 bytes, so the signature reads well but does not match.
    premier.poser(maj::NOM_SIGNATURE, {std::string(128, '0')});
    EXPECT_EQ(chercher({premier.adresse, second.adresse}), "2.5 " + second.adresse);
    premier.poser(maj::NOM_MANIFESTE, {std::string(65'537, ' ')});
    EXPECT_EQ(chercher({premier.adresse, second.adresse}), "2.5 " + second.adresse);
    // One of the two bytes arrives, then nothing: `delai` has to end the wait.
    premier.poser(maj::NOM_MANIFESTE, {.contenu = "{}", .envoyes = 1, .muet = true});
    EXPECT_EQ(chercher({premier.adresse, second.adresse}), "2.5 " + second.adresse);

    // A valid manifest with nothing newer settles the search, even though the second mirror offers
    // 2.5.
    premier.publier("1", paquet);
    EXPECT_EQ(chercher({premier.adresse, second.adresse}), "rien");

    EXPECT_EQ(chercher({perdu, ""}),
              "Aucun serveur de mise à jour n'a pu être joint.\nVérifiez la connexion Internet de ce poste, puis réessayez.");
}

TEST_F(Miroirs, livrent_le_paquet_annonce_ou_rien) {
    offre.miroir = premier.adresse;
    second.publier("2", paquet);
    // An error status, a cut, a stall, one byte too many, the right size with wrong content, too
    // few bytes.
    for (const MiroirDeTest::Fichier& mauvais : std::initializer_list<MiroirDeTest::Fichier>{
             {paquet, 500},
             {.contenu = paquet, .envoyes = 400'000},
             {.contenu = paquet, .envoyes = 400'000, .muet = true},
             {paquet + "!"},
             {std::string(1'000'000, 'w')},
             {"court"},
         }) {
        premier.poser("paquet-2", mauvais);
        // `offre.miroir` is this address without the slash, and both count as one mirror: six
        // rounds make six requests.
        EXPECT_EQ(telecharger({premier.adresse + "/", second.adresse}), "");
        EXPECT_EQ(recus, 1'000'000);
        EXPECT_EQ(delivre, second.adresse);
        EXPECT_EQ(dossier.lire("vernalis.nouveau"), paquet);
        std::filesystem::remove(destination);
    }
    EXPECT_EQ(premier.demandes().size(), 6);  // once for each

    premier.poser("paquet-2", {paquet, 404});
    EXPECT_EQ(telecharger({}), "La mise à jour n'a pas pu être téléchargée (le serveur a répondu 404).");
    EXPECT_FALSE(std::filesystem::exists(destination));
    // Nothing at all is sent, so there is no progress to resume from and the client gives up.
    premier.poser("paquet-2", {.contenu = paquet, .envoyes = 0});
    EXPECT_EQ(telecharger({}), "La mise à jour n'a pas pu être téléchargée (la connexion a été coupée).");
}

TEST_F(Miroirs, continuent_ou_le_reseau_s_est_arrete) {
    offre.miroir = premier.adresse;
    premier.poser("paquet-2", {.contenu = paquet, .envoyes = 300'000});  // at a time
    EXPECT_EQ(telecharger({}), "");
    // The file grows to 300,000, 600,000 and 900,000 bytes, and a fourth request brings the last
    // 100,000.
    EXPECT_EQ(premier.demandes().size(), 4);

    dossier.poser("vernalis.nouveau", std::string(600'000, 'x'));  // of another package
    premier.poser("paquet-2", {paquet});
    EXPECT_EQ(telecharger({}), "");
    EXPECT_EQ(dossier.lire("vernalis.nouveau"), paquet);
}

TEST_F(Miroirs, s_arretent_aussitot_qu_on_annule) {
    premier.poser("paquet-2", {.contenu = paquet, .envoyes = 500'000, .muet = true});
    // With a minute of patience, an end within 5 s can only come from the stop request.
    options.delai = 1min;
    std::stop_source annuler;
    options.arret = annuler.get_token();
    const auto debut = std::chrono::steady_clock::now();
    const std::jthread utilisateur([&] { std::this_thread::sleep_for(50ms), annuler.request_stop(); });
    EXPECT_THROW(telecharger({premier.adresse, second.adresse}), http::Annule);
    EXPECT_LT(std::chrono::steady_clock::now() - debut, 5s);
    EXPECT_FALSE(std::filesystem::exists(destination));
    EXPECT_THAT(second.demandes(), ElementsAre());
}

TEST_F(Miroirs, ne_sont_pas_tous_essayes_quand_le_disque_refuse) {
    premier.publier("2", paquet), second.publier("2", paquet);
    const auto plein = dossier / "plein";
    // Writing to `/dev/full` fails as on a full disk; another mirror would not help, so the second
    // must get no request.
    std::filesystem::create_symlink("/dev/full", plein);
    EXPECT_THROW(maj::telecharger(offre, plein, [](std::int64_t) {}, options, {premier.adresse, second.adresse}), MajImpossible);
    EXPECT_THAT(second.demandes(), ElementsAre());
}

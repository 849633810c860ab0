/*
 * Runs the update window against a test mirror and a file that plays the installed program. The
 * fixture builds a package and an offer that announces its size and hash; each test decides what
 * the mirror sends, opens the window through ouvrir and presses its buttons. The download goes on
 * while the window stays alive, so results are awaited with attendre instead of being read right
 * after a press. The result of the modal run tells whether to restart, whether an installation
 * took place or whether nothing was done.
 */
#include "ui/maj/maj_dialog.h"

#include "aide/base_de_test.h"
#include "aide/miroir_de_test.h"
#include "aide/paquet_de_test.h"
#include "aide_ui/interface.h"
#include "services/postes/presence.h"

#include <wx/gauge.h>
#include <random>

using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

class FenetreMaj : public TestInterface {
protected:
    /// Opens the window, lets `agir` work in it, and gives the result of its modal run.
    int ouvrir(const std::function<void(wxDialog&)>& agir, DatabaseWorker* db = nullptr) {
        // offre and exe are read at each opening, so a test can change them between two calls.
        MajDialog dialogue(nullptr, offre, db, exe);
        dans_la_modale([&](wxDialog& d) {
            EXPECT_THAT(textes_coupes(d), IsEmpty());
            agir(d);
        });
        return dialogue.ShowModal();
    }
    static bool montre(wxWindow& fenetre, std::string_view texte) {
        for (wxWindow* enfant : fenetre.GetChildren()) {
            std::string libelle = en_utf8(enfant->GetLabel());
            std::replace(libelle.begin(), libelle.end(), '\n', ' ');  // where it was folded
            // A hidden window hides its children too, so its whole branch is skipped. IsShown
            // looks at one window alone, which is why each level of the descent checks it again.
            if (enfant->IsShown() && (libelle.find(texte) != std::string::npos || montre(*enfant, texte))) return true;
        }
        return false;
    }
    static bool active(wxWindow& fenetre, std::string_view libelle) {
        const auto trouves = nommes(fenetre, libelle);
        // A missing button counts as inactive, so attendre can poll for one that appears later.
        return !trouves.empty() && trouves.front()->IsEnabled();
    }

    /// What doesn't grow smaller in a package.
    static std::string bruit(std::size_t taille) {
        // The default seed gives the same bytes at each run. Random bytes hardly compress, which
        // keeps the package near 2.3 million bytes, the size the messages show. In a shell script,
        // the leading exit stops the shell before the noise.
        std::mt19937 hasard;
        std::string octets = "exit\n";
        while (octets.size() < taille) octets += static_cast<char>(hasard());
        return octets;
    }

    // The order of these members matters: the package is made from the new program, and the offer
    // from the package and the mirror's address.
    MiroirDeTest miroir;
    const std::filesystem::path exe = dossier.poser("vernalis", "version 1");
    const std::string nouvelle = programme_de_test("vernalis", "2.1"),
                      paquet = paquet_de_test({{"vernalis", nouvelle + bruit(2'300'000)}});
    MiseAJour offre{.version = "2.1",
                    .date = "2026-03-05",
                    .notes = "La caisse s'ouvre plus vite.",
                    .fichier = "paquet-2.1",
                    .taille = static_cast<std::int64_t>(paquet.size()),
                    .sha256 = crypto::en_hexa(crypto::sha256(paquet)),
                    .miroir = miroir.adresse};
};

}  // namespace

TEST_F(FenetreMaj, installe_puis_propose_de_redemarrer) {
    miroir.publier("2.1", paquet);
    // Shared by both endings, so the second run installs over a program already replaced by the
    // first. Only the last button differs, and with it the modal result.
    const auto installer = [&](wxDialog& d) {
        EXPECT_TRUE(montre(d, "Vernalis 2.1 est disponible"));
        EXPECT_TRUE(montre(d, "nouvelle version : 2.1 du 05/03/2026   (2,3 Mo)"));
        presser(d, "Installer maintenant");
        attendre([&] { return active(d, "Redémarrer maintenant"); });
        EXPECT_TRUE(montre(d, "La version 2.1 est installée."));
        EXPECT_FALSE(premier<wxGauge>(d)->IsShown());
        // The noise follows the program in the file, so only the beginning is compared.
        EXPECT_THAT(dossier.lire("vernalis"), StartsWith(nouvelle));
    };
    EXPECT_EQ(ouvrir([&](wxDialog& d) { installer(d), presser(d, "Redémarrer maintenant"); }), MajDialog::REDEMARRER);
    EXPECT_EQ(ouvrir([&](wxDialog& d) { installer(d), presser(d, "Plus tard"); }), wxID_OK);
}

TEST_F(FenetreMaj, annule_ou_echoue_sans_rien_laisser_et_recommence) {
    // The mirror sends 1,000,000 bytes and then falls silent. The download stays unfinished for as
    // long as needed, which leaves time to see 1,0 Mo out of 2,3 Mo and to cancel.
    miroir.poser("paquet-2.1", {.contenu = paquet, .envoyes = 1'000'000, .muet = true});
    EXPECT_EQ(ouvrir([&](wxDialog& d) {
                  presser(d, "Installer maintenant");
                  attendre([&] { return montre(d, "Téléchargement de la mise à jour…  1,0 Mo sur 2,3 Mo"); });
                  EXPECT_TRUE(premier<wxGauge>(d)->IsShown());
                  d.Close();  // while it works, this only cancels
                  attendre([&] { return montre(d, "Téléchargement annulé."); });
                  EXPECT_FALSE(std::filesystem::exists(maj::chemin_nouveau(exe)));

                  // Eleven bytes instead of the announced size: the package is refused and the
                  // installed program keeps its content.
                  miroir.poser("paquet-2.1", {"autre chose"});
                  presser(d, "Installer maintenant");
                  attendre([&] { return montre(d, "Le paquet téléchargé n'a pas la taille annoncée."); });
                  EXPECT_EQ(dossier.lire("vernalis"), "version 1");

                  // The same window must recover from a cancellation and a refusal. Closing it
                  // after the success gives wxID_OK, no longer a cancellation.
                  miroir.poser("paquet-2.1", {paquet});
                  presser(d, "Installer maintenant");
                  attendre([&] { return montre(d, "La version 2.1 est installée."); });
                  d.Close();
              }),
              wxID_OK);
}

TEST_F(FenetreMaj, dit_des_l_ouverture_ce_qui_s_oppose_ou_merite_attention) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    // Each call opens a new window, looks for the text and checks whether installing is allowed.
    // Nothing gets installed, so closing gives wxID_CANCEL.
    const auto message = [&](std::string_view texte, bool permise) {
        EXPECT_EQ(ouvrir(
                      [&](wxDialog& d) {
                          EXPECT_TRUE(montre(d, texte)) << texte;
                          EXPECT_EQ(active(d, "Installer maintenant"), permise) << texte;
                          d.Close();
                      },
                      &*base),
                  wxID_CANCEL);
    };
    Presence un("un"), deux("deux");
    un.connecter(*base, {.login = "awa"});
    message("1 autre poste est connecté à cette base", true);
    // Other connected posts are a warning, not an obstacle: the button stays active, with one post
    // as with two.
    deux.connecter(*base, {.login = "koffi"});
    message("2 autres postes sont connectés à cette base", true);

    // Both posts are still connected here, yet the refusal must be shown and the button disabled.
    connecter("awa", {});
    message("est réservée aux administrateurs", false);
    connecter("admin");
    offre.date = offre.notes = "";
    const_cast<std::filesystem::path&>(exe) = "/absent/vernalis";
    message("Ce compte n'a pas le droit d'écrire dans le dossier du logiciel (/absent).", false);
}

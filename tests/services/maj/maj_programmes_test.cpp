/*
 * Installs, undoes and cleans up updates in a temporary folder that holds `vernalis` and `caldor`
 * at version 1. `installer` stores a package as `vernalis.nouveau`, announces it and runs the real
 * installation, which replaces the programs and leaves the former ones beside them as `.ancien`.
 * From there `revenir` brings the former ones back and `nettoyer` clears what is no longer needed.
 * The start-up test instead goes through `config/user.ini`, where `echoue_toujours` notes the
 * process number of a start until `a_demarre` or `attendre` settles it.
 */
#include "services/maj/maj_programmes.h"

#include "aide/paquet_de_test.h"
#include "aide/processus_de_test.h"
#include "config/chemins.h"
#include "config/user_prefs.h"

#include <gmock/gmock.h>
#include <thread>

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class ProgrammesDuDossier : public testing::Test {
protected:
    ProgrammesDuDossier() {
        // An unusual mode, so that a test can see the new file take over that of the program it
        // replaces.
        fs::permissions(exe, fs::perms(0750));
        fs::permissions(caisse, fs::perms(0755));
    }
    /// Why an installation is refused; empty when it was done.
    std::string installer(const std::string& paquet, const std::string& version = "2") {
        dossier.poser("vernalis.nouveau", paquet);
        try {
            EXPECT_EQ(maj::installer(maj::chemin_nouveau(exe), annoncer(version, paquet), exe), maj::chemin_ancien(exe));
            return "";
        } catch (const ErreurMetier& e) {
            // A refusal must leave both programs byte for byte as they were, whichever caused it.
            EXPECT_EQ(dossier.lire("vernalis"), V1);
            EXPECT_EQ(dossier.lire("caldor"), C1);
            return e.what();
        }
    }
    static std::string version(const fs::path& programme) {
        const auto lu = programme::lire(programme);
        return lu ? lu->version : "";
    }
    std::vector<std::string> contenu() const {
        std::vector<std::string> noms;
        for (const auto& f : fs::directory_iterator(exe.parent_path())) noms.push_back(f.path().filename().string());
        std::ranges::sort(noms);
        return noms;
    }

    const DossierDeTest dossier;
    const std::string V1 = programme_de_test("vernalis", "1"), C1 = programme_de_test("caldor", "1"),
                      V2 = programme_de_test("vernalis", "2"), C2 = programme_de_test("caldor", "2"),
                      P2 = programme_de_test("passerelle", "2");
    const fs::path exe = dossier.poser("vernalis", V1), caisse = dossier.poser("caldor", C1);
};

}  // namespace

TEST_F(ProgrammesDuDossier, prennent_ensemble_la_nouvelle_version_et_reviennent_ensemble) {
    dossier.poser("vernalis.ancien", "version 0");
    // `passerelle` is in the package but not in the folder, so it is not added.
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V2}, {"caldor", C2}, {"passerelle", P2}})), "");
    EXPECT_EQ(version(exe) + version(caisse), "22");
    EXPECT_EQ(fs::status(exe).permissions(), fs::perms(0750));
    EXPECT_THAT(contenu(), testing::ElementsAre("caldor", "caldor.ancien", "vernalis", "vernalis.ancien"));
    // A second installation must not push version 2 into `.ancien`, or there would be no version 1
    // to return to.
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V2}, {"caldor", C2}})), "") << "offered again before the next start";
    EXPECT_EQ(maj::precedente(exe)->version, "1");

    maj::revenir(exe);
    maj::nettoyer(exe);
    EXPECT_EQ(dossier.lire("vernalis") + dossier.lire("caldor"), V1 + C1);
    EXPECT_THAT(contenu(), testing::ElementsAre("caldor", "vernalis"));
}

TEST_F(ProgrammesDuDossier, gardent_une_semaine_la_version_d_avant) {
    const auto vieillir = [](const fs::path& fichier, int jours) {
        fs::last_write_time(fichier, fs::file_time_type::clock::now() - std::chrono::days(jours));
    };
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V2}, {"caldor", C2}})), "");
    dossier.poser("vernalis.nouveau", "un début");  // another start while it downloads
    // Six days fall inside the week, and the eight used below fall outside it.
    vieillir(exe, 6);
    maj::nettoyer(exe);
    EXPECT_TRUE(fs::exists(maj::chemin_ancien(exe)) && fs::exists(maj::chemin_nouveau(exe)));
    for (const fs::path& fichier : {exe, caisse, maj::chemin_nouveau(exe)}) vieillir(fichier, 8);
    maj::nettoyer(exe);
    EXPECT_THAT(contenu(), testing::ElementsAre("caldor", "vernalis"));
    maj::nettoyer({});
}

TEST_F(ProgrammesDuDossier, restent_quand_le_paquet_n_est_pas_le_bon) {
    constexpr const char* AUTRE = "Le paquet ne contient pas la version annoncée.";
    EXPECT_EQ(installer("version 2"), "Le paquet de la mise à jour ne se lit pas.");
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V2}}).substr(0, 100)), "Le paquet de la mise à jour ne se lit pas.");
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V1}})), AUTRE);
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", "#!/bin/sh"}})), AUTRE);
    EXPECT_EQ(installer(paquet_de_test({{"caldor", C2}})), AUTRE);
    // The package reads well and has the right version, but one program dies by a signal when
    // tried; that refuses `vernalis` too.
    EXPECT_THAT(installer(paquet_de_test({{"vernalis", V2}, {"caldor", programme_de_test("caldor", "2", "kill -SEGV $$")}})),
                StartsWith("La version 2 ne démarre pas sur cet ordinateur"));

    dossier.poser("paquet", "version 3");
    // Both texts have nine characters, so the size cannot reveal the exchange.
    MiseAJour autre = annoncer("2", "version 2");
    EXPECT_THROW(maj::installer(dossier / "paquet", autre, exe), MajInvalide);
    EXPECT_THAT(contenu(), testing::ElementsAre("caldor", "paquet", "vernalis", "vernalis.nouveau"));
}

TEST_F(ProgrammesDuDossier, restent_tous_quand_l_un_ne_se_remplace_pas) {
    // A folder that is not empty cannot be replaced by a file, which blocks the name the old
    // `vernalis` must be kept under.
    fs::create_directories(dossier / "vernalis.ancien/plein");
    EXPECT_THAT(installer(paquet_de_test({{"vernalis", V2}, {"caldor", C2}})),
                StartsWith("L'exécutable n'a pas pu être remplacé : "));
    fs::remove_all(dossier / "vernalis.ancien");
    // Now `caldor` is the one blocked: the check in `installer` then demands that `vernalis` is at
    // version 1 as well.
    fs::create_directories(dossier / "caldor.ancien/plein");
    EXPECT_THAT(installer(paquet_de_test({{"vernalis", V2}, {"caldor", C2}})),
                StartsWith("L'exécutable n'a pas pu être remplacé : "));
}

TEST_F(ProgrammesDuDossier, se_remplacent_pendant_qu_ils_tournent) {
    // `cat` repeats what it is sent, so an answer after the installation proves that the running
    // process still has its old file.
    fs::copy_file("/bin/cat", exe, fs::copy_options::overwrite_existing);
    ProcessusDeTest programme({exe.string()});
    EXPECT_EQ(programme.demander("avant"), "avant");
    EXPECT_EQ(installer(paquet_de_test({{"vernalis", V2}})), "");
    EXPECT_EQ(programme.demander("après"), "après");
    EXPECT_TRUE(maj::attend_relance(exe));
}

TEST_F(ProgrammesDuDossier, ne_manquent_jamais_a_qui_les_ouvre) {
    std::atomic<int> absences = 0;
    // Counts the moments when the program cannot be executed. A replacement in two steps, old name
    // away and then new file in, would leave a gap to be seen here.
    const std::jthread utilisateur([&](std::stop_token arret) {
        while (!arret.stop_requested()) absences += access(exe.c_str(), X_OK) != 0;
    });
    const std::string paquet = paquet_de_test({{"vernalis", V2}});
    for (int i = 0; i < 50; ++i) {
        ASSERT_EQ(installer(paquet), "");
        maj::revenir(exe);
    }
    EXPECT_EQ(absences, 0);
}

TEST_F(ProgrammesDuDossier, cedent_apres_deux_morts_au_demarrage) {
    EXPECT_FALSE(maj::echoue_toujours(exe)) << "nothing to go back to";
    dossier.poser("vernalis.ancien", V1);
    /// One that has died since.
    const auto demarrer = [&] {
        const bool cede = maj::echoue_toujours(exe);
        std::string ini = dossier.lire("config/user.ini");
        const std::string numero = "en_route_vernalis = " + std::to_string(processus::numero());
        // The living test process is swapped for a number above what Linux gives out, so the next
        // call takes this start for dead.
        if (const auto ici = ini.find(numero); ici != ini.npos) ini.replace(ici, numero.size(), "en_route_vernalis = 999999999");
        dossier.poser("config/user.ini", ini);
        return cede;
    };
    // The first two starts see fewer than two deaths; the third finds both and gives way.
    EXPECT_FALSE(demarrer() || demarrer());
    EXPECT_TRUE(demarrer());
    maj::a_demarre();
    EXPECT_FALSE(demarrer()) << "it has worked since";
    // The start just before counts as one death. Had `attendre` not cleared it, the second call
    // below would find two and return true.
    maj::attendre();
    EXPECT_FALSE(demarrer() || maj::echoue_toujours(exe)) << "its user was asked for his password, and went";
    EXPECT_FALSE(maj::echoue_toujours(exe) || maj::echoue_toujours(exe)) << "the one before is still on its way";
    maj::a_demarre();
}

TEST(MajTest, dit_pourquoi_on_ne_peut_pas_installer) {
    EXPECT_THAT(maj::motif_non_installable(), StartsWith("Le logiciel est lancé depuis ses sources"));
    EXPECT_THAT(maj::motif_non_installable("/absent/vernalis"),
                testing::AllOf(HasSubstr("le dossier du logiciel (/absent). Relancez Vernalis en tant"),
                               HasSubstr("demandez-lui d'installer la mise à jour.")));
}

/*
 * Checks how the DatabaseAccess setting of a Firebird configuration is read, rewritten and
 * applied, and how the service is stopped and restarted. The reading and rewriting are tested on
 * plain strings. The tests that act on a service put a fake systemctl first in PATH; it keeps the
 * state of the service in a file of the test folder, so a state read after a command is the one
 * that command left, and no real service is touched.
 */
#include "services/donnees/firebird_dossier_bases.h"

#include "aide/dossier.h"
#include "base/textes.h"
#include "services/donnees/firebird_service.h"

#include <gmock/gmock.h>
#include <cstdlib>

using namespace firebird_dossier_bases;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

/// A `systemctl` for the time of a test, whose one service runs until `arret` says otherwise.
class FauxSystemctl {
public:
    explicit FauxSystemctl(const DossierDeTest& dossier) : avant_(std::getenv("PATH")) {
        // The script notes its arguments in "appels" and keeps the service's state in "etat". Its
        // last line gives the exit code: once a file named "panne" exists, every command ends with
        // 1, although it has still done its work.
        const auto programme = dossier.poser("bin/systemctl", "#!/bin/sh\necho \"$@\" >>" + dossier.chemin().string() +
                                                                  "/appels\n"
                                                                  "case $1 in\n"
                                                                  "list-units) echo firebird.service loaded ;;\n"
                                                                  "show) echo ActiveState=$(cat " +
                                                                  dossier.chemin().string() +
                                                                  "/etat) ;;\n"
                                                                  "start | restart) printf active >" +
                                                                  dossier.chemin().string() +
                                                                  "/etat ;;\n"
                                                                  "stop) printf inactive >" +
                                                                  dossier.chemin().string() +
                                                                  "/etat ;;\nesac\n"
                                                                  "[ ! -e " +
                                                                  dossier.chemin().string() + "/panne ]\n");
        // Without the right to execute, the search through PATH would pass over this file.
        std::filesystem::permissions(programme, std::filesystem::perms::owner_all);
        dossier.poser("etat", "active");
        // Placed in front, the fake is found before a real systemctl; the rest of PATH stays,
        // because the script itself needs cat.
        setenv("PATH", (programme.parent_path().string() + ":" + avant_).c_str(), 1);
    }
    // PATH belongs to the whole process, so later tests would go on calling the fake if it weren't
    // put back.
    ~FauxSystemctl() { setenv("PATH", avant_.c_str(), 1); }

private:
    std::string avant_;
};

}  // namespace

TEST(DossierBases, la_derniere_ligne_active_compte) {
    struct Cas {
        std::string texte;
        Acces mode;
        std::string dossiers;
    };
    // No active line means FULL. Case and spaces around the key don't matter, a line behind # is
    // ignored, and a longer key such as DatabaseAccessMode is another setting. In the case with
    // two active lines the second wins, and its trailing semicolon adds no empty folder.
    for (const auto& [texte, mode, dossiers] : {
             Cas{"", Acces::FULL, ""},
             Cas{"#DatabaseAccess = None\n", Acces::FULL, ""},
             Cas{" databaseaccess=none\n", Acces::NONE, ""},
             Cas{"DatabaseAccess = Restrict\n", Acces::RESTRICT, ""},
             Cas{"DatabaseAccess = Full\r\nDatabaseAccess = restrict D:\\Bases ; C:\\Vieux;\r\n", Acces::RESTRICT,
                 "D:\\Bases|C:\\Vieux"},
             Cas{"DatabaseAccessMode = None\n", Acces::FULL, ""},
         }) {
        const EtatServeur etat = lire_acces(texte);
        EXPECT_EQ(etat.mode, mode) << texte;
        EXPECT_EQ(joindre(etat.dossiers, "|"), dossiers) << texte;
    }
}

TEST(DossierBases, le_reglage_remplace_le_sien_et_garde_ceux_des_autres) {
    // The old line is commented out rather than deleted, and the new block takes the \r\n line
    // ends of the text. The parentheses hold a date that changes with each run, hence the pattern.
    const std::string premier = texte_avec_dossier("RemoteServicePort = 3050\r\nDatabaseAccess = Full\r\n\r\n", "/srv/bases");
    EXPECT_THAT(premier, MatchesRegex("RemoteServicePort = 3050\r\n#DatabaseAccess = Full\r\n\r\n# Vernalis — dossier des bases "
                                      "\\([0-9: -]*\\)\r\nDatabaseAccess = Restrict /srv/bases\r\n"));
    // The new folder comes first and the earlier one stays behind it, so bases already there can
    // still be opened.
    const std::string second = texte_avec_dossier(premier, "/srv/neuf");
    EXPECT_EQ(lire_acces(second).dossiers, (std::vector<std::string>{"/srv/neuf", "/srv/bases"}));
    // Cutting at a word that occurs once gives two pieces; a second block of ours would give
    // three.
    EXPECT_EQ(decouper(second, "Vernalis").size(), 2u) << "one setting of ours, not two";
    // "/srv/./bases/" is the same folder as "/srv/bases": it moves to the front as it was typed,
    // and the old spelling goes instead of being listed twice.
    EXPECT_THAT(lire_acces(texte_avec_dossier(second, "/srv/./bases/")).dossiers, ElementsAre("/srv/./bases/", "/srv/neuf"));
}

TEST(DossierBases, les_dossiers_que_firebird_lirait_mal_sont_refuses) {
    const DossierDeTest dossier;
    // In turn: blank, relative, holding the semicolon that separates folders in the setting,
    // holding a letter outside ASCII, and naming a file instead of a folder.
    for (const std::string& refuse : std::vector<std::string>{" ", "bases", "/srv/a;b", "/srv/é", dossier.poser("fichier", "")})
        EXPECT_NE(motif_dossier_refuse(refuse), "") << refuse;
    // A folder that doesn't exist yet is accepted, since applying the setting creates it, and the
    // spaces around it are ignored.
    EXPECT_EQ(motif_dossier_refuse(" /pas/encore/la "), "");
}

TEST(DossierBases, le_dossier_se_regle_et_le_service_redemarre) {
    const DossierDeTest dossier;
    const FauxSystemctl systemctl(dossier);
    // Bytes of another alphabet stay as they are.
    const std::string avant = "# r\xe9glages\nDatabaseAccess = None\n";
    // The quote, the dollar and the backticks would each change the command if a path reached the
    // shell unquoted.
    const auto conf = dossier.poser("l'etc $HOME/firebird.conf", avant);
    const std::string bases = dossier / "les bases `id`";

    const Issue issue = appliquer_dossier_bases(bases, conf);
    EXPECT_TRUE(issue.reussie) << issue.message;
    EXPECT_THAT(issue.message, HasSubstr("Le service « firebird.service » a été redémarré."));
    EXPECT_TRUE(std::filesystem::is_directory(bases));
    EXPECT_EQ(lire_acces(dossier.lire("l'etc $HOME/firebird.conf")).dossier(), bases);
    EXPECT_THAT(dossier.lire("l'etc $HOME/firebird.conf"), HasSubstr("r\xe9glages"));
    EXPECT_EQ(dossier.lire("l'etc $HOME/firebird.conf.avant-vernalis"), avant);

    // Makes the fake fail from now on. The second run must report it, and must not replace the
    // saved original with the text written by the first run.
    dossier.poser("panne", "");
    const Issue en_panne = appliquer_dossier_bases((dossier / "autre").string(), conf);
    EXPECT_FALSE(en_panne.reussie);
    EXPECT_THAT(en_panne.message, HasSubstr("le service Firebird n'a pas redémarré"));
    EXPECT_EQ(dossier.lire("l'etc $HOME/firebird.conf.avant-vernalis"), avant) << "the first original is kept";
}

TEST(DossierBases, le_script_de_windows_cite_chaque_chemin) {
    // In a batch file a percent sign has to be doubled to stand for itself. Each step has its own
    // exit code, from 3 to 6, which tells where the script stopped. A failing net stop is ignored,
    // as the service may already be stopped; only the start decides.
    EXPECT_EQ(script({"D:\\100%\\R&D", "C:\\f.conf", "C:\\f.conf.avant", "C:\\T\\n.conf", "Firebird Server"}, "windows"),
              "@echo off\r\nchcp 65001 >nul\r\n"
              "if not exist \"D:\\100%%\\R&D\\\" mkdir \"D:\\100%%\\R&D\" || exit /b 3\r\n"
              "if not exist \"C:\\f.conf.avant\" copy /Y \"C:\\f.conf\" \"C:\\f.conf.avant\" >nul || exit /b 4\r\n"
              "copy /Y \"C:\\T\\n.conf\" \"C:\\f.conf\" >nul || exit /b 5\r\n"
              "net stop \"Firebird Server\" >nul 2>nul\r\nnet start \"Firebird Server\" || exit /b 6\r\nexit /b 0\r\n");
}

TEST(FirebirdService, un_service_redemarre_et_attend_son_etat) {
    const DossierDeTest dossier;
    const FauxSystemctl systemctl(dossier);
    EXPECT_TRUE(firebird_service::stop_service("firebird.service").reussie);
    EXPECT_EQ(firebird_service::service_state("firebird.service"), "STOPPED");
    EXPECT_TRUE(firebird_service::restart_service("firebird.service").reussie);
    EXPECT_EQ(firebird_service::service_state("firebird.service"), "RUNNING");
}

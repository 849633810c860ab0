/*
 * Exercises file access, the INI reader and writer, and the running of programs, on real files and
 * real child processes. The tests that touch the disk build a DossierDeTest of their own, so none
 * depends on what another wrote. The INI tests go through `modifier`, which reads, lets a function
 * change the values in memory, then writes the whole file anew.
 */
#include "base/fichiers.h"
#include "aide/dossier.h"
#include "base/ini.h"
#include "base/processus.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

TEST(Fichiers, remplacer_garde_les_droits_et_ne_laisse_aucun_reste) {
    const DossierDeTest dossier;
    const auto chemin = dossier.poser("a/b.txt", "avant");
    ::chmod(chemin.c_str(), 0640);
    fichiers::ecrire(chemin, "après");
    EXPECT_EQ(fichiers::lire(chemin), "après");
    EXPECT_EQ(fs::status(chemin).permissions(), fs::perms(0640));
    // A temporary file left beside the target would make this two.
    EXPECT_EQ(std::distance(fs::directory_iterator(chemin.parent_path()), {}), 1);

    // With `true`, the new file is for its owner alone.
    fichiers::ecrire(dossier / "secret", "x", true);
    EXPECT_EQ(fs::status(dossier / "secret").permissions(), fs::perms(0600));
}

TEST(Fichiers, manquant_et_illisible_sont_deux_choses) {
    const DossierDeTest dossier;
    EXPECT_EQ(fichiers::lire(dossier / "rien"), std::nullopt);
    EXPECT_THROW(fichiers::lire(dossier.chemin()), fs::filesystem_error);
    // The parent here is a plain file, so no folder can be made under that name.
    EXPECT_THROW(fichiers::ecrire(dossier.poser("f", "") / "dessous", "x"), fs::filesystem_error);
}

TEST(Fichiers, un_nom_garde_les_lettres_et_les_chiffres) {
    // Each refused character gives one hyphen, counted in characters and not in bytes: "° " is
    // three bytes but becomes "--".
    EXPECT_EQ(fichiers::en_nom("Reçu n° 12/2026 : ../été_a.pdf"), "Reçu-n--12-2026---..-été_a.pdf");
}

TEST(Ini, garde_ce_que_les_autres_ont_ecrit) {
    const DossierDeTest dossier;
    const auto chemin = dossier.poser("u.ini", "; note\n[Courriel]\nModele = 50%% de remise = oui\n[toolbar]\norder: a, ,b \n");
    // Rewriting drops the comment and lowers the keys, while section names keep their case. Only
    // the first "=" separates, and a doubled "%" stands for one.
    FichierIni::modifier(chemin, [](FichierIni& ini) {
        EXPECT_EQ(ini.texte("Courriel", "MODELE"), "50% de remise = oui");
        EXPECT_THAT(ini.liste("toolbar", "order"), ElementsAre("a", "b"));
        // "Order" finds the existing "order" and replaces it, since keys ignore case.
        ini.mettre("toolbar", "Order", "Marge %,c");
        ini.mettre("neuf", "cle", "deux\nlignes");
    });
    EXPECT_EQ(dossier.lire("u.ini"),
              "[Courriel]\nmodele = 50%% de remise = oui\n\n[toolbar]\norder = Marge %%,c\n\n[neuf]\ncle = deux lignes\n\n");
}

TEST(Ini, lit_ce_que_le_bloc_notes_a_ecrit) {
    const DossierDeTest dossier;
    using namespace std::string_literals;
    // The same path in a one-byte encoding, in UTF-8 with a mark and CRLF, and in UTF-16. The `s`
    // suffix matters: without it the last text would end at its first zero byte.
    for (const std::string& texte : {"[d]\nbase = C:\\\xC9t\xE9\\b.vnl\n"s, "\xEF\xBB\xBF[d]\r\nbase = C:\\Été\\b.vnl\r\n"s,
                                     "\xFF\xFE[\0d\0]\0\n\0b\0a\0s\0e\0=\0C\0:\0\\\0\xC9\0t\0\xE9\0\\\0b\0.\0v\0n\0l\0"s})
        EXPECT_EQ(FichierIni::lire(dossier.poser("u.ini", texte)).texte("d", "base"), "C:\\Été\\b.vnl");
}

TEST(Ini, un_fichier_illisible_est_mis_de_cote_avant_d_ecrire) {
    const DossierDeTest dossier;
    // In turn: a section twice, a key twice but for its case, a line without a separator, a key
    // before any section.
    for (const char* casse : {"[a]\nx = 1\n[a]\n", "[a]\nx=1\nX=2\n", "[a]\nsans rien\n", "x = 1\n"}) {
        EXPECT_THROW(FichierIni::analyser(casse), IniIllisible) << casse;
        const auto chemin = dossier.poser("u.ini", casse);
        FichierIni::modifier(chemin, [](FichierIni& ini) { ini.mettre("b", "y", "2"); });
        // The folder is shared by all the turns, so each copy set aside has to replace the one
        // before.
        EXPECT_EQ(dossier.lire("u.ini.illisible"), casse);
        EXPECT_EQ(dossier.lire("u.ini"), "[b]\ny = 2\n\n");
    }
}

TEST(Processus, les_arguments_passent_tels_quels) {
    // "x" becomes `$0`, and "$@" starts after it. The empty last argument shows as a bar with
    // nothing before it.
    const auto r = processus::executer({"sh", "-c", "printf '%s|' \"$@\"; cat; exit 3", "x", "R&D $(id)", "a \"b\"", ""},
                                       {.entree = "suite"});
    EXPECT_EQ(r.sortie, "R&D $(id)|a \"b\"||suite");
    EXPECT_EQ(r.code, 3);
    EXPECT_EQ(processus::executer({"programme-qui-n-existe-pas"}).code, 127);
}

TEST(Processus, un_programme_muet_est_arrete_avec_ses_enfants) {
    const auto debut = std::chrono::steady_clock::now();
    // The background `sleep` inherits the output: were `sh` alone stopped, reading to the end
    // could last thirty seconds.
    const auto r = processus::executer({"sh", "-c", "sleep 30 & echo la; sleep 30"}, {.delai = 300ms});
    EXPECT_TRUE(r.expire);
    EXPECT_FALSE(r.reussi());
    EXPECT_THAT(r.sortie, HasSubstr("la"));
    EXPECT_LT(std::chrono::steady_clock::now() - debut, 10s);
}

TEST(Processus, ligne_de_commande_de_windows) {
    EXPECT_EQ(processus::ligne_windows({"C:\\Program Files\\x.exe", "a", "", "dit \"oui\"", "fin\\ "}),
              R"("C:\Program Files\x.exe" a "" "dit \"oui\"" "fin\ ")");
    // A backslash before the closing quote is doubled, or it would escape that quote; elsewhere it
    // stays single.
    EXPECT_EQ(processus::ligne_windows({"un dossier\\"}), R"("un dossier\\")");
}

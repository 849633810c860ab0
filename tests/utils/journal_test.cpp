/*
 * Checks the program's log by writing through it and reading back its two files, info.log and
 * err.log. The fixture opens the journal at a level taken from the environment and closes it after
 * each test. The tests cover the layout of lines, the user named in actions, exceptions swallowed
 * or ending a thread, a fatal signal, rotation under four threads, and a log folder that cannot be
 * made.
 */
#include "utils/journal.h"
#include "aide/dossier.h"
#include "base/textes.h"
#include "utils/fils.h"

#include <gmock/gmock.h>
#include <csignal>

using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

namespace {

// Outlives the journal, which is closed and reopened around each test; messages go to whichever
// one is open at the time.
const Journal LOG("essai");

class JournalTest : public testing::Test {
protected:
    void SetUp() override { ouvrir("INFO"); }
    void TearDown() override {
        // Closed here while dossier still exists, since members are destroyed after TearDown.
        journal::fermer();
        journal::nommer_utilisateur({});
        unsetenv("VERNALIS_LOG");
    }
    // Closes first, so a test can change the level midway and the journal starts again with the
    // new value.
    void ouvrir(const char* niveau) {
        journal::fermer();
        setenv("VERNALIS_LOG", niveau, 1);
        journal::initialiser("2.0");
    }
    std::string infos() const { return dossier.lire("logs/info.log"); }
    std::string erreurs() const { return dossier.lire("logs/err.log"); }

    DossierDeTest dossier;
};

}  // namespace

TEST_F(JournalTest, chaque_ligne_va_dans_un_seul_fichier) {
    LOG.info("%d ventes, %.2f F, 100%% à %s", {3, 12.5, "Oyem"});
    LOG.avertir("stock bas");
    // MatchesRegex has to match the whole text, so the opening group absorbs earlier lines such as
    // the startup one.
    EXPECT_THAT(infos(), MatchesRegex("(.*\n)*....-..-.. ..:..:..,... INFO    essai — 3 ventes, 12.50 F, 100% à Oyem\n"));
    EXPECT_THAT(erreurs(), MatchesRegex(".* WARNING essai — stock bas\n"));
    EXPECT_THAT(infos(), HasSubstr("vernalis — Démarrage 2.0 — "));
}

TEST_F(JournalTest, une_saisie_ne_fabrique_pas_de_ligne) {
    // The line break in the user name must come out as a backslash and an n; written raw, it would
    // start a line that looks genuine.
    action("Connexion refusée : login inconnu", {}, {.utilisateur = "x\n2026-01-01 INFO faux", .echec = true});
    EXPECT_THAT(erreurs(), EndsWith("[x\\n2026-01-01 INFO faux] Connexion refusée : login inconnu\n"));
}

TEST_F(JournalTest, actions_au_nom_de_l_utilisateur) {
    action("Ouverture");
    journal::nommer_utilisateur([] { return std::string("awa"); });
    action("Vente de %s", {"3 sacs"});
    // A provider that throws must not lose the action: it is logged under "-", as when no provider
    // is set.
    journal::nommer_utilisateur([]() -> std::string { throw std::runtime_error("no session"); });
    action("Fermeture");
    EXPECT_THAT(infos(), HasSubstr("[-] Ouverture\n"));
    EXPECT_THAT(infos(), HasSubstr("[awa] Vente de 3 sacs\n"));
    EXPECT_THAT(infos(), HasSubstr("[-] Fermeture\n"));
}

TEST_F(JournalTest, les_erreurs_absorbees_ne_se_voient_qu_au_debogage) {
    // sans_echec swallows the exception and returns the fallback, 7 here.
    const auto echouer = [] { return sans_echec("essai", 7, []() -> int { throw std::runtime_error("rien de grave"); }); };
    EXPECT_EQ(echouer(), 7);
    EXPECT_THAT(infos(), Not(HasSubstr("ignorée")));
    // The level is read without regard to case or surrounding spaces.
    ouvrir("  debug ");
    echouer();
    EXPECT_THAT(infos(), HasSubstr("essai — Exception ignorée\nstd::runtime_error : rien de grave\n"));
}

TEST_F(JournalTest, une_erreur_qui_finit_un_fil_est_notee) {
    {
        // The thread is joined when fil leaves this block, so its error is already written when
        // the log is read.
        auto fil = lancer_fil("recherche-maj", [](std::stop_token) { throw std::logic_error("oups"); });
    }
    EXPECT_THAT(erreurs(), HasSubstr("dans le fil recherche-maj\nstd::logic_error : oups\n"));
}

TEST_F(JournalTest, un_programme_que_le_systeme_arrete_laisse_une_trace) {
#if defined(__SANITIZE_ADDRESS__) || defined(_WIN32)
    GTEST_SKIP() << "the sanitizer tells it, and Windows knows no signals";
#else
    // The signal is raised in a child process, and the parent then reads the trace it left on
    // disk. The child must still die of the signal, not exit normally after logging.
    EXPECT_EXIT(std::raise(SIGSEGV), testing::KilledBySignal(SIGSEGV), "");
    EXPECT_THAT(
        erreurs(),
        MatchesRegex("....-..-.. ..:..:..,000 CRITICAL vernalis.exception — Arrêt brutal \\(0xb\\), version .*\n(.*\n)+"));
#endif
}

TEST_F(JournalTest, dix_mille_lignes_de_quatre_fils) {
    // With 300 bytes of padding, ten thousand lines exceed 3,000,000 bytes and must roll over into
    // several files of under 1 MiB.
    const std::string suite(300, '.');
    {
        // Leaving this block joins the four threads, so the files are complete before they are
        // read.
        std::vector<std::jthread> fils;
        for (int f = 0; f < 4; ++f)
            fils.push_back(lancer_fil("fil", [&, f](std::stop_token) {
                for (int i = 0; i < 2500; ++i) LOG.avertir("%d-%d%s", {f, i, suite});
            }));
    }
    std::set<std::string> vues;
    for (const char* nom : {"logs/err.log", "logs/err.log.1", "logs/err.log.2", "logs/err.log.3"}) {
        const std::string contenu = dossier.lire(nom);
        EXPECT_LT(contenu.size(), 1'048'576u);
        for (const auto& ligne : decouper(contenu, "\n"))
            if (!ligne.empty()) {
                // A line cut by a rotation or mixed with another thread's would not end in the
                // full padding.
                EXPECT_THAT(ligne, EndsWith(suite));
                // Dropping the timestamp leaves the thread and index pair, which is unique: 4 ×
                // 2500 = 10,000 distinct entries mean no line was lost.
                vues.insert(ligne.substr(ligne.find("—")));
            }
    }
    EXPECT_EQ(vues.size(), 10'000u);
}

TEST(Journal, sans_dossier_le_programme_continue) {
    const DossierDeTest dossier;
    // A plain file named logs prevents the folder from being created; logging must then do
    // nothing, and the path stays empty.
    dossier.poser("logs", "un fichier à la place du dossier");
    journal::fermer();
    journal::initialiser();
    LOG.erreur("perdu");
    EXPECT_TRUE(journal::chemin().empty());
    journal::fermer();
}

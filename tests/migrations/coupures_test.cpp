// Two programs on one file, of which one is killed while it writes.

#include "aide/dossier.h"
#include "migrations/bases.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>
#include <random>

namespace {

/// Sells one piece at a time and says so on `sortie`, until it is killed. Every third sale fails half-way.
[[noreturn]] void vendre(const Connexion& societe, std::int64_t depuis, int sortie) {
    // Opened after the fork: an SQLite connection must not be carried from one process to another.
    DatabaseWorker db(societe.moteur, societe.params);
    const auto ligne = [&](std::int64_t n) {
        db.insert("lignes_documents", {{"document_numero", "FAV-1"},
                                       {"numero_ligne", n},
                                       {"designation", "Riz"},
                                       {"article_code", "RIZ"},
                                       {"depot_code", "DEPOT-PRINCIPAL"},
                                       {"quantite_livree", 1}});
    };
    for (std::int64_t n = depuis + 1; n <= depuis + 1000; ++n) {
        try {
            // The line is inserted by the outer block and the failure comes from the inner one.
            // The exception leaves both, so the line has to go too: 3, 6 and 9 are tried and leave
            // nothing.
            db.bloc([&] {
                ligne(n);
                db.bloc([&] {
                    if (n % 3 == 0) throw std::runtime_error("");
                });
            });
            // Reached once the outer block has returned, so a number in the pipe stands for a
            // committed sale.
            if (write(sortie, &n, sizeof n) < 0) break;
        } catch (const std::runtime_error&) {
        }
    }
    // Leaves without the destructors and exit handlers that the fork copied from the test program.
    _exit(0);
}

}  // namespace

TEST(Coupures, ce_qui_est_ecrit_reste_et_rien_d_autre) {
    const DossierDeTest dossier;
    const Connexion societe = {Moteur::SQLITE, {{"database", "societe.db"}}};
    {
        // Closed at the end of this block, before the first fork.
        const auto db = creer_base(societe);
        db->insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}});
        db->insert("entetes_documents", {{"numero", "FAV-1"},
                                         {"type_document", "FACTURE_VENTE"},
                                         {"sens", "VENTE"},
                                         {"tiers_type", "CLIENT"},
                                         {"tiers_nom", "Awa"},
                                         {"impact_stock", 1}});
    }
    // A fixed seed gives the same draws at each run; where the kill falls still depends on the
    // scheduling.
    std::mt19937 hasard(20);
    std::int64_t derniere = 0;
    for (int tour = 0; tour < 50; ++tour) {
        int tube[2];
        ASSERT_EQ(pipe(tube), 0);
        const pid_t vendeur = fork();  // nobody has the file open
        if (vendeur == 0) vendre(societe, derniere, tube[1]);
        // While this end stays open here, the reading loop after the kill would wait forever
        // instead of meeting the end of the pipe.
        close(tube[1]);

        DatabaseWorker db(societe.moteur, societe.params);
        for (auto ventes = 1 + hasard() % 20; ventes > 0; --ventes) {
            ASSERT_EQ(read(tube[0], &derniere, sizeof derniere), static_cast<ssize_t>(sizeof derniere));
            if (ventes == 1) {
                // At least, and not equal, since the seller goes on while this is being read.
                EXPECT_GE(db.fetch_scalar("SELECT MAX(numero_ligne) FROM lignes_documents").entier(), derniere)
                    << "seen here at once";
            }
        }
        // Up to 3 milliseconds more, so that the kill falls at varying moments of a sale.
        usleep(hasard() % 3000);
        kill(vendeur, SIGKILL);
        // Once the process is gone its locks are released, and nothing more can be written.
        waitpid(vendeur, nullptr, 0);
        // Empties the pipe; derniere keeps the last number announced, as the read that meets the
        // end leaves it unchanged.
        while (read(tube[0], &derniere, sizeof derniere) > 0) {
        }
        close(tube[0]);

        const auto lignes = db.fetch_one(
            "SELECT COUNT(*) AS nombre, MAX(numero_ligne) AS derniere, SUM(numero_ligne % 3 = 0) AS manquees"
            " FROM lignes_documents");
        ASSERT_GE(lignes->entier("derniere"), derniere);
        derniere = lignes->entier("derniere");  // committed, and killed before saying so
        // Every third number is missing: with 8 as the last, 8 - 8 / 3 = 6 lines, which are 1, 2,
        // 4, 5, 7 and 8. The next seller starts right after it, so no other gap can appear.
        ASSERT_EQ(lignes->entier("nombre"), derniere - derniere / 3);
        ASSERT_EQ(lignes->entier("manquees"), 0);
        // Each line takes one piece out, so stock and lines must have been written together or not
        // at all.
        ASSERT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks").entier(), -lignes->entier("nombre"));
        ASSERT_EQ(db.fetch_scalar("PRAGMA integrity_check"), Value("ok"));
    }
}

TEST(Coupures, un_autre_programme_qui_ferme_la_base_ne_prend_rien_a_qui_l_a_lue_en_avance) {
    const DossierDeTest dossier;
    const Connexion societe = {Moteur::SQLITE, {{"database", "societe.db"}}};
    creer_base(societe);
    int tube[2];
    ASSERT_EQ(pipe(tube), 0);
    const pid_t autre = fork();  // nobody has the file open
    if (autre == 0) {
        char signal = 0;
        // Opens, reads and closes in one statement. If it took itself for the last user of the
        // base, closing would delete the journal.
        if (read(tube[0], &signal, 1) == 1) DatabaseWorker(societe.moteur, societe.params).fetch_all("SELECT * FROM clients");
        _exit(0);
    }
    DatabaseWorker db(societe.moteur, societe.params);
    db.insert("clients", {{"code", "AWA"}, {"raison_sociale", "Awa"}});
    // On POSIX, closing any descriptor of a file drops the locks that the process holds on it,
    // SQLite's included. Reading ahead must not cost this connection its locks, or the other
    // program would believe itself alone.
    ASSERT_TRUE(prechauffer_fichier(db).joinable());  // read by the end of this line
    // Sent after the reading ahead, so that the other program comes and goes once any harm would
    // be done.
    ASSERT_EQ(write(tube[1], "!", 1), 1);
    waitpid(autre, nullptr, 0);
    EXPECT_TRUE(std::filesystem::exists(dossier / "societe.db-wal")) << "what this program writes goes there";
}

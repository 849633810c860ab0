/*
 * Checks the background readers, which run queries on connections handed to them. `Lecteurs::lire`
 * gives a function to `lecteurs::demander` and turns the callback into a future, which the tests
 * wait on or read for the exception. They cover abandoning a reading, letting newer windows pass,
 * splitting an answer into parts or slices, and leaving at the end of the program. Functions that
 * capture locals by reference have to be finished before those locals go.
 */
#include "db/lecteurs.h"

#include "aide/base_de_test.h"

#include <array>
#include <future>

using namespace std::chrono_literals;

namespace {
class Lecteurs : public SurChaqueMoteur {
protected:
    // Runs before the base class is destroyed, so the readers are told to leave while the database
    // of the test still exists.
    ~Lecteurs() override { lecteurs::quitter(); }

    /// What went wrong with a reading; nothing when all went well.
    std::future<std::exception_ptr> lire(std::function<void(DatabaseWorker&)> quoi, std::stop_token arret = {}) {
        // Shared because the callback may come after `lire` has returned, and because a promise
        // can't be copied.
        auto fin = std::make_shared<std::promise<std::exception_ptr>>();
        auto finie = fin->get_future();
        lecteurs::demander(db, std::move(arret), std::move(quoi), [fin](std::exception_ptr e) { fin->set_value(std::move(e)); });
        return finie;
    }
};
SUR_CHAQUE_MOTEUR(Lecteurs);

}  // namespace

TEST_P(Lecteurs, une_longue_lecture_abandonnee_libere_son_lecteur) {
    if (db.est_mysql()) GTEST_SKIP() << "MySQL finit ce qu'il a commencé.";
    std::stop_source arret;
    std::promise<void> commencee;
    auto longue = lire(
        [&](DatabaseWorker& autre) {
            commencee.set_value();
            // The recursion goes 1, 0, 1, 0 and so on without end, so only an interruption can
            // finish this query.
            autre.fetch_scalar("WITH RECURSIVE n AS (SELECT 1 AS i" +
                               std::string(autre.est_firebird() ? " FROM RDB$DATABASE" : "") +
                               " UNION ALL SELECT 1 - i FROM n) SELECT COUNT(*) FROM n a, n b");
        },
        arret.get_token());
    commencee.get_future().wait();
    // `commencee` is set just before the query is sent; the pause lets it get under way.
    std::this_thread::sleep_for(20ms);
    arret.request_stop();
    ASSERT_EQ(longue.wait_for(1min), std::future_status::ready);
    EXPECT_TRUE(longue.get());

    db.execute("CREATE TABLE familles (code VARCHAR(20))");
    db.insert("familles", {{"code", "F"}}, "code");
    std::int64_t lu = 0;
    EXPECT_FALSE(lire([&](DatabaseWorker& autre) { lu = autre.fetch_scalar("SELECT COUNT(*) FROM familles").entier(); }).get())
        << "le lecteur suivant n'est pas interrompu";
    EXPECT_EQ(lu, 1);
}

TEST_P(Lecteurs, la_fenetre_suivante_n_attend_pas_les_longues_lectures_de_la_premiere) {
    std::promise<void> assez;
    const auto fin = assez.get_future().share();
    std::vector<std::future<std::exception_ptr>> longues;
    // The five readings wait on one shared future and hold their readers until `assez` is set. The
    // two short ones below have to finish before that.
    for (int i = 0; i < 5; ++i) longues.push_back(lire([fin](DatabaseWorker&) { fin.wait(); }));
    std::this_thread::sleep_for(300ms);  // the user goes on
    for (int i = 0; i < 2; ++i) EXPECT_EQ(lire([](DatabaseWorker&) {}).wait_for(1min), std::future_status::ready);
    assez.set_value();
    for (auto& longue : longues) EXPECT_FALSE(longue.get());
}

TEST_P(Lecteurs, une_fenetre_laisse_le_disque_a_celle_que_l_on_vient_d_ouvrir) {
    if (!db.est_sqlite()) GTEST_SKIP() << "Le disque est celui du serveur.";
    std::atomic<int> lues = 0;
    std::stop_source assez;
    const auto premiere = lire([&](DatabaseWorker& autre) {
        for (; !assez.stop_requested(); ++lues)
            autre.fetch_scalar(
                "WITH RECURSIVE n AS (SELECT 1 AS i UNION ALL SELECT i + 1 FROM n WHERE i < 1000) SELECT COUNT(*) FROM n");
    });
    std::this_thread::sleep_for(300ms);  // the user goes on
    int avant = 0, apres = 0;
    // The first 50 ms let a query already begun by the first reading finish. If `lues` then stands
    // still for 100 ms, that reading is being held back while this one runs.
    lire([&](DatabaseWorker&) {
        std::this_thread::sleep_for(50ms);
        avant = lues;
        std::this_thread::sleep_for(100ms);
        apres = lues;
    }).wait();
    EXPECT_GT(avant, 0);
    EXPECT_EQ(apres, avant);
    while (lues == apres) std::this_thread::sleep_for(1ms);  // it goes on
    assez.request_stop();
    premiere.wait();
}

TEST_P(Lecteurs, une_fenetre_ouverte_pendant_le_premier_balayage_n_en_attend_pas_la_fin) {
    if (!db.est_sqlite()) GTEST_SKIP() << "Le disque est celui du serveur.";
    const lecteurs::Balayage balayage;  // eight seconds
    lecteurs::ouvrir_fenetre();
    const auto rangees = lire([](DatabaseWorker& autre) {
        std::this_thread::sleep_for(250ms);  // an old disk
        autre.fetch_scalar(
            "WITH RECURSIVE n AS (SELECT 1 AS i UNION ALL SELECT i + 1 FROM n WHERE i < 1000) SELECT COUNT(*) FROM n");
    });
    // Five seconds are less than the eight of the sweep, so a reading that is ready by then has
    // not waited for its end.
    EXPECT_EQ(rangees.wait_for(5s), std::future_status::ready);
}

TEST_P(Lecteurs, une_reponse_se_lit_en_parts_meme_quand_tous_les_lecteurs_en_demandent) {
    db.execute("CREATE TABLE familles (code VARCHAR(20))");
    const auto compter = [](DatabaseWorker& une) {
        std::array<std::int64_t, 3> lus{};
        std::vector<std::function<void(DatabaseWorker&)>> parts;
        // Each part writes to its own element, so they need no lock; `repartir` has to have run
        // them all before `lus` is returned.
        for (auto& lu : lus)
            parts.emplace_back(
                [&lu](DatabaseWorker& autre) { lu = autre.fetch_scalar("SELECT COUNT(*) FROM familles").entier(); });
        lecteurs::repartir(une, parts);
        return lus;
    };
    const std::array<std::int64_t, 3> partout{1, 1, 1};
    // The row is not committed yet. A part run on another connection would count 0, so inside a
    // block all have to see what it wrote.
    db.bloc([&] {
        db.insert("familles", {{"code", "F"}}, "code");
        EXPECT_EQ(compter(db), partout) << "ce que le bloc vient d'écrire";
    });
    std::vector<std::future<std::exception_ptr>> demandes;
    // Six readings split their work at once. If parts could run only on a free reader, the
    // readings could end up waiting for one another.
    for (int i = 0; i < 6; ++i)
        demandes.push_back(lire([&](DatabaseWorker& autre) {
            if (compter(autre) != partout) throw std::logic_error("une part manque");
        }));
    for (auto& demande : demandes) EXPECT_FALSE(demande.get());

    const auto rien = [](DatabaseWorker&) {};
    const auto fausse = [](DatabaseWorker& autre) { autre.fetch_scalar("SELECT absente FROM familles"); };
    EXPECT_THROW(lecteurs::repartir(db, {rien, fausse, rien}), ErreurBase);
}

/// Readers that began with a file still hold a server when the program ends: its client is younger than they are.
TEST(LecteursAuDepart, quittent_le_serveur_avant_son_client) {
    // The child process starts the program anew instead of going on from a fork, which would keep
    // only the forking thread.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto lire = [](const DatabaseWorker& db) {
        std::promise<void> lue;
        lecteurs::demander(
            db, {}, [](DatabaseWorker& autre) { autre.maintenant_serveur(); },
            [&](const std::exception_ptr&) { lue.set_value(); });
        lue.get_future().wait();
    };
    // The first reading, on a file, starts the readers, and the static server database is built
    // after that. `std::exit` destroys statics in reverse order of construction; a crash on the
    // way would not give exit code 0.
    for (const Moteur moteur : moteurs_presents())
        EXPECT_EXIT(
            {
                lire(*BaseDeTest());
                static const BaseDeTest serveur(moteur);
                lire(*serveur);
                std::exit(0);
            },
            testing::ExitedWithCode(0), "")
            << nom_moteur(moteur);
}

TEST_P(Lecteurs, une_grande_table_se_lit_par_tranches_et_garde_son_ordre) {
    constexpr int LIGNES = 1500;
    db.execute("CREATE TABLE familles (code VARCHAR(20), rang INTEGER)");
    std::vector<Params> lignes;
    // 7 and 1500 have no common divisor, so the codes are distinct and in another order than the
    // ranks: rank 1 gives F10007, rank 215 gives F10005.
    for (int i = 0; i < LIGNES; ++i) lignes.push_back({"F" + std::to_string(10'000 + i * 7 % LIGNES), i});
    db.execute_many("INSERT INTO familles (code, rang) VALUES (?, ?)", lignes);
    const auto tranches = lecteurs::trancher(db, "familles", "code", 4);
    EXPECT_EQ(tranches.size(), db.est_sqlite() ? 4u : 1u);
    std::vector<std::vector<std::int64_t>> lues;
    for (const auto& tranche : tranches) {
        Params valeurs;
        const std::string condition = tranche.condition("f.code", valeurs);
        lues.emplace_back();
        for (const Row& r : db.fetch_all("SELECT rang FROM familles f WHERE 1 = 1" + condition + " ORDER BY rang", valeurs))
            lues.back().push_back(r.entier("rang"));
    }
    // The slices are cut by code but read in order of rank, so the merge has to give ranks 0 to
    // 1499 without a gap or a repeat.
    const auto toutes = lecteurs::fusionner(lues, std::less());
    ASSERT_EQ(toutes.size(), LIGNES);
    for (int i = 0; i < LIGNES; ++i) ASSERT_EQ(toutes[static_cast<std::size_t>(i)], i);
}

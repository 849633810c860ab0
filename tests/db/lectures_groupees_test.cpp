/*
 * Checks that `LecturesGroupees` may save exchanges with the server but does not change the
 * answers. While such an object lives, the tests write from the same connection, from another one
 * or inside a block, and expect the value that is right at that moment. `prevoir` names questions
 * in advance, `tenir` holds rows, and `bloc_repris` may run its function again. A relay between
 * station and server counts the trips or loses an answer. Several tests leave out SQLite, which
 * has no server.
 */
#include "db/lectures_groupees.h"

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "db/ensemble.h"
#include "db/model_def.h"
#include "utils/journal.h"

#include <thread>

namespace {
const ModelDef ARTICLES = {.table = "articles", .reglage = true};
// The comma expression is there for its side effect: while statics are initialised, it points
// `tables_du_programme` to a list that holds only `ARTICLES`. `stocks` is thus not a known
// setting.
const bool CONNUES = (
    tables_du_programme = []() -> const std::vector<const ModelDef*>& {
        static const std::vector<const ModelDef*> tables = {&ARTICLES};
        return tables;
    },
    true);

class Groupees : public SurChaqueMoteur {
protected:
    Groupees() {
        db.execute("CREATE TABLE articles (code VARCHAR(20) NOT NULL PRIMARY KEY, famille VARCHAR(20))");
        db.execute("CREATE TABLE stocks (article_code VARCHAR(20), quantite INTEGER)");
        // `RIZ` has two stocks, `SEL` one, `LAIT` none and a null family; `reponses` adds `RIEN`,
        // which has no row.
        db.execute_many("INSERT INTO articles (code, famille) VALUES (?, ?)", {{"RIZ", "F1"}, {"SEL", "F2"}, {"LAIT", nullptr}});
        db.execute_many("INSERT INTO stocks (article_code, quantite) VALUES (?, ?)", {{"RIZ", 5}, {"RIZ", 7}, {"SEL", 1}});
    }
    /// Each question as services ask it, of each article and of one that does not exist.
    std::vector<std::string> reponses() {
        std::vector<std::string> lues;
        for (const char* code : {"RIZ", "SEL", "LAIT", "RIEN"}) {
            lues.push_back(db.fetch_scalar("SELECT famille FROM articles WHERE code = ?", {code}).texte("-"));
            // `SEL` has family F2 and gives no row; nor does `LAIT`, since comparing a null with
            // `<>` is not true.
            lues.push_back(
                db.fetch_scalar("SELECT a.famille FROM articles a WHERE a.code = ? AND a.famille <> ?", {code, "F2"}).texte("-"));
            // The code stands in the join, not in WHERE, so the four codes all give `SEL`, the one
            // article of family F2. Sorting the rows by article code would lose that.
            lues.push_back(
                db.fetch_scalar("SELECT a.code FROM articles a LEFT JOIN stocks s ON s.article_code = ? WHERE a.famille = ?",
                                {code, "F2"})
                    .texte("-"));  // whether or not it has a stock
            std::string quantites;
            // The size of the row goes into the text, so a column added to tell the groups apart
            // would show: `RIZ` gives "7 1" then "5 1".
            for (const Row& s : db.fetch_all("SELECT quantite FROM stocks WHERE article_code = ? ORDER BY quantite DESC", {code}))
                quantites += s.texte("quantite") + " " + std::to_string(s.size());
            lues.push_back(quantites);
            // A count has a row even where nothing matches: `LAIT` and `RIEN` have to give 0,
            // though a query grouped by code has no group for them.
            lues.push_back(db.fetch_scalar("SELECT COUNT(*) FROM stocks WHERE article_code = ?", {code}).texte());
            lues.push_back(db.fetch_all("SELECT * FROM stocks WHERE article_code = ? ORDER BY quantite", {code}, {1, {}}).empty()
                               ? ""
                               : "un");
        }
        return lues;
    }
};
SUR_CHAQUE_MOTEUR(Groupees);
}  // namespace

TEST_P(Groupees, les_reponses_sont_celles_de_chaque_question) {
    const auto seules = reponses();
    const LecturesGroupees lectures(db, {"RIZ", "SEL", "LAIT", "RIEN"});
    EXPECT_EQ(reponses(), seules);
    EXPECT_EQ(reponses(), seules) << "une seconde fois";
}

TEST_P(Groupees, ce_qui_change_est_relu) {
    const LecturesGroupees lectures(db, {"RIZ", "SEL"});
    const auto quantite = [&] { return db.fetch_scalar("SELECT quantite FROM stocks WHERE article_code = ?", {"SEL"}); };
    const auto famille = [&] { return db.fetch_scalar("SELECT famille FROM articles WHERE code = ?", {"SEL"}); };
    EXPECT_EQ(quantite(), Value(1));
    EXPECT_EQ(famille(), Value("F2"));

    db.execute("UPDATE articles SET famille = 'F3' WHERE code = 'SEL'");
    EXPECT_EQ(famille(), Value("F3"));
    // Asks again after the write, so that an answer may be remembered when the other connection
    // changes the row. The block then has to check it rather than reuse 1.
    quantite();
    const auto autre = base.ouvrir();
    autre->execute("UPDATE stocks SET quantite = 2 WHERE article_code = 'SEL'");
    db.bloc([&] { EXPECT_EQ(quantite(), Value(2)) << "un bloc contrôle de nouveau"; });
}

TEST_P(Groupees, un_reglage_change_ailleurs_vaut_des_l_operation_suivante) {
    db.execute(
        "CREATE TABLE temoins_ecriture (connexion VARCHAR(40) NOT NULL PRIMARY KEY, ecriture BIGINT, ecrit_le VARCHAR(30))");
    db.execute("INSERT INTO temoins_ecriture (connexion, ecriture) VALUES ('reglages', 0)");
    const auto ici = base.ouvrir(), ailleurs = base.ouvrir();
    const auto famille = [&] {
        // A new object per call makes each call an operation of its own, which has to notice a
        // setting written since the previous one.
        const LecturesGroupees operation(*ici);
        return ici->fetch_scalar("SELECT famille FROM articles WHERE code = 'SEL'").texte();
    };
    const auto changer = [](DatabaseWorker& poste, const char* nom) {
        poste.update("articles", {{"famille", nom}}, "code = ?", {"SEL"});
    };
    EXPECT_EQ(famille(), "F2");
    changer(*ailleurs, "F3");
    EXPECT_EQ(famille(), "F3");
    ailleurs->bloc([&] {
        changer(*ailleurs, "F4");
        if (!db.est_sqlite()) {
            EXPECT_EQ(famille(), "F3") << "pas encore écrit";
        }
    });
    EXPECT_EQ(famille(), "F4");
    // Inside its block the station sees its own F5. The exception undoes the write, so F5 must not
    // be remembered and F4 has to come back.
    EXPECT_ANY_THROW(ici->bloc([&] {
        changer(*ici, "F5");
        EXPECT_EQ(famille(), "F5");
        throw std::runtime_error("défait");
    }));
    EXPECT_EQ(famille(), "F4");
    changer(*ici, "F6");
    EXPECT_EQ(famille(), "F6");
}

TEST_P(Groupees, ce_qu_une_ligne_tenue_protege_est_relu_une_fois_tenue) {
    if (db.est_sqlite()) return;  // a block holds the whole file
    db.execute("CREATE TABLE reglements (numero VARCHAR(20) NOT NULL PRIMARY KEY, montant INTEGER)");
    db.execute("INSERT INTO reglements (numero, montant) VALUES ('R', 1)");
    const LecturesGroupees lectures(db);
    const auto autre = base.ouvrir();
    const auto montant = [&] { return db.fetch_scalar("SELECT montant FROM reglements WHERE numero = ?", {"R"}); };
    for (int n = 2; n < 4; ++n)  // the next block holds nothing yet
        db.bloc([&] {
            // Read before the row is held, then changed by another connection. The old amount may
            // be remembered, and `tenir` has to make the next reading return `n`.
            montant();
            autre->execute("UPDATE reglements SET montant = ? WHERE numero = 'R'", {n});
            db.tenir("stocks", "quantite", "article_code = ?", {"SEL"});
            EXPECT_EQ(montant(), Value(n));
            // Asking to hold the same row a second time must leave it held: the other connection
            // fails to write to it.
            db.tenir("stocks", "quantite", "article_code = ?", {"SEL"});
            EXPECT_THROW(autre->execute("UPDATE stocks SET quantite = 9 WHERE article_code = 'SEL'"), ErreurBase) << n;
        });
}

TEST_P(Groupees, ensemble_ou_seule_une_reponse_garde_son_ordre) {
    if (db.est_sqlite()) return;
    db.execute(std::string("CREATE TABLE lignes (rang INTEGER, notes ") +
               (db.est_firebird() ? "BLOB SUB_TYPE TEXT)" : "LONGTEXT)"));
    // Ranks 0 and 50 get 4000 characters and the others 10, so long and short texts mix in one
    // answer.
    for (int rang = 0; rang < 100; ++rang)
        db.insert("lignes", {{"rang", rang}, {"notes", std::string(rang % 50 ? 10 : 4000, 'x')}});
    for (int fois = 0; fois < 3; ++fois) {
        const LecturesGroupees lectures(db);
        db.fetch_scalar("SELECT COUNT(*) FROM lignes WHERE rang > ?", {fois});
        int rang = 0;
        // Rows have to come in order of rank, and `rang` reaches 100 only if none is missing.
        for (const Row& ligne : db.fetch_all("SELECT rang, notes FROM lignes WHERE rang >= ? ORDER BY rang", {0}))
            ASSERT_EQ(ligne.entier("rang"), rang++);
        EXPECT_EQ(rang, 100);
    }
}

TEST_P(Groupees, qui_parcourt_des_lignes_connues_peut_ecrire) {
    const LecturesGroupees lectures(db);
    db.bloc([&] {
        const std::string sql = "SELECT article_code, quantite FROM stocks ORDER BY quantite";
        const auto avant = db.fetch_all(sql);
        std::vector<Row> vues;
        // `fetch_all` has already read these rows, and the function writes to their table while
        // going through them. `SEL` 1 comes first, then `RIZ` 5; that update also sets the other
        // `RIZ` row to 0, yet it still has to appear as 7. `stock` too has to stay valid after the
        // write.
        db.parcourir(sql, {}, [&](const Row& stock) {
            db.execute("UPDATE stocks SET quantite = 0 WHERE article_code = ?", {stock["article_code"]});
            vues.push_back(stock);
            return true;
        });
        EXPECT_TRUE(vues == avant);
    });
}

TEST_P(Groupees, ce_qui_est_nomme_vient_en_un_trajet) {
    if (db.est_sqlite()) return;
    db.execute(
        "CREATE TABLE temoins_ecriture (connexion VARCHAR(40) NOT NULL PRIMARY KEY, ecriture BIGINT, ecrit_le VARCHAR(30))");
    db.execute("INSERT INTO temoins_ecriture (connexion, ecriture) VALUES ('reglages', 0)");
    db.execute("CREATE TABLE comptes (id INTEGER NOT NULL PRIMARY KEY, solde INTEGER)");
    db.execute("INSERT INTO comptes (id, solde) VALUES (1, 0)");
    RelaisDeTest relais(base.params());
    DatabaseWorker poste(db.moteur(), relais.params);
    const auto questions = [](const std::string& code) {
        return std::vector<Question>{{"SELECT famille FROM articles WHERE code = ?", {code}},
                                     {"SELECT quantite FROM stocks WHERE article_code = ? ORDER BY quantite DESC", {code}},
                                     {"SELECT SUM(quantite) AS somme FROM stocks WHERE article_code <> ?", {code}},
                                     {"SELECT COUNT(*) AS nombre FROM stocks WHERE quantite > ?", {1}}};
    };
    const auto reponses = [&](DatabaseWorker& ici, const std::string& code) {
        std::string reponses;
        for (const Question& question : questions(code))
            for (const Row& ligne : ici.fetch_all(question)) reponses += ligne.nom(0) + " " + ligne.valeur(0).texte() + " ";
        return reponses;
    };
    const auto operation = [&](const std::string& code) {
        const LecturesGroupees lectures(poste, {code});
        poste.prevoir(questions(code));
        std::string lues = reponses(poste, code);
        poste.bloc_repris([&] {
            poste.tenir("comptes", "solde", "id = ?", {1});
            // What was read before the block may be out of date, so the questions are named again
            // once the row is held.
            poste.prevoir(questions(code));
            lues += "| " + reponses(poste, code);
            poste.execute("UPDATE stocks SET quantite = quantite + 1 WHERE article_code = ?", {code});
            poste.execute("UPDATE comptes SET solde = solde + 1 WHERE id = 1");
        });
        return lues;
    };
    int trajets = 0;
    // Codes come back after the stocks have changed: for `RIZ`, 5 and 7 become 6 and 8 by the
    // operation, then 12 and 16 by the doubling. An answer remembered from an earlier operation
    // would differ from `avant`.
    for (const char* code : {"RIZ", "RIZ", "SEL", "LAIT", "SEL", "RIZ"}) {
        const std::string avant = reponses(db, code);
        const int deja = relais.trajets;
        EXPECT_EQ(operation(code), avant + "| " + avant) << code;
        // Overwritten at each turn, so only the last operation is held to three trips.
        trajets = relais.trajets - deja;
        db.execute("UPDATE stocks SET quantite = quantite * 2");  // another station
    }
    EXPECT_EQ(trajets, 3) << "named ones, those of the block, and what it writes";
    // Six operations add 1 each, so no block was lost or counted twice.
    EXPECT_EQ(db.fetch_scalar("SELECT solde FROM comptes"), Value(6));
}

TEST_P(Groupees, un_bloc_ne_compte_pas_avec_ce_qu_un_autre_a_change) {
    if (db.est_sqlite()) return;
    db.execute("CREATE TABLE comptes (id INTEGER NOT NULL PRIMARY KEY, solde INTEGER)");
    db.execute_many("INSERT INTO comptes (id, solde) VALUES (?, ?)", {{1, 0}, {2, 0}});
    std::vector<std::unique_ptr<DatabaseWorker>> postes;
    std::vector<std::thread> fils;
    for (int i = 0; i < 3; ++i) postes.push_back(base.ouvrir());
    for (auto& poste : postes)
        fils.emplace_back([&poste = *poste] {
            for (int fois = 0; fois < 20; ++fois) {
                const LecturesGroupees lectures(poste);
                poste.bloc_repris([&] {
                    // The sum is taken once both rows are held, and inside the function, so a
                    // rerun takes it again. With a sum read earlier, the write could wipe out what
                    // another station added. The total has to be 3 stations times 20 blocks, 60.
                    poste.tenir("comptes", "solde", "id IN (?, ?)", {1, 2});
                    const auto solde = poste.fetch_scalar("SELECT SUM(solde) FROM comptes").entier();
                    poste.update("comptes", {{"solde", solde + 1}}, "id = ?", {1});
                });
            }
        });
    for (std::thread& fil : fils) fil.join();
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(solde) FROM comptes"), Value(60));
}

TEST_P(Groupees, un_bloc_qui_a_cede_n_est_pas_tenu_pour_ecrit) {
    if (db.est_sqlite()) return;
    db.execute(
        "CREATE TABLE temoins_ecriture (connexion VARCHAR(40) NOT NULL PRIMARY KEY, ecriture BIGINT, ecrit_le VARCHAR(30))");
    db.execute("CREATE TABLE comptes (id INTEGER NOT NULL PRIMARY KEY, solde INTEGER)");
    db.execute("INSERT INTO comptes (id, solde) VALUES (1, 0)");
    RelaisDeTest relais(base.params());
    DatabaseWorker poste(db.moteur(), relais.params);
    int attendu = 0;
    // Moves the loss one request further at each turn; 0 loses nothing.
    for (int perdue = 0; perdue <= 8; ++perdue) {  // the answer to this request, and its connection
        bool autre = db.est_firebird();            // where nobody waits for rows that are only watched
        relais.perdre_la_reponse(perdue);
        try {
            const LecturesGroupees lectures(poste);
            poste.bloc_repris([&] {
                poste.tenir("comptes", "solde", "id = ?", {1});
                const auto solde = poste.fetch_scalar("SELECT solde FROM comptes WHERE id = ?", {1}).entier();
                // `exchange` lets the other station write once, not again when the block is rerun.
                // It adds 10 after the balance was read: from 0, writing 0 + 1 would lose the 10,
                // and a rerun gives 11.
                if (std::exchange(autre, false)) {
                    db.execute("UPDATE comptes SET solde = solde + 10 WHERE id = 1");
                    attendu += 10;
                }
                poste.update("comptes", {{"solde", solde + 1}}, "id = ?", {1});
            });
            // Counted only when `bloc_repris` returns. If it throws, the balance has to be without
            // this 1, so a lost answer must not hide whether the block was written.
            ++attendu;
        } catch (const ErreurBase& e) {
            EXPECT_EQ(e.genre, ErreurBase::CONNEXION) << e.what();
        }
        relais.perdre_la_reponse(0);
        ASSERT_EQ(db.fetch_scalar("SELECT solde FROM comptes"), Value(attendu)) << "lost the answer to request " << perdue;
    }
}

TEST_P(Groupees, une_connexion_perdue_avant_la_premiere_question_se_retrouve) {
    if (db.est_sqlite()) return;
    db.execute("CREATE TABLE comptes (id INTEGER NOT NULL PRIMARY KEY, solde INTEGER)");
    db.execute("INSERT INTO comptes (id, solde) VALUES (1, 7)");
    RelaisDeTest relais(base.params());
    DatabaseWorker poste(db.moteur(), relais.params);
    const std::vector<Question> questions = {{"SELECT solde FROM comptes WHERE id = ?", {1}}, {"SELECT COUNT(*) FROM comptes"}};
    // The connection goes before the station has written anything, so it can be opened again and
    // the questions sent once more.
    relais.perdre_la_reponse(1);
    const LecturesGroupees lectures(poste);
    poste.prevoir(questions);
    for (const auto& [sql, params] : questions) EXPECT_FALSE(poste.fetch_scalar(sql, params).est_null()) << sql;
}

TEST_P(Groupees, ce_qui_refuse_parce_qu_on_ne_lit_plus_n_est_pas_un_refus) {
    if (db.est_sqlite()) return;
    db.execute("CREATE TABLE comptes (id INTEGER NOT NULL PRIMARY KEY, solde INTEGER)");
    RelaisDeTest relais(base.params());
    DatabaseWorker poste(db.moteur(), relais.params);
    try {
        Ensemble::ecrire(poste, [&]() -> int {
            const ActeLibre acte;
            poste.insert("comptes", {{"id", 1}, {"solde", 7}});
            relais.perdre_la_reponse(1);
            // `sans_echec` turns the failed reading into false, so the function throws a business
            // refusal whose real cause is the lost connection. `Ensemble::ecrire` has to report
            // the connection error instead.
            if (!sans_echec("test", false, [&] { return !poste.fetch_all("SELECT solde FROM comptes").empty(); }))
                throw ErreurMetier("Ce module est fermé");
            return 0;
        });
        ADD_FAILURE() << "lost";
    } catch (const ErreurBase& e) {
        EXPECT_EQ(e.genre, ErreurBase::CONNEXION) << e.what();
    }
}

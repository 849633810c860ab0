#include "db/lectures_groupees.h"

#include "aide/base_de_test.h"

namespace {
class Groupees : public SurChaqueMoteur {
protected:
    Groupees() {
        db.execute("CREATE TABLE articles (code VARCHAR(20) NOT NULL PRIMARY KEY, famille VARCHAR(20))");
        db.execute("CREATE TABLE stocks (article_code VARCHAR(20), quantite INTEGER)");
        db.execute_many("INSERT INTO articles (code, famille) VALUES (?, ?)", {{"RIZ", "F1"}, {"SEL", "F2"}, {"LAIT", nullptr}});
        db.execute_many("INSERT INTO stocks (article_code, quantite) VALUES (?, ?)", {{"RIZ", 5}, {"RIZ", 7}, {"SEL", 1}});
    }
    /// Each question as services ask it, of each article and of one that does not exist.
    std::vector<std::string> reponses() {
        std::vector<std::string> lues;
        for (const char* code : {"RIZ", "SEL", "LAIT", "RIEN"}) {
            lues.push_back(db.fetch_scalar("SELECT famille FROM articles WHERE code = ?", {code}).texte("-"));
            lues.push_back(
                db.fetch_scalar("SELECT a.famille FROM articles a WHERE a.code = ? AND a.famille <> ?", {code, "F2"}).texte("-"));
            std::string quantites;
            for (const Row& s : db.fetch_all("SELECT quantite FROM stocks WHERE article_code = ? ORDER BY quantite DESC", {code}))
                quantites += s.texte("quantite") + " " + std::to_string(s.size());
            lues.push_back(quantites);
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
    quantite();
    const auto autre = base.ouvrir();
    autre->execute("UPDATE stocks SET quantite = 2 WHERE article_code = 'SEL'");
    db.bloc([&] { EXPECT_EQ(quantite(), Value(2)) << "un bloc contrôle de nouveau"; });
}

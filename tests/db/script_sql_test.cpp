/*
 * Checks how script_sql cuts a script into statements, with semicolons hidden in texts, comments
 * and trigger bodies, and how it rewrites %s marks.
 */
#include "db/script_sql.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(ScriptSql, coupe_hors_des_textes_des_commentaires_et_des_corps) {
    // The comment before the INSERT goes, while the one inside the DELETE stays with its
    // semicolon. The lone ; at the end yields no empty statement.
    EXPECT_THAT(script_sql::decouper("-- Unités ; et le reste\n"
                                     "INSERT INTO u VALUES ('a;b', 'l''autre;'); /* ; */ DELETE FROM u -- ;\n"
                                     " WHERE 1;\n;"),
                ElementsAre("INSERT INTO u VALUES ('a;b', 'l''autre;')", "DELETE FROM u -- ;\n WHERE 1"));
    // END IF, END CASE and the inner END must not close the body: only the last END does.
    const std::string declencheur =
        "CREATE TRIGGER t AFTER INSERT ON u FOR EACH ROW\nBEGIN\n"
        "  IF NEW.a = 1 THEN SET @x = CASE WHEN 1 THEN 2 END; END IF;\n"
        "  CASE NEW.b WHEN 1 THEN BEGIN END; END CASE;\n"
        "END";
    EXPECT_THAT(script_sql::decouper(declencheur + ";\nDROP TABLE u"), ElementsAre(declencheur, "DROP TABLE u"));
}

TEST(ScriptSql, suit_le_terminateur_des_scripts_firebird) {
    // SET TERM lines change the terminator and are not returned themselves; between them only ^
    // cuts.
    EXPECT_THAT(script_sql::decouper("CREATE TABLE u (a INT);\nSET TERM ^ ;\n"
                                     "CREATE TRIGGER t FOR u AS BEGIN a = 1; IF (a = 2) THEN BEGIN b = 1; END END^\n"
                                     "SET TERM ; ^\nDROP TABLE u"),
                ElementsAre("CREATE TABLE u (a INT)",
                            "CREATE TRIGGER t FOR u AS BEGIN a = 1; IF (a = 2) THEN BEGIN b = 1; END END", "DROP TABLE u"));
}

TEST(ScriptSql, ne_touche_aux_marques_que_hors_des_textes) {
    EXPECT_EQ(script_sql::normaliser_marques("SELECT a FROM u WHERE a = %s AND b LIKE '%s' AND c = %s"),
              "SELECT a FROM u WHERE a = ? AND b LIKE '%s' AND c = ?");
}

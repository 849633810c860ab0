/*
 * Checks how a database is brought to the present schema at the start of the program, on SQLite,
 * Firebird and MySQL. Most tests follow one path: make a base look old or damaged, apply the
 * schema, then look at the rows, indexes and triggers. Where the work has to be done again on a
 * base already up to date, they first clear the empreinte column of schema_version or lower its
 * version. To compare an upgraded base with a new one, the whole schema is flattened into sorted
 * lines of text. Other tests start two programs at once, cut an upgrade half-way, or use accounts
 * with different rights. The last one ties the version number to the history of the SQL files.
 */
#include "migrations/schema.h"

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

// All that a schema says, one object a line. The order of columns is that of their arrival.

constexpr const char* CONTENU_SQLITE = R"(
SELECT type || ' ' || name || ' ' || sql AS objet FROM sqlite_master WHERE type <> 'table' AND sql IS NOT NULL
UNION ALL
SELECT m.name || '.' || c.name || ' ' || c.type || ' ' || c."notnull" || ' ' || COALESCE(c.dflt_value, '') || ' ' || c.pk
FROM sqlite_master m JOIN pragma_table_info(m.name) c WHERE m.type = 'table'
UNION ALL
SELECT m.name || '.' || r."from" || ' = ' || r."table" || '.' || COALESCE(r."to", '') || ' ' || r.on_update || ' ' || r.on_delete
FROM sqlite_master m JOIN pragma_foreign_key_list(m.name) r WHERE m.type = 'table')";

// Index names that begin with RDB$ are made by the engine and differ from base to base, so they
// are left blank. The type of a column is found through RDB$FIELD_SOURCE, and its position is
// written after each column of an index, so that a change of order shows. Views, triggers and
// procedures are reduced to a hash of their source.
constexpr const char* CONTENU_FIREBIRD = R"(
SELECT TRIM(f.RDB$RELATION_NAME) || '.' || TRIM(f.RDB$FIELD_NAME) || ' ' || t.RDB$FIELD_TYPE || ' ' || t.RDB$FIELD_LENGTH || ' '
    || t.RDB$FIELD_SCALE || ' ' || COALESCE(f.RDB$NULL_FLAG, 0) || ' ' || COALESCE(CAST(f.RDB$DEFAULT_SOURCE AS VARCHAR(200)), '') AS objet
FROM RDB$RELATION_FIELDS f JOIN RDB$FIELDS t ON t.RDB$FIELD_NAME = f.RDB$FIELD_SOURCE WHERE f.RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT TRIM(i.RDB$RELATION_NAME) || ' ' || CASE WHEN i.RDB$INDEX_NAME LIKE 'RDB$%' THEN '' ELSE TRIM(i.RDB$INDEX_NAME) END || ' '
    || COALESCE(i.RDB$UNIQUE_FLAG, 0) || COALESCE(i.RDB$INDEX_TYPE, 0) || ' '
    || COALESCE((SELECT TRIM(p.RDB$RELATION_NAME) FROM RDB$INDICES p WHERE p.RDB$INDEX_NAME = i.RDB$FOREIGN_KEY), '') || ' '
    || COALESCE((SELECT LIST(TRIM(s.RDB$FIELD_NAME) || s.RDB$FIELD_POSITION) FROM RDB$INDEX_SEGMENTS s WHERE s.RDB$INDEX_NAME = i.RDB$INDEX_NAME), '')
FROM RDB$INDICES i WHERE i.RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'view ' || TRIM(RDB$RELATION_NAME) || ' ' || HASH(RDB$VIEW_SOURCE) FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0 AND RDB$VIEW_SOURCE IS NOT NULL
UNION ALL
SELECT 'trigger ' || TRIM(RDB$TRIGGER_NAME) || ' ' || HASH(RDB$TRIGGER_SOURCE) FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'procedure ' || TRIM(RDB$PROCEDURE_NAME) || ' ' || HASH(RDB$PROCEDURE_SOURCE) FROM RDB$PROCEDURES WHERE RDB$SYSTEM_FLAG = 0)";

// CONCAT_WS leaves out nulls, so a column without a default simply has a shorter line. MySQL
// writes the name of the database into the text of a view; it is removed, as the two bases
// compared have different names, and the length of the rest is kept. A procedure is represented by
// its comment and not by its body.
constexpr const char* CONTENU_MYSQL = R"(
SELECT CONCAT_WS(' ', table_name, column_name, column_type, is_nullable, column_default, collation_name, extra) AS objet
FROM information_schema.columns WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT_WS(' ', table_name, index_name, non_unique, GROUP_CONCAT(column_name ORDER BY seq_in_index))
FROM information_schema.statistics WHERE table_schema = DATABASE() GROUP BY table_name, index_name, non_unique
UNION ALL
SELECT CONCAT_WS(' ', table_name, constraint_name, referenced_table_name, update_rule, delete_rule)
FROM information_schema.referential_constraints WHERE constraint_schema = DATABASE()
UNION ALL
SELECT CONCAT_WS(' ', 'view', table_name, LENGTH(REPLACE(view_definition, DATABASE(), ''))) FROM information_schema.views WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT_WS(' ', 'trigger', trigger_name, action_timing, action_statement) FROM information_schema.triggers WHERE trigger_schema = DATABASE()
UNION ALL
SELECT CONCAT_WS(' ', 'procedure', routine_name, routine_comment) FROM information_schema.routines WHERE routine_schema = DATABASE())";

std::vector<std::string> contenu(DatabaseWorker& db) {
    std::vector<std::string> objets;
    for (const Row& ligne : db.fetch_all(db.est_sqlite() ? CONTENU_SQLITE : db.est_firebird() ? CONTENU_FIREBIRD : CONTENU_MYSQL))
        objets.push_back(ligne.texte("objet"));
    // Sorted here and not by the engines, whose collations differ; the set difference below needs
    // both lists in this same order.
    std::ranges::sort(objets);
    return objets;
}
/// What the first has and the second lacks.
std::vector<std::string> en_plus(const std::vector<std::string>& a, const std::vector<std::string>& b) {
    std::vector<std::string> reste;
    // Repeated lines are counted: two equal ones in the first against one in the second leave one.
    std::ranges::set_difference(a, b, std::back_inserter(reste));
    return reste;
}

// These tests apply the schema themselves, with a call or an old form of the tables, whereas
// StockArrete starts from a base that already has it.
class Schema : public SurChaqueMoteur {
protected:
    /// Only the tables, as they were before these columns ("table.column").
    void creer_ancienne(const std::set<std::string>& absentes) {
        std::string sql, table;
        // Works on the text of the script and counts on its layout, with one column or constraint
        // a line and the name of the table on the line of CREATE TABLE.
        for (const auto& ligne : decouper(*fichiers::lire(chemins_schema(db.moteur()).tables), "\n")) {
            // The name is the word just before " (", so "CREATE TABLE IF NOT EXISTS depots ("
            // gives depots. It holds for the lines that follow, until the next table.
            if (ligne.starts_with("CREATE TABLE"))
                table = ligne.substr(0, ligne.find(" (")).substr(ligne.rfind(' ', ligne.find(" (") - 1) + 1);
            const bool nommee = std::any_of(absentes.begin(), absentes.end(), [&](const std::string& nom) {
                const std::string colonne = nom.substr(nom.find('.') + 1);
                // For "depenses.projet_code", drops the line that begins with "projet_code " while
                // the table is depenses, and any line that names fk_depenses_projet_code. The
                // space at the end keeps longer names that begin the same way.
                return (nom == table + "." + colonne && rogner(ligne).starts_with(colonne + " ")) ||
                       ligne.find("fk_" + remplacer(nom, ".", "_") + " ") != ligne.npos;
            });
            if (!nommee) sql += ligne + "\n";
        }
        // When the last line of a table has been dropped, the one before ends with a comma in
        // front of the bracket, which the engines refuse; the replacement takes it away.
        apply_full_schema(db, {.tables = base.dossier().poser("ancienne/1tables.sql", remplacer(sql, ",\n)", "\n)"))});
        for (const auto& absente : absentes) {
            const auto point = absente.find('.');
            // Guards the filter above: with a misspelt name or a script laid out otherwise, the
            // column would still be there and the test would prove nothing.
            ASSERT_FALSE(db.column_exists(absente.substr(0, point), absente.substr(point + 1))) << absente;
        }
    }

    // Firebird names the table before the event and wants AS, MySQL wants FOR EACH ROW, and SQLite
    // does with neither.
    void creer_trigger(const std::string& nom, const std::string& table, const std::string& corps) {
        db.execute("CREATE TRIGGER " + nom +
                   (db.est_firebird() ? " FOR " + table + " AFTER INSERT AS" : " AFTER INSERT ON " + table) +
                   (db.est_mysql() ? " FOR EACH ROW" : "") + " BEGIN " + corps + " END");
    }
    // The first argument is pasted into the query, so a caller can add its own WHERE after the
    // name of the table.
    std::int64_t compter(const std::string& table, const Params& valeurs = {}) {
        return db.fetch_scalar("SELECT COUNT(*) FROM " + table, valeurs).entier();
    }
};
SUR_CHAQUE_MOTEUR(Schema);

}  // namespace

TEST_P(Schema, une_base_ancienne_recoit_ce_qui_lui_manque_et_garde_ses_lignes) {
    // From several versions, the first of which arrived in part.
    creer_ancienne({"sessions_caisse.ouverture_automatique", "mouvements_caisse.reglement_numero",
                    "mouvements_caisse.depense_numero", "entetes_documents.projet_code", "depenses.projet_code",
                    "reglements.projet_code", "mouvements_stock.projet_code", "lignes_documents.niveau_section",
                    "mouvements_stock.enregistre_le", "lignes_tickets_pos.conditionnement_id",
                    "lignes_tickets_pos.coefficient_stock"});
    db.update("schema_version", {{"version", "0.4"}}, "id = 1");
    db.insert("depots", {{"code", "D1"}, {"libelle", "Boutique"}});
    db.insert("articles", {{"code", "A"}, {"designation", "Riz"}});
    db.insert("types_documents", {{"code", "FACTURE_ACHAT"}, {"libelle", "Achat"}}, "code");
    db.insert("entetes_documents", {{"numero", "FA1"},
                                    {"type_document", "FACTURE_ACHAT"},
                                    {"sens", "ACHAT"},
                                    {"tiers_type", "FOURNISSEUR"},
                                    {"tiers_nom", "Grossiste"},
                                    {"impact_stock", 1}});
    // Without article or quantity it adds nothing to the stock counted at the end. It is there to
    // keep its designation through the upgrade.
    db.insert("lignes_documents", {{"document_numero", "FA1"}, {"designation", "Riz parfumé"}});
    // Left by an older program: it would move the stock a second time.
    creer_trigger("trg_ancien", "mouvements_stock", "UPDATE depots SET notes = 'encore';");
    // It has grown since.
    if (db.index_exists("idx_entetes_tiers_nom")) db.execute("DROP INDEX idx_entetes_tiers_nom");
    // Bears the name that the schema uses, with a single column. Finding the name is not enough;
    // the comparison with a new base shows whether the content is right.
    db.execute("CREATE INDEX idx_entetes_tiers_nom ON entetes_documents (tiers_nom)");

    appliquer_schema(db);
    const BaseDeTest neuve(db.moteur(), BaseDeTest::SOCIETE);
    const auto ici = contenu(db), la = contenu(*neuve);
    // Both directions are needed: this one finds what should have gone, such as the old trigger,
    // and the next one what has not arrived.
    EXPECT_THAT(en_plus(ici, la), testing::IsEmpty());
    EXPECT_THAT(en_plus(la, ici), testing::IsEmpty());

    EXPECT_EQ(version_base(db), SCHEMA_VERSION);
    const auto ligne = db.fetch_one("SELECT * FROM lignes_documents");
    EXPECT_EQ(ligne->texte("designation"), "Riz parfumé");
    // The row is older than this column and must show the default value, not null.
    EXPECT_EQ((*ligne)["niveau_section"], Value(0));
    for (const char* index : {"idx_mvt_caisse_reglement", "uq_sess_caisse_active"}) EXPECT_TRUE(db.index_exists(index)) << index;

    Params valeurs;
    // The call fills valeurs with what its condition expects, so the two go together into the
    // query. "GROSSI" has to find "Grossiste" in a row written before the upgrade.
    const auto condition = db.contient_expr("entetes_documents", {"numero", "tiers_nom"}, {"GROSSI"}, valeurs);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM entetes_documents WHERE " + condition, valeurs), Value(1));

    // Five pieces bought, so the stock is 5 if the movement is counted once. The movement must
    // also carry its time, in a column that the old base lacked.
    db.insert("lignes_documents",
              {{"document_numero", "FA1"}, {"article_code", "A"}, {"depot_code", "D1"}, {"quantite_livree", 5}});
    EXPECT_EQ(db.fetch_scalar("SELECT quantite_reelle FROM stocks").reel(), 5);
    EXPECT_FALSE(db.fetch_scalar("SELECT enregistre_le FROM mouvements_stock").est_null());
    // The old trigger would have written "encore" here when the purchase made its stock movement.
    EXPECT_TRUE(db.fetch_scalar("SELECT notes FROM depots WHERE code = 'D1'").est_null());
}

TEST_P(Schema, une_colonne_ecrite_dans_sa_table_arrive_dans_les_bases_qui_existent) {
    appliquer_schema(db);
    db.insert("depots", {{"code", "ANCIEN"}, {"libelle", "Ancien"}});
    // The column is there but has no default, so looking for its name alone would take it for
    // finished.
    if (db.est_firebird()) db.execute("ALTER TABLE depots ADD essai_mot VARCHAR(20)");  // cut before its default

    auto fichiers = chemins_schema(db.moteur());
    // The new columns go in front of this constraint, since a table lists its columns before its
    // constraints. The test depends on finding these exact words in the script.
    const std::string suite = "CONSTRAINT uq_depots_code UNIQUE (code)";
    std::string tables = fichiers::lire(fichiers.tables).value();
    // One column for each case: a default in plain text, a mandatory number without default, a
    // mandatory reference to another table, and a default that the engine computes.
    tables = remplacer(tables, suite,
                       "essai_mot VARCHAR(20) DEFAULT 'MOIS', essai_nombre REAL NOT NULL, essai_article VARCHAR(50) NOT NULL,"
                       " essai_le VARCHAR(30) DEFAULT (datetime('now','localtime')) NOT NULL, " +
                           suite + ", CONSTRAINT fk_depots_essai_article FOREIGN KEY (essai_article) REFERENCES articles (code)");
    // Names a column that existing tables do not have yet, so the index can be made only once the
    // column has been added.
    tables += "CREATE INDEX IF NOT EXISTS idx_essai ON depots (essai_mot);";
    fichiers.tables = base.dossier().poser("1tables.sql", tables);
    // The second start finds everything in place and must neither fail nor add anything twice.
    for (int demarrage = 0; demarrage < 2; ++demarrage) apply_full_schema(db, fichiers);

    const Row ancien = db.fetch_one("SELECT * FROM depots WHERE code = 'ANCIEN'").value();
    EXPECT_EQ(ancien.texte("essai_mot"), "MOIS");
    // A mandatory number without default takes 0 in the rows that were there before.
    EXPECT_EQ(ancien["essai_nombre"], Value(0));
    // No article could be chosen for an old row, so the reference stays null although the script
    // says NOT NULL. The insertion below leaves it out as well and is accepted.
    EXPECT_TRUE(ancien.est_null("essai_article"));
    db.insert("depots", {{"code", "NEUF"}, {"libelle", "Neuf"}, {"essai_nombre", 2}});
    const Row neuf = db.fetch_one("SELECT * FROM depots WHERE code = 'NEUF'").value();
    EXPECT_EQ(neuf.texte("essai_mot"), "MOIS");
    // The date is computed at the insertion; the first two digits of the year are enough to tell
    // it from the text of the expression.
    EXPECT_EQ(neuf.texte("essai_le").substr(0, 2), "20");
    // The reference is enforced even though its column came after the table.
    EXPECT_THROW(db.update("depots", {{"essai_article", "INCONNU"}}, "code = ?", {"NEUF"}), ErreurBase);
    EXPECT_TRUE(db.index_exists("idx_essai"));
    if (db.est_sqlite()) {
        EXPECT_EQ(db.fetch_scalar("PRAGMA integrity_check"), Value("ok"));
    }
}

TEST(SchemaSqlite, les_permissions_d_une_ancienne_base_repartent_de_zero) {
    const BaseDeTest base;
    // An older form of both tables: one column for each right, and no owner_field. Its single
    // permission cannot be carried over as it is.
    base->executescript(
        "CREATE TABLE ressources (id INTEGER PRIMARY KEY, code VARCHAR(50), libelle VARCHAR(255), table_name VARCHAR(255));"
        "CREATE TABLE permissions (id INTEGER PRIMARY KEY, role_id INTEGER, ressource_id INTEGER, peut_voir SMALLINT);"
        "INSERT INTO ressources VALUES (1, 'clients', 'Clients', 'clients'); INSERT INTO permissions VALUES (1, 1, 1, 1)");
    for (int demarrage = 0; demarrage < 2; ++demarrage) {
        appliquer_schema(*base);
        // The count expected is the number of the start. The first empties the old permissions,
        // giving 0; the row then added in the new form must survive the second, giving 1.
        EXPECT_EQ(base->fetch_scalar("SELECT COUNT(*) FROM permissions"), Value(demarrage));
        if (!demarrage) base->insert("permissions", {{"role_id", 1}, {"ressource_id", 1}, {"permission", "LIST"}});
    }
    EXPECT_EQ(base->fetch_scalar("SELECT owner_field FROM ressources"), Value("createur_login"));
}

TEST(SchemaSqlite, un_index_qui_change_est_refait_et_connu_du_moteur) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    base->insert("articles", {{"code", "A"}, {"designation", "Riz"}});
    // Same name, one column less: the upgrade has to compare what the index contains.
    base->executescript("DROP INDEX idx_articles_code_famille; CREATE INDEX idx_articles_code_famille ON articles (code)");
    appliquer_schema(*base);
    // The first number is that of the rows and one more follows for each column, so this index has
    // two columns again. The table holds a single article, which shows that 50000 was written by
    // the program and not counted by ANALYZE.
    EXPECT_EQ(base->fetch_scalar("SELECT stat FROM sqlite_stat1 WHERE idx = 'idx_articles_code_famille'"), Value("50000 1 1"));
}

TEST(SchemaSqlite, une_mise_a_niveau_reunit_les_morceaux_des_index_de_textes) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    DatabaseWorker& db = *base;
    // Each insertion is committed by itself and leaves its own piece in the full-text index.
    for (const char* code : {"RIZ", "HUILE", "SUCRE"}) db.insert("articles", {{"code", code}, {"designation", code}});
    // FTS5 keeps its pieces, called segments, in a table that ends in _idx; the distinct segid
    // values count them.
    const auto morceaux = [&] { return db.fetch_scalar("SELECT COUNT(DISTINCT segid) FROM texte_articles_idx").entier(); };
    ASSERT_GT(morceaux(), 1);
    // Without its empreinte the base no longer passes for up to date, and the next call goes
    // through the upgrade again.
    db.update("schema_version", {{"empreinte", nullptr}}, "id = 1");
    appliquer_schema(db);
    regrouper_textes(db, [] { return true; });  // beside the windows
    EXPECT_EQ(morceaux(), 1);
    // The merged index must still answer, and without regard to case, as the article was written
    // "HUILE".
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM texte_articles WHERE texte_articles MATCH 'huile'").entier(), 1);
}

TEST_P(Schema, une_ancienne_base_d_un_serveur_recoit_les_textes_de_ses_pieces) {
    if (db.est_sqlite()) return;  // it has an index of them
    appliquer_schema(db);
    // These triggers copy the words of a document into the table of texts. A base from before them
    // has documents that were never copied.
    for (const char* evenement : {"ins", "upd", "del"})
        db.execute(std::string("DROP TRIGGER texte_entetes_documents_") + evenement);
    const auto facturer = [&](const char* numero) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_nom", "Awa"}});
    };
    // Written while the triggers are gone, so its text can come only from the upgrade.
    facturer("FV-1");
    db.execute("UPDATE schema_version SET empreinte = NULL");
    appliquer_schema(db);
    facturer("FV-2");
    std::vector<std::string> textes;
    for (const Row& r : db.fetch_all("SELECT textes FROM texte_entetes_documents ORDER BY id"))
        textes.emplace_back(rogner(r.texte("textes")));
    // The text of FV-1 was filled in by the upgrade and that of FV-2 by the trigger put back. Both
    // must have the same form.
    EXPECT_EQ(textes, (std::vector<std::string>{"FV-1 Awa", "FV-2 Awa"}));
}

TEST_P(Schema, une_colonne_cherchee_de_plus_arrive_dans_les_textes_des_pieces) {
    appliquer_schema(db);
    // Three columns of 255 letters come before the address, 765 in all, and the address itself has
    // 247. A text cut short on the way would lose the end, where the searched words are.
    const std::string long_texte(255, 'x');
    const auto facturer = [&](const char* numero) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_nom", long_texte},
                                        {"reference_externe", long_texte},
                                        {"objet", long_texte},
                                        {"adresse_livraison", "Marché " + std::string(240, 'y')}});
    };
    facturer("FV-1");
    auto fichiers = chemins_schema(db.moteur());
    // Adds the address to the list of searched columns in the index script, as a later version
    // would. The document FV-1 already exists at this point.
    fichiers.index =
        base.dossier().poser("5index.sql", remplacer(fichiers::lire(fichiers.index).value(), "reference_externe, objet",
                                                     "reference_externe, objet, adresse_livraison"));
    for (int demarrage = 0; demarrage < 2; ++demarrage) apply_full_schema(db, fichiers);
    facturer("FV-2");
    // The upgrade, an insertion and now an update have each touched the texts. The old address of
    // FV-1 has to disappear from them.
    db.execute("UPDATE entetes_documents SET adresse_livraison = 'Marché central' WHERE numero = 'FV-1'");

    const std::vector<std::string> colonnes = {"numero", "tiers_nom", "reference_externe", "objet", "adresse_livraison"};
    // Empty when the engine has no joined texts for this table; the search then goes over the
    // columns themselves.
    const std::string textes = db.textes_reunis("entetes_documents");
    // "marche" finds both addresses in spite of the accent. "central" is in FV-1 alone, and "yyyy"
    // is left in FV-2 alone, because the update removed it from FV-1.
    for (const auto& [mot, trouvees] : {std::pair{"marche", 2}, {"central", 1}, {"yyyy", 1}}) {
        Params valeurs;
        const auto condition = textes.empty() ? db.contient_expr("entetes_documents", colonnes, {mot}, valeurs)
                                              : db.contient_expr(textes, {"textes"}, {mot}, valeurs);
        EXPECT_EQ(compter((textes.empty() ? "entetes_documents" : textes) + " WHERE " + condition, valeurs), trouvees) << mot;
    }
}

TEST_P(Schema, un_index_etroit_d_une_ancienne_base_s_elargit) {
    appliquer_schema(db);
    // The one that a reference needs too.
    for (const auto& [index, table, colonne] :
         {std::tuple<std::string, std::string, std::string>{"idx_lignes_document", "lignes_documents", "document_numero"},
          {"idx_entetes_liste", "entetes_documents", "type_document"}}) {
        // One statement does both, because MySQL refuses to drop an index that a foreign key needs
        // unless another takes its place at once.
        if (db.est_mysql()) {
            db.execute("ALTER TABLE " + table + " DROP INDEX " + index + ", ADD INDEX " + index + " (" + colonne + ")");
        } else {
            db.execute("DROP INDEX " + index);
            db.execute("CREATE INDEX " + index + " ON " + table + " (" + colonne + ")");
        }
    }
    if (db.est_firebird()) {  // one of what it computes
        // An index on an expression has no list of columns to compare, so the change has to be
        // seen in its source. The one made here lacks montant_rendu, which is looked for after the
        // upgrade.
        db.execute("DROP INDEX idx_reglements_ouverts");
        db.execute(
            "CREATE INDEX idx_reglements_ouverts ON reglements COMPUTED BY (CASE WHEN statut <> 'AFFECTE' THEN tiers_type END)");
        db.execute("COMMENT ON INDEX idx_entetes_type IS 'large'");  // an index that is made anew loses it
    }
    db.execute("UPDATE schema_version SET version = '0.30', empreinte = NULL");
    appliquer_schema(db);
    if (db.est_firebird()) {
        // Firebird stores names written without quotes in capitals, hence UPPER around the name
        // asked for.
        const auto de = [&](const char* quoi, const char* index) {
            return db.fetch_scalar("SELECT " + std::string(quoi) + " FROM RDB$INDICES WHERE RDB$INDEX_NAME = UPPER(?)", {index})
                .texte();
        };
        EXPECT_NE(de("RDB$EXPRESSION_SOURCE", "idx_reglements_ouverts").find("montant_rendu"), std::string::npos);
        // The description is still there, so an index that was already right has been left alone
        // and not rebuilt.
        EXPECT_EQ(de("RDB$DESCRIPTION", "idx_entetes_type"), "large");
    }
    // Counts the columns of an index in the catalogue of each engine.
    const auto colonnes = [&](const char* index) {
        return db
            .fetch_scalar(db.est_sqlite() ? "SELECT COUNT(*) FROM pragma_index_info(?)"
                          : db.est_firebird()
                              ? "SELECT COUNT(*) FROM RDB$INDEX_SEGMENTS WHERE RDB$INDEX_NAME = UPPER(?)"
                              : "SELECT COUNT(*) FROM information_schema.statistics WHERE table_schema = DATABASE()"
                                " AND index_name = ?",
                          {index})
            .entier();
    };
    // Both indexes had one column before the upgrade. Firebird has its own, shorter form of them,
    // so these numbers follow the index scripts and change with them.
    EXPECT_EQ(colonnes("idx_lignes_document"), db.est_firebird() ? 2 : 10);
    EXPECT_EQ(colonnes("idx_entetes_liste"), db.est_firebird() ? 3 : 13);
}

TEST(SchemaSqlite, une_requete_prend_le_meme_index_quoi_que_le_moteur_ait_compte) {
    const BaseDeTest base(Moteur::SQLITE, BaseDeTest::SOCIETE);
    base->insert("articles", {{"code", "A"}, {"designation", "Riz"}});
    // Stays open through all the rounds: SQLite reads its statistics with the schema, so a
    // connection opened earlier could go on choosing by the old ones.
    const auto autre = base.ouvrir();
    // Four states of the statistics: as the program left them, counted on a base with one article,
    // emptied, and without their table.
    for (const char* compte : {"SELECT 1", "ANALYZE", "DELETE FROM sqlite_stat1", "DROP TABLE sqlite_stat1"}) {
        base->execute(compte);
        appliquer_schema(*base);
        // The plan names the index it uses, and both connections have to name the same one
        // whatever the round.
        for (auto* db : {&*base, autre.get()})
            EXPECT_NE(db->fetch_one("EXPLAIN QUERY PLAN SELECT * FROM entetes_documents WHERE document_origine_numero = 'F1'"
                                    " AND tiers_type = 'CLIENT' AND tiers_id = 1")
                          ->texte("detail")
                          .find("idx_entetes_origine"),
                      std::string::npos)
                << compte;
    }
}

TEST_P(Schema, chaque_demarrage_rend_ce_dont_le_programme_a_besoin) {
    appliquer_schema(db);
    // A new base has its administrator, but without any password hash.
    EXPECT_TRUE(db.fetch_scalar("SELECT mot_de_passe_hash FROM utilisateurs WHERE login = 'admin'").est_null());
    const auto modes = compter("modes_paiement");
    // Two modes are deleted and one is expected back: AUCUN, which the program puts back at each
    // start.
    db.execute("DELETE FROM modes_paiement WHERE code IN ('CHQ', 'AUCUN')");
    db.execute("DROP TRIGGER trg_mvt_caisse_no_delete");

    const auto autre_poste = base.ouvrir();
    appliquer_schema(*autre_poste);

    EXPECT_EQ(compter("modes_paiement"), modes - 1);  // the cheque was the company's to delete
    EXPECT_EQ(compter("modes_paiement WHERE code = 'AUCUN'"), 1);
    EXPECT_THROW(db.execute("CREATE TRIGGER trg_mvt_caisse_no_delete BEFORE DELETE ON mouvements_caisse BEGIN SELECT 1; END"),
                 ErreurBase);
    // The version is kept in one row, which further starts must not add to.
    EXPECT_EQ(compter("schema_version"), 1);
}

TEST_P(Schema, deux_postes_ouvrent_une_base_neuve_en_meme_temps) {
    // A second connection, as each thread needs its own.
    const auto autre_poste = base.ouvrir();
    // Both threads may find the base empty at the same moment and try to create the same tables.
    std::jthread autre([&] { appliquer_schema(*autre_poste); });
    appliquer_schema(db);
    // The other connection is used again below, so its thread must have finished with it.
    autre.join();
    for (DatabaseWorker* poste : {&db, autre_poste.get()}) {
        EXPECT_EQ(version_base(*poste), SCHEMA_VERSION);
        // The first depot is part of the initial data; two would mean that both programs had
        // inserted it.
        EXPECT_EQ(poste->fetch_scalar("SELECT COUNT(*) FROM depots"), Value(1));
    }
}

TEST_P(Schema, un_programme_ancien_laisse_une_base_plus_recente_comme_elle_est) {
    appliquer_schema(db);
    db.execute("DROP TRIGGER trg_mvt_caisse_no_delete");  // a newer program does without
    // The parts are compared as numbers: 100 is above the 41 that another test uses as an old
    // version. Read as a decimal, 0.100 would be the older of the two.
    db.update("schema_version", {{"version", "0.100"}}, "id = 1");
    EXPECT_THROW(appliquer_schema(db), ErreurMetier);
    db.execute("DELETE FROM mouvements_caisse");
    EXPECT_EQ(version_base(db), "0.100");

    // The newer one gives the base back: the rules of this one hold again.
    EXPECT_THROW(rendre_schema(db, "0.1"), ErreurMetier);
    // Puts the version back to the one this program knows. While the base says 0.100,
    // appliquer_schema goes on refusing it.
    rendre_schema(db, SCHEMA_VERSION);
    appliquer_schema(db);
    EXPECT_THROW(db.execute("CREATE TRIGGER trg_mvt_caisse_no_delete BEFORE DELETE ON mouvements_caisse BEGIN SELECT 1; END"),
                 ErreurBase);
}

/// A company that sells rice.
class StockArrete : public SurChaqueMoteur {
protected:
    // Leaves one depot, one article, an invoice that moves the stock and an order that reserves
    // it. One sale on the invoice is already made, so each test starts at -2 in stock and 0
    // reserved.
    StockArrete() : SurChaqueMoteur(BaseDeTest::SOCIETE) {
        db.insert("depots", {{"code", "D1"}, {"libelle", "Boutique"}});
        db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}});
        // The last value tells the two documents apart: 0 gives impact_stock 1 and no reservation,
        // 1 gives the reverse.
        for (const auto& [numero, type, commande] : {std::tuple{"FAV-1", "FACTURE_VENTE", 0}, {"BCC-1", "BON_COMMANDE_CLI", 1}})
            db.insert("entetes_documents", {{"numero", numero},
                                            {"type_document", type},
                                            {"sens", "VENTE"},
                                            {"tiers_type", "CLIENT"},
                                            {"tiers_nom", "Awa"},
                                            {"impact_stock", 1 - commande},
                                            {"impact_stock_reserve_ou_commande", commande}});
        vendre("FAV-1");
    }
    // Returns the key of the new line, with which a test can delete it. Any document but FAV-1
    // gets 2 pieces ordered and none delivered.
    Value vendre(const std::string& numero) {
        return db.insert("lignes_documents", {{"document_numero", numero},
                                              {"article_code", "RIZ"},
                                              {"depot_code", "D1"},
                                              {"quantite_commandee", 2},
                                              {"quantite_livree", numero == "FAV-1" ? 2 : 0}});
    }
    std::pair<double, double> stock() {
        // Counts on a single row of stock, for the one article in the one depot; value() throws if
        // there is none yet.
        const Row s = db.fetch_one("SELECT quantite_reelle, quantite_reservee FROM stocks").value();
        return {s.reel("quantite_reelle"), s.reel("quantite_reservee")};
    }
};
SUR_CHAQUE_MOTEUR(StockArrete);

TEST_P(StockArrete, ce_qui_s_est_vendu_sans_trigger_est_compte_au_prochain_demarrage) {
    // Counted by the triggers, which brings the stock from -2 to -4.
    const Value rendue = vendre("FAV-1");
    // From here on, a sale, an order and a deletion go by without the stock hearing of them.
    for (const char* evenement : {"ins", "del"}) db.execute(std::string("DROP TRIGGER trg_lignes_documents_stock_") + evenement);
    vendre("FAV-1");
    vendre("BCC-1");
    db.delete_from("lignes_documents", "id = ?", {rendue});
    EXPECT_EQ(stock(), std::pair(-4.0, 0.0));
    appliquer_schema(db);
    // Two invoice lines of 2 pieces remain, the first and the unseen one, so -4 is right again by
    // another count: the unseen sale makes up for the deleted one. The 2 pieces of the order now
    // appear as reserved.
    EXPECT_EQ(stock(), std::pair(-4.0, 2.0));
    // One movement for each invoice line that remains. That of the deleted line is gone, and the
    // order makes none.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM mouvements_stock"), Value(2));
}

TEST_P(StockArrete, les_lots_d_une_base_ancienne_sont_comptes) {
    // An entry fills the destination depot and an exit the source depot; both concern lot L1.
    const auto bouger = [&](const char* numero, bool entree, double quantite) {
        db.insert("mouvements_stock", {{"numero", numero},
                                       {"article_code", "RIZ"},
                                       {entree ? "depot_destination_code" : "depot_source_code", "D1"},
                                       {"type_mouvement", entree ? "MVT_ENTREE" : "MVT_SORTIE"},
                                       {"sens", entree ? "ENTREE" : "SORTIE"},
                                       {"quantite", quantite},
                                       {"lot_numero", "L1"}});
    };
    bouger("E1", true, 10);
    bouger("S1", false, 3);
    // An old base has its movements but no count by lot, so the upgrade has to rebuild it from
    // them.
    db.execute("DELETE FROM stocks_lots");
    db.update("schema_version", {{"version", "0.41"}, {"empreinte", nullptr}}, "id = 1");
    appliquer_schema(db);
    // 10 pieces in and 3 out leave 7.
    EXPECT_EQ(db.fetch_scalar("SELECT quantite FROM view_stock_lots WHERE lot_numero = 'L1'").reel(), 7);
}

TEST_P(StockArrete, une_mise_a_niveau_coupee_arrete_les_ventes_jusqu_a_la_suivante) {
    if (!db.est_mysql()) return;  // the others replace triggers in a transaction
    db.execute("DROP TRIGGER trg_lignes_documents_stock_ins");
    // Stands for an outdated trigger: it has the right name, accepts the sale and moves nothing.
    db.execute("CREATE TRIGGER trg_lignes_documents_stock_ins AFTER INSERT ON lignes_documents FOR EACH ROW BEGIN END");
    RelaisDeTest relais(base.params());
    // The server drops the trigger but the program never hears of it, so the upgrade stops between
    // the removal and the replacement.
    relais.perdre_la_reponse_a("DROP TRIGGER IF EXISTS trg_lignes_documents_stock_ins");
    DatabaseWorker poste(db.moteur(), relais.params);
    EXPECT_THROW(appliquer_schema(poste), ErreurBase);

    // Refusing the sale is better than recording it without moving the stock.
    EXPECT_THROW(vendre("FAV-1"), ErreurBase);
    appliquer_schema(db);
    vendre("FAV-1");
    // 2 pieces from the fixture and 2 from the last sale: the refused one has left no line behind.
    EXPECT_EQ(stock(), std::pair(-4.0, 0.0));
}

TEST(SchemaMysql, un_serveur_qui_refuse_les_triggers_le_dit_a_l_ouverture) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP() << "no MySQL server";
    const BaseDeTest base(Moteur::MYSQL);
    const std::string nom = base.params().texte("database");
    base->execute("CREATE USER vendeur@'%' IDENTIFIED BY 'secret'");
    // Everything the schema needs except the TRIGGER privilege.
    base->execute(
        "GRANT SELECT, INSERT, UPDATE, DELETE, CREATE, ALTER, DROP, INDEX, REFERENCES, CREATE VIEW, LOCK TABLES,"
        " CREATE ROUTINE, ALTER ROUTINE, EXECUTE ON " +
        nom + ".* TO vendeur@'%'");
    try {
        // The user is changed in a copy, so the base keeps its own account for the cleaning up.
        DatabaseWorker poste(Moteur::MYSQL, Row(base.params()).mettre("user", "vendeur").mettre("password", "secret"));
        appliquer_schema(poste);
        // Reached when no exception came, which is the failure this test looks for.
        ADD_FAILURE() << "opened with a stock that stands still";
    } catch (const ErreurMetier& e) {
        // The message has to give the very command that the administrator must run, with the name
        // of this database.
        EXPECT_THAT(e.what(), testing::HasSubstr("GRANT ALL PRIVILEGES ON `" + nom + "`"));
    }
    // An account belongs to the server and not to the database. Left behind, it would make CREATE
    // USER fail at the next run.
    base->execute("DROP USER vendeur@'%'");
}

TEST(SchemaMysql, deux_comptes_travaillent_sur_le_meme_schema) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP() << "no MySQL server";
    const BaseDeTest base(Moteur::MYSQL, BaseDeTest::SOCIETE);
    // Lists the time of creation and the owner of each routine and trigger. Making one anew
    // changes at least one of these, even if its text stays the same.
    const auto fabrication = [&] {
        return base->fetch_all(
            "SELECT routine_name, created, definer FROM information_schema.routines WHERE routine_schema ="
            " DATABASE() UNION ALL SELECT trigger_name, created, definer FROM information_schema.triggers"
            " WHERE trigger_schema = DATABASE() ORDER BY 1");
    };
    appliquer_schema(*base);
    const auto avant = fabrication();
    base->execute("CREATE USER caissier@'%' IDENTIFIED BY 'secret'");
    base->execute("GRANT ALL PRIVILEGES ON " + base.params().texte("database") + ".* TO caissier@'%'");
    {
        // The second account is not the owner of these triggers, which must not be a reason to
        // make them again. Otherwise the two accounts would replace them in turn at each start.
        DatabaseWorker poste(Moteur::MYSQL, Row(base.params()).mettre("user", "caissier").mettre("password", "secret"));
        appliquer_schema(poste);
    }
    EXPECT_EQ(fabrication(), avant);
    base->execute("DROP USER caissier@'%'");
}

/// Two versions of one number would each put their own triggers and views back at every start.
TEST(SchemaTest, change_de_version_avec_ses_fichiers) {
    // Runs git in the resource folder, whatever the current folder of the test is.
    const auto git = [](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), {"git", "-C", resource_path().string()});
        return processus::executer(arguments);
    };
    // With -G, finds the last commit whose changes touch a line containing "SCHEMA_VERSION =", in
    // other words the one that last raised the number.
    const auto relevee = git({"log", "-1", "--format=%H", "-GSCHEMA_VERSION =", "--", "src/migrations/schema.h"});
    const auto derniere = git({"show", "HEAD:src/migrations/schema.h"});
    // Without git, or outside a repository, there is nothing to compare with.
    if (!relevee.reussi() || relevee.sortie.empty()) GTEST_SKIP() << "no history here";
    // The number compiled here differs from the last committed one, so it is being raised now and
    // the SQL files may change with it.
    if (derniere.sortie.find(std::string("SCHEMA_VERSION = \"") + SCHEMA_VERSION + '"') == std::string::npos) return;  // it rises
    // Compares that commit with the files on disk, so a change not yet committed counts as well.
    const auto change = git({"diff", "--stat", std::string(rogner(relevee.sortie)), "--", "data/*.sql"});
    EXPECT_EQ(change.sortie, "") << "SCHEMA_VERSION, in src/migrations/schema.h, rises with each change of these files.";
}

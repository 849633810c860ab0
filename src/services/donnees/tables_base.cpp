/*
 * Reads the catalogue of the open engine to list the tables of a base and the columns of one
 * table, and the schema script of the program to list the tables it declares. `tables` and
 * `colonnes` each choose one of three queries, which share their aliases, so the loop behind them
 * is the same for every engine. The two lists of tables come out sorted, the columns in the order
 * of the table.
 */
#include "services/donnees/tables_base.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "db/script_sql.h"
#include "migrations/instruction_ddl.h"
#include "migrations/schema.h"

#include <algorithm>

namespace tables_base {

std::vector<std::string> tables(DatabaseWorker& db) {
    // Prefixes are compared by length, or with STARTING WITH, because the underscore of "texte_"
    // would match any character in a LIKE. Firebird holds unquoted names in upper case, hence
    // 'TEXTE_' there.
    const char* sql = db.est_sqlite()
                          ? "SELECT name AS nom FROM sqlite_master WHERE type = 'table' AND SUBSTR(name, 1, 7) <> 'sqlite_'"
                            " AND SUBSTR(name, 1, 6) <> 'texte_'"
                      : db.est_firebird() ? "SELECT TRIM(RDB$RELATION_NAME) AS nom FROM RDB$RELATIONS"
                                            " WHERE COALESCE(RDB$SYSTEM_FLAG, 0) = 0 AND RDB$VIEW_BLR IS NULL"
                                            " AND RDB$RELATION_NAME NOT STARTING WITH 'TEXTE_'"
                                          : "SELECT table_name AS nom FROM information_schema.tables"
                                            " WHERE table_schema = DATABASE() AND table_type = 'BASE TABLE'"
                                            " AND LEFT(table_name, 6) <> 'texte_'";
    std::vector<std::string> trouvees;
    for (const Row& ligne : db.fetch_all(sql)) trouvees.push_back(minuscules(ligne.texte("nom")));
    // Sorted here, once in lower case, so that the order doesn't depend on how the engine compares
    // names.
    std::ranges::sort(trouvees);
    return trouvees;
}

std::vector<Colonne> colonnes(DatabaseWorker& db, std::string_view table) {
    // The three branches must keep the aliases nom, obligatoire and nombre, which the loop reads.
    // On Firebird a column may be required by itself or through its domain, so both flags are
    // looked at, its own first.
    const char* sql =
        db.est_sqlite()
            ? "SELECT name AS nom, \"notnull\" AS obligatoire, UPPER(type) IN ('REAL', 'INTEGER', 'SMALLINT') AS nombre"
              " FROM pragma_table_info(?) ORDER BY cid"
        : db.est_firebird()
            ? "SELECT TRIM(r.RDB$FIELD_NAME) AS nom, COALESCE(r.RDB$NULL_FLAG, f.RDB$NULL_FLAG, 0) AS obligatoire,"
              " CASE WHEN f.RDB$FIELD_TYPE IN (7, 8, 10, 16, 27) THEN 1 ELSE 0 END AS nombre"
              " FROM RDB$RELATION_FIELDS r JOIN RDB$FIELDS f ON f.RDB$FIELD_NAME = r.RDB$FIELD_SOURCE"
              " WHERE r.RDB$RELATION_NAME = ? ORDER BY r.RDB$FIELD_POSITION"
            : "SELECT column_name AS nom, is_nullable = 'NO' AS obligatoire,"
              " numeric_precision IS NOT NULL AS nombre FROM information_schema.columns"
              " WHERE table_schema = DATABASE() AND table_name = ? AND COALESCE(generation_expression, '') = ''"
              " ORDER BY ordinal_position";  // nobody writes what the server works out
    std::vector<Colonne> trouvees;
    // The name is bound as a value, and the catalogue of Firebird would not find it in lower case.
    // A table that doesn't exist gives an empty list, not an error.
    for (const Row& ligne : db.fetch_all(sql, {db.est_firebird() ? majuscules(table) : std::string(table)}))
        trouvees.push_back({minuscules(ligne.texte("nom")), ligne.vrai("obligatoire"), ligne.vrai("nombre")});
    return trouvees;
}

std::vector<std::string> attendues(Moteur moteur) {
    std::vector<std::string> declarees;
    // A script that can't be read counts as an empty one and gives no table at all. Instructions
    // that create something else are passed over.
    for (const auto& instruction : script_sql::decouper(fichiers::lire(chemins_schema(moteur).tables).value_or("")))
        if (const Creation creation = lire_creation(instruction); creation.genre == Creation::TABLE)
            declarees.push_back(creation.nom);
    std::ranges::sort(declarees);
    return declarees;
}

}  // namespace tables_base

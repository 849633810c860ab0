#include "services/postes/statistiques.h"

#include "utils/journal.h"

namespace statistiques {
namespace {

const Journal LOG("postes.statistiques");

/// Those that grow for years.
constexpr const char* TABLES[] = {
    "entetes_documents",
    "lignes_documents",
    "taxes_lignes_documents",
    "mouvements_stock",
    "stocks",
    "reglements",
    "affectations_reglements",
    "depenses",
    "operations_tresorerie",
    "articles",
    "clients",
    "fournisseurs",
    "tickets_pos",
    "lignes_tickets_pos",
    "taxes_lignes_tickets_pos",
    "paiements_tickets_pos",
    "mouvements_caisse",
    "echeances_abonnements",
    "bulletins_paie",
    "audit_log",
    "ecritures_comptables",
};
/// A smaller table is read as soon as its index.
constexpr std::int64_t PETITE = 1000;

/// Bases that were looked at in part (`PRAGMA analysis_limit`) take each type of documents for some hundred rows. This is
/// written on those that no longer are.
constexpr int ENTIERES = 1;

/// The rows that the engine believes a table to have.
std::int64_t crues(DatabaseWorker& db, const std::string& table) {
    if (db.est_sqlite())
        return db.fetch_scalar("SELECT MAX(CAST(stat AS INTEGER)) FROM sqlite_stat1 WHERE tbl = ?", {table}).entier();
    // How selective a unique index is: one row among so many.
    const double part = db.fetch_scalar(
                              "SELECT MIN(NULLIF(RDB$STATISTICS, 0)) FROM RDB$INDICES WHERE RDB$UNIQUE_FLAG = 1"
                              " AND RDB$RELATION_NAME = UPPER(?)",
                              {table})
                            .reel();
    return part > 0 ? static_cast<std::int64_t>(1 / part) : 0;
}

std::vector<Row> index(DatabaseWorker& db, const std::string& table) {
    return db.fetch_all(db.est_sqlite()
                            ? "SELECT name AS nom FROM sqlite_master WHERE type = 'index' AND tbl_name = ?"
                            : "SELECT TRIM(RDB$INDEX_NAME) AS nom FROM RDB$INDICES WHERE RDB$RELATION_NAME = UPPER(?)",
                        {table});
}

/// Those that could not be counted when they were made: SQLite takes them for better than they are.
std::vector<Row> index_inconnus(DatabaseWorker& db, const std::string& table) {
    if (!db.est_sqlite()) return {};
    return db.fetch_all("SELECT name AS nom FROM sqlite_master WHERE type = 'index' AND tbl_name = ? AND name NOT IN"
                        " (SELECT idx FROM sqlite_stat1 WHERE idx IS NOT NULL)",
                        {table});
}

}  // namespace

void tenir(DatabaseWorker& db, const std::function<bool()>& continuer) {
    if (db.est_mysql()) return;  // follows its tables by itself
    const bool partielles = db.est_sqlite() && db.fetch_scalar("PRAGMA user_version").entier() < ENTIERES;
    bool change = false;
    for (const std::string table : TABLES) {
        // Purges take the oldest rows away.
        const std::int64_t lignes = db.fetch_scalar("SELECT MAX(id) FROM " + table).entier() -
                                    db.fetch_scalar("SELECT MIN(id) FROM " + table).entier() + 1;
        if (lignes < PETITE) continue;
        const auto a_compter = partielles || lignes >= 2 * crues(db, table) ? index(db, table) : index_inconnus(db, table);
        if (a_compter.empty()) continue;
        if (db.est_sqlite()) db.execute("PRAGMA analysis_limit = 0");
        for (const Row& un : a_compter) {
            if (!continuer()) return;
            db.execute((db.est_sqlite() ? "ANALYZE \"" : "SET STATISTICS INDEX \"") + un.texte("nom") + '"');
        }
        LOG.info("%s : %d lignes connues", {table, lignes});
        change = true;
    }
    if (!db.est_sqlite()) return;
    if (partielles) db.execute("PRAGMA user_version = " + std::to_string(ENTIERES));
    // Connections that are open read them again with the schema.
    if (change) db.execute("PRAGMA schema_version = " + std::to_string(db.fetch_scalar("PRAGMA schema_version").entier() + 1));
}

}  // namespace statistiques

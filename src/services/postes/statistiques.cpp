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

/// The rows that the engine believes a table to have: one among so many has a value of its unique index.
std::int64_t crues(DatabaseWorker& db, const std::string& table) {
    const double part = db.fetch_scalar(
                              "SELECT MIN(NULLIF(RDB$STATISTICS, 0)) FROM RDB$INDICES WHERE RDB$UNIQUE_FLAG = 1"
                              " AND RDB$RELATION_NAME = UPPER(?)",
                              {table})
                            .reel();
    return part > 0 ? static_cast<std::int64_t>(1 / part) : 0;
}

}  // namespace

void tenir(DatabaseWorker& db, const std::function<bool()>& continuer) {
    if (!db.est_firebird()) return;
    for (const std::string table : TABLES) {
        // Purges take the oldest rows away.
        const std::int64_t lignes = db.fetch_scalar("SELECT MAX(id) FROM " + table).entier() -
                                    db.fetch_scalar("SELECT MIN(id) FROM " + table).entier() + 1;
        if (lignes < PETITE || lignes < 2 * crues(db, table)) continue;
        for (const Row& index :
             db.fetch_all("SELECT TRIM(RDB$INDEX_NAME) AS nom FROM RDB$INDICES WHERE RDB$RELATION_NAME = UPPER(?)", {table})) {
            if (!continuer()) return;
            db.execute("SET STATISTICS INDEX \"" + index.texte("nom") + '"');
        }
        LOG.info("%s : %d lignes connues", {table, lignes});
    }
}

}  // namespace statistiques

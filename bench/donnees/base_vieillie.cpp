/*
 * Builds a base whose rows lie in the file in the order of the days, instead of table after table.
 * The big base is copied, vivre() adds tickets and helping indexes to that copy, then attaches it
 * as "source" to a new base and carries the rows over: growing tables day by day, the others whole
 * and first. Triggers of the new base are away during the copying and come back after it. The
 * result gets its final name once complete, and a file already there is returned as it is.
 */
#include "donnees/base_vieillie.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "donnees/grande_base.h"
#include "donnees/tickets.h"
#include "migrations/bases.h"
#include "migrations/schema.h"

#include <cstdio>
#include <set>

namespace {

constexpr int JOURS = 1800, TICKETS_PAR_JOUR = 200;

/// The rows of a day. Two columns of moments are compared with the day that begins them.
constexpr std::pair<const char*, const char*> DU_JOUR[] = {
    {"entetes_documents", "date_document = ?1"},
    {"lignes_documents", "document_numero IN (SELECT numero FROM source.entetes_documents WHERE date_document = ?1)"},
    {"taxes_lignes_documents",
     "ligne_document_id IN (SELECT l.id FROM source.entetes_documents e JOIN source.lignes_documents l"
     " ON l.document_numero = e.numero WHERE e.date_document = ?1)"},
    {"mouvements_stock", "date_mouvement = ?1"},
    {"reglements", "date_reglement = ?1"},
    {"affectations_reglements", "date_affectation = ?1"},
    {"sessions_caisse", "date_ouverture >= ?1 AND date_ouverture < ?1 || 'z'"},
    {"tickets_pos", "date_ticket >= ?1 AND date_ticket < ?1 || 'z'"},
    {"lignes_tickets_pos",
     "ticket_id IN (SELECT id FROM source.tickets_pos WHERE date_ticket >= ?1 AND date_ticket < ?1 || 'z')"},
    {"taxes_lignes_tickets_pos",
     "ligne_ticket_id IN (SELECT l.id FROM source.tickets_pos t JOIN source.lignes_tickets_pos l ON l.ticket_id = t.id"
     " WHERE date_ticket >= ?1 AND date_ticket < ?1 || 'z')"},
    {"paiements_tickets_pos",
     "ticket_id IN (SELECT id FROM source.tickets_pos WHERE date_ticket >= ?1 AND date_ticket < ?1 || 'z')"},
};
/// What finds them quickly in the source.
constexpr const char* INDEX_DES_JOURS =
    "CREATE INDEX jour_1 ON taxes_lignes_documents (ligne_document_id); CREATE INDEX jour_2 ON mouvements_stock (date_mouvement);"
    "CREATE INDEX jour_3 ON entetes_documents (date_document); CREATE INDEX jour_4 ON affectations_reglements (date_affectation);"
    "CREATE INDEX jour_5 ON tickets_pos (date_ticket); CREATE INDEX jour_6 ON sessions_caisse (date_ouverture);"
    "CREATE INDEX jour_7 ON taxes_lignes_tickets_pos (ligne_ticket_id); CREATE INDEX jour_8 ON paiements_tickets_pos (ticket_id)";

void vivre(const std::filesystem::path& source, const std::filesystem::path& cible) {
    {
        // This connection closes at the end of the block, before the same file is attached to the
        // new base.
        DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(source)}});
        appliquer_schema(db);
        tickets_de_mesure::ecrire(db, JOURS, TICKETS_PAR_JOUR, Date::aujourdhui());
        // These indexes go into the working copy alone, which chemin() removes afterwards. Without
        // them each day would read whole tables again.
        db.executescript(INDEX_DES_JOURS);
    }
    const auto db = creer_base({Moteur::SQLITE, {{"database", fichiers::en_texte(cible)}}});
    // Foreign keys are off because tables are copied in whatever order sqlite_master lists them,
    // which may put a child before its parent.
    db->executescript(
        "PRAGMA journal_mode = MEMORY; PRAGMA synchronous = OFF; PRAGMA foreign_keys = OFF; PRAGMA cache_size = -1000000");
    db->execute("ATTACH ? AS source", {fichiers::en_texte(source)});
    // Stock and totals are those of the source. Indexes of texts grow by their own triggers.
    std::vector<std::string> triggers;
    // The list is fetched whole before the first DROP, and the SQL is kept, since dropping a
    // trigger erases its definition.
    for (const Row& t :
         db->fetch_all("SELECT name, sql FROM main.sqlite_master WHERE type = 'trigger' AND name NOT LIKE 'texte%'")) {
        triggers.push_back(t.texte("sql"));
        db->execute("DROP TRIGGER " + t.texte("name"));
    }
    // Columns are named from the new base, so the two bases may hold them in a different order.
    const auto copie = [&](const std::string& table) {
        std::string colonnes;
        for (const Row& c : db->fetch_all("SELECT name FROM pragma_table_info(?)", {table}))
            colonnes += (colonnes.empty() ? "" : ", ") + c.texte("name");
        return "INSERT INTO main." + table + " (" + colonnes + ") SELECT " + colonnes + " FROM source." + table;
    };
    std::set<std::string> grandissent;
    std::vector<std::string> jour;
    for (const auto& [table, condition] : DU_JOUR) {
        grandissent.insert(table);
        // One bound day serves every ?1. SQL joins with || before it compares, so for 2024-03-05
        // the upper bound is '2024-03-05z', and '2024-03-05 14:30:00' falls inside.
        jour.push_back(copie(table) + " WHERE " + condition);
    }
    db->bloc([&] {
        for (const Row& t : db->fetch_all("SELECT name FROM main.sqlite_master WHERE type = 'table' AND name NOT LIKE 'texte%'"
                                          " AND name NOT LIKE 'sqlite%' AND name <> 'schema_version'"))
            if (const std::string table = t.texte("name"); !grandissent.contains(table)) {
                // The new base already holds rows of its own from the schema, which would clash
                // with the same rows of the source.
                db->execute("DELETE FROM main." + table);
                db->execute(copie(table));
            }
    });
    const Date fin = Date::aujourdhui();
    // Starts 1,826 days back. The date advances inside the block, 30 days to a transaction, so 61
    // transactions cover the 1,827 days and run three days past today.
    for (Date date = fin.plus_jours(-5 * 365 - 1); date <= fin;)
        db->bloc([&] {
            for (int i = 0; i < 30; ++i, date = date.plus_jours(1))
                for (const auto& table : jour) db->execute(table, {date.texte()});
        });
    for (const auto& trigger : triggers) db->executescript(trigger);
    db->execute("DETACH source");
    // Comes after the copying, which replaced options_logiciel with the row of the source.
    db->execute("UPDATE options_logiciel SET module_pos_actif = 1");
    appliquer_schema(*db);
}

}  // namespace

std::filesystem::path base_vieillie::chemin() {
    const auto source = grande_base::chemin(100'000);
    const auto nommer = [&](const char* suite) { return std::filesystem::path(source).replace_extension(suite); };
    const auto fichier = nommer(".vieillie.db"), copie = nommer(".copie.db"), provisoire = nommer(".partielle.db");
    if (std::filesystem::exists(fichier)) return fichier;
    std::fprintf(stderr, "Cinq ans de commerce dans %s…\n", fichier.c_str());
    std::filesystem::copy_file(source, copie, std::filesystem::copy_options::overwrite_existing);
    // vivre() writes into its source, so it is given the copy and the kept big base stays as it
    // was.
    vivre(copie, provisoire);
    std::filesystem::remove(copie);
    std::filesystem::rename(provisoire, fichier);
    return fichier;
}

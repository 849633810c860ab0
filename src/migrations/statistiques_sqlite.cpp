/*
 * Works out which rows `sqlite_stat1` should hold for the indexes of the present schema, and
 * rewrites that table when it holds anything else. The figures come from two fixed arrays, one of
 * rows per table and one of distinct values per column; an index's text is built by dividing the
 * first by the second, column after column. Since the result depends on the schema and these
 * arrays alone, a second call finds its own rows again and writes nothing. A new index or a
 * changed figure shows up as a difference, and the whole table is made anew.
 */
#include "migrations/statistiques_sqlite.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

struct Nombre {
    std::string_view nom;
    double nombre;
};
// A plain search from the start, so the arrays need no order. A name that is not listed gets
// `sinon`, which callers choose to suit the array.
double chercher(std::span<const Nombre> nombres, std::string_view nom, double sinon) {
    const auto trouve = std::ranges::find(nombres, nom, &Nombre::nom);
    return trouve == nombres.end() ? sinon : trouve->nombre;
}

/// Rows of the tables that grow; the others have a few hundred.
constexpr Nombre TABLES[] = {
    {"affectations_reglements", 1e6},
    {"articles", 50'000},
    {"audit_log", 1e6},
    {"bulletins_paie", 5000},
    {"clients", 20'000},
    {"cumuls_mouvements", 5000},
    {"depenses", 20'000},
    {"echeances_abonnements", 20'000},
    {"ecritures_comptables", 1e6},
    {"ecritures_generees", 500'000},
    {"entetes_documents", 1e6},
    {"lignes_bulletin_paie", 100'000},
    {"lignes_documents", 3e6},
    {"lignes_tickets_pos", 3e6},
    {"lots_articles", 20'000},
    {"mouvements_caisse", 1e6},
    {"mouvements_stock", 3e6},
    {"operations_tresorerie", 20'000},
    {"paiements_tickets_pos", 1e6},
    {"reglements", 1e6},
    {"stocks", 100'000},
    {"stocks_lots", 20'000},
    {"taxes_lignes_documents", 3e6},
    {"taxes_lignes_tickets_pos", 3e6},
    {"tickets_pos", 1e6},
};

/// How many values share out the rows, where these are few; most other columns name one thing.
constexpr Nombre VALEURS[] = {
    {"archive", 1},
    {"article_code", 50'000},
    {"caisse_id", 5},
    {"categorie_code", 5},
    {"categorie_comptable_code", 2},
    {"commercial_code", 10},
    {"compte_numero", 50},
    {"condition_reglement_code", 3},
    {"conditionnement_code", 10},
    {"createur_code", 10},
    {"createur_login", 10},
    {"date_document", 1800},
    {"date_echeance", 1800},
    {"date_mouvement", 1800},
    {"date_reglement", 1800},
    {"deleted", 1},
    {"depot_code", 3},
    {"depot_destination_code", 3},
    {"depot_source_code", 3},
    {"disponible_pos", 1},
    {"emplacement_code", 1},
    {"est_actif", 1},
    {"est_vendu", 1},
    {"exercice_code", 5},
    {"famille_code", 30},
    {"fournisseur_principal_code", 500},
    {"mode_paiement_code", 3},
    {"montant_regle", 50'000},
    {"montant_restant", 5},
    {"operateur_code", 10},
    {"sens", 2},
    {"session_caisse_id", 2000},
    {"statut", 3},
    {"stock_mini", 50},
    {"suivi_stock", 1},
    {"table_cible", 20},
    {"tarif_code", 3},
    {"taxe_code", 2},
    {"tiers_id", 20'000},
    {"tiers_nom", 20'000},
    {"tiers_type", 2},
    {"type_article", 3},
    {"type_document", 4},
    {"type_ligne", 1},
    {"type_mouvement", 4},
    {"type_reglement", 2},
    {"unite_achat_code", 2},
    {"unite_code", 2},
    {"unite_vente_code", 2},
    {"utilisateur_id", 10},
    {"validateur_code", 10},
};

/// The rows of `sqlite_stat1`: table, index, and how many rows there are, share the first column, the first two, …
std::vector<Params> estimer(DatabaseWorker& db) {
    // The last entry is the index under way. This holds because the query sorts by table, index
    // and position, so the columns of one index arrive together and in order.
    std::vector<Params> estimees;
    double restent = 0;
    db.parcourir(
        "SELECT t.name, i.name, i.\"unique\", i.partial, c.seqno, c.name FROM sqlite_master t JOIN pragma_index_list(t.name) i"
        " JOIN pragma_index_info(i.name) c WHERE t.type = 'table' AND t.name NOT LIKE 'texte%' ORDER BY t.name, i.name, c.seqno",
        {}, [&](const Row& c) {
            // Position 0 opens a new index, whose text starts with its number of rows: 200 for an
            // unlisted table, a twentieth of the table for a partial index.
            if (!c.valeur(4).entier()) {
                restent = chercher(TABLES, c.valeur(0).vue(), 200);
                if (c.valeur(3).vrai()) restent /= 20;  // the index of a few rows
                estimees.push_back({c.valeur(0), c.valeur(1), std::to_string(std::llround(restent))});
            }
            // On `entetes_documents`, an index of `type_document, date_document` reads "1000000
            // 250000 139": 1e6 / 4, then / 1800. The unrounded quotient is carried on, and it
            // stops at 1 since a value that is found has at least one row.
            restent = std::max(1.0, restent / chercher(VALEURS, c.valeur(5).vue(), 500'000));
            std::string stat = estimees.back()[2].texte() + " " + std::to_string(std::llround(restent));
            estimees.back()[2] = std::move(stat);
            return true;
        });
    return estimees;
}

}  // namespace

void poser_statistiques(DatabaseWorker& db) {
    const auto voulues = estimer(db);
    std::vector<Params> presentes;
    // The table does not exist until a first ANALYZE has run, and reading it then would fail.
    if (db.fetch_one("SELECT 1 FROM sqlite_master WHERE name = 'sqlite_stat1'"))
        for (const Row& row : db.fetch_all("SELECT tbl, idx, stat FROM sqlite_stat1 ORDER BY rowid"))
            presentes.push_back(row.valeurs());
    // Order counts in this comparison: rows are inserted in the order of `estimer` and read back
    // by rowid.
    if (presentes == voulues) return;
    db.bloc([&] {
        // Made anew, the table tells the connections of all stations to read it again.
        db.execute("DROP TABLE IF EXISTS sqlite_stat1");
        // SQLite reserves names in `sqlite_` and refuses a CREATE TABLE for them, so an ANALYZE of
        // one table is what brings it back.
        db.execute("ANALYZE schema_version");
        // What was just counted has to go, or the next comparison would find a row too many and
        // write everything again.
        db.execute("DELETE FROM sqlite_stat1");
        db.execute_many("INSERT INTO sqlite_stat1 (tbl, idx, stat) VALUES (?, ?, ?)", voulues);
    });
    db.execute("ANALYZE sqlite_master");  // counts nothing: this connection reads them too
}

// The store, beside what the engine's own C interface does in the same run.

#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/bases.h"
#include "migrations/schema.h"
#include "modules/modeles.h"

#include <sqlite3.h>
#include <cstdlib>
#include <stdexcept>

namespace fs = std::filesystem;

namespace {

constexpr int LIGNES = 100'000;
// Nineteen columns, in the order in which ligne() gives its values. The id is left out, as the
// table numbers its rows itself.
constexpr const char* VALEURS =
    "(code, designation, famille, unite, prix, cout, quantite, stock, actif, creation,"
    " c1, c2, c3, c4, c5, c6, c7, c8, c9) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)";

Connexion vers(const fs::path& fichier) {
    return {Moteur::SQLITE, {{"database", fichier.string()}}};
}

/// The same file through the C interface alone.
class Brut {
public:
    explicit Brut(const fs::path& fichier) {
        // The flags do not include creation, so the file must already exist: lignes() opens the
        // worker and makes the tables first. NOMUTEX means that this connection must stay on one
        // thread at a time.
        verifier(sqlite3_open_v2(fichier.c_str(), &base_, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr));
        // A negative cache size is in KiB, here 32,000. FULL makes SQLite wait for the disk at its
        // critical moments, so commits are part of what is timed.
        lancer("PRAGMA synchronous = FULL; PRAGMA cache_size = -32000");
    }
    // The v2 form accepts statements that are still open and closes the base once the last one is
    // finalized.
    ~Brut() { sqlite3_close_v2(base_); }
    // A copy would close the same handle twice.
    Brut(const Brut&) = delete;
    Brut& operator=(const Brut&) = delete;

    // The caller owns the statement and must finalize it.
    sqlite3_stmt* preparer(const char* sql) {
        sqlite3_stmt* instruction = nullptr;
        verifier(sqlite3_prepare_v2(base_, sql, -1, &instruction, nullptr));
        return instruction;
    }
    void lancer(const char* sql) { verifier(sqlite3_exec(base_, sql, nullptr, nullptr, nullptr)); }

private:
    // Only for calls that return zero on success. The result of sqlite3_step must not come here,
    // since a row or a normal end is not zero either.
    void verifier(int code) {
        if (code) throw std::runtime_error(sqlite3_errmsg(base_));
    }
    sqlite3* base_ = nullptr;
};

/// Copies every value of the rows out and keeps it.
struct Copie {
    std::vector<std::int64_t> entiers;
    std::vector<double> reels;
    std::vector<std::string> textes;

    // Reads whatever rows are left, then resets the statement so that it can be bound and run
    // again. NULL has no case in the switch and adds nothing to the vectors.
    void lire(sqlite3_stmt* instruction) {
        while (sqlite3_step(instruction) == SQLITE_ROW)
            for (int i = 0; i < sqlite3_column_count(instruction); ++i) switch (sqlite3_column_type(instruction, i)) {
                    case SQLITE_INTEGER: entiers.push_back(sqlite3_column_int64(instruction, i)); break;
                    case SQLITE_FLOAT: reels.push_back(sqlite3_column_double(instruction, i)); break;
                    case SQLITE_TEXT:
                        textes.emplace_back(reinterpret_cast<const char*>(sqlite3_column_text(instruction, i)),
                                            static_cast<std::size_t>(sqlite3_column_bytes(instruction, i)));
                }
        garder(*this);
        sqlite3_reset(instruction);
    }
    // Clearing keeps the memory of the vectors, so a Copie used again for one row after another
    // seldom has to allocate for them.
    void vider() {
        entiers.clear();
        reels.clear();
        textes.clear();
    }
};

// Values repeat in cycles of different lengths. Row 401 has a price of 25.5, a cost of 12.75, a
// quantity of 2 and a stock of 41. The null, the empty text and the mixed types of the last
// columns make the row exercise each kind of value.
Params ligne(int i) {
    const double prix = 25.5 * (i % 400);
    const std::string rang = std::to_string(i);
    return {"ART-" + rang,
            "Désignation de l'article " + rang,
            "FAM-12",
            "PCS",
            prix,
            prix / 2,
            i % 7,
            i % 90,
            1,
            "2024-03-05 14:07:00",
            "a",
            1,
            2,
            nullptr,
            "",
            3.5,
            "DEPOT-PRINCIPAL",
            i,
            "b"};
}

void donner(sqlite3_stmt* instruction, const Params& valeurs) {
    int i = 0;
    for (const Value& v : valeurs) {
        // SQLite numbers its parameters from 1.
        ++i;
        // SQLITE_STATIC means that SQLite does not copy the text, so the values must stay alive
        // and unchanged until the statement has run. Here they belong to donnees, which outlives
        // the loop. A value that is neither text, integer nor real is bound as NULL.
        if (v.est_texte())
            sqlite3_bind_text(instruction, i, v.vue().data(), static_cast<int>(v.vue().size()), SQLITE_STATIC);
        else if (v.est_entier())
            sqlite3_bind_int64(instruction, i, v.entier());
        else if (v.est_reel())
            sqlite3_bind_double(instruction, i, v.reel());
        else
            sqlite3_bind_null(instruction, i);
    }
}

/// Rows of twenty columns, written and read by the worker and by the engine alone.
void lignes(const fs::path& fichier) {
    DatabaseWorker db(Moteur::SQLITE, vers(fichier).params);
    for (const char* table : {"du_poste", "brute"})
        db.execute(
            std::string("CREATE TABLE ") + table +
            " (id INTEGER PRIMARY KEY AUTOINCREMENT, code TEXT, designation TEXT, famille TEXT, unite TEXT, prix REAL, cout REAL,"
            " quantite REAL, stock REAL, actif INTEGER, creation TEXT, c1, c2, c3, c4, c5, c6, c7, c8, c9)");
    std::vector<Params> donnees;
    // Built before the clock starts, so that making the rows is not counted as writing them.
    for (int i = 0; i < LIGNES; ++i) donnees.push_back(ligne(i));

    Brut brut(fichier);
    // Both sides do the same work in one transaction: empty their table, then insert the 100,000
    // rows. Emptying it first lets a pass be repeated without the table growing.
    const auto [insertion, insertion_brute] = durees(
        [&] {
            db.bloc([&] {
                db.execute("DELETE FROM du_poste");
                db.execute_many(std::string("INSERT INTO du_poste ") + VALEURS, donnees);
            });
        },
        [&] {
            // IMMEDIATE takes the write lock at once instead of at the first write.
            brut.lancer("BEGIN IMMEDIATE; DELETE FROM brute");
            // Prepared once and reset after each row, so the SQL is parsed a single time for the
            // whole batch.
            sqlite3_stmt* instruction = brut.preparer((std::string("INSERT INTO brute ") + VALEURS).c_str());
            for (const Params& valeurs : donnees) {
                donner(instruction, valeurs);
                sqlite3_step(instruction);
                sqlite3_reset(instruction);
            }
            sqlite3_finalize(instruction);
            brut.lancer("COMMIT");
        });
    // The last argument is the worker's time over the engine's: 1.2 would mean that the worker
    // takes 20% longer.
    figure("insertion_100000", insertion * 1000, "ms", insertion / insertion_brute);

    // Both sides read du_poste, so they go through the same rows of the same table.
    const auto [lecture, lecture_brute] = durees([&] { garder(db.fetch_all("SELECT * FROM du_poste")); },
                                                 [&] {
                                                     Copie copie;
                                                     sqlite3_stmt* instruction = brut.preparer("SELECT * FROM du_poste");
                                                     copie.lire(instruction);
                                                     sqlite3_finalize(instruction);
                                                 });
    figure("lecture_100000", lecture * 1000, "ms", lecture / lecture_brute);

    constexpr int FOIS = 10'000;
    // Prepared outside the timing and bound anew for each key.
    sqlite3_stmt* par_cle = brut.preparer("SELECT * FROM du_poste WHERE id = ?");
    // AUTOINCREMENT does not reuse the ids of deleted rows. After a second insertion pass the
    // first id would be 100001, so it is looked up and not taken to be 1.
    const std::int64_t premier = db.fetch_scalar("SELECT MIN(id) FROM du_poste").entier();
    const auto [cle, cle_brute] = durees(
        [&] {
            // Steps through every seventh row: premier, premier + 7, premier + 14. The last offset
            // is 69,993, which stays inside the 100,000 rows.
            for (int i = 0; i < FOIS; ++i)
                garder(db.fetch_one("SELECT * FROM du_poste WHERE id = ?", {premier + i * 7 % LIGNES}));
        },
        [&] {
            Copie copie;
            for (int i = 0; i < FOIS; ++i) {
                sqlite3_bind_int64(par_cle, 1, premier + i * 7 % LIGNES);
                // Without this the copy would pile up the rows of all the keys read so far.
                copie.vider();
                copie.lire(par_cle);
                garder(copie);
            }
        });
    sqlite3_finalize(par_cle);
    // From seconds for 10,000 reads to microseconds for one: 0.05 s in all gives 5 us.
    figure("lecture_cle", cle / FOIS * 1e6, "us", cle / cle_brute);
}

/// What the program does with a company's base when it starts.
double ouvrir(const fs::path& fichier) {
    // The worker lives inside the timed function, so each pass opens the base anew and closes it.
    return duree([&] {
        DatabaseWorker db(Moteur::SQLITE, vers(fichier).params);
        appliquer_schema(db);
    });
}

/// The slowest of these pages, as a list screen asks for them.
double pages(DatabaseWorker& db, const std::vector<std::pair<const ModelDef*, modeles::Recherche>>& listes) {
    double pire = 0;
    for (const auto& [def, recherche] : listes) {
        // Asks for 50 rows from the first one on. Each time goes to stderr with its table and
        // text, so the list behind the slowest figure can be found.
        const double passe = duree([&] { garder(modeles::search(db, *def, recherche, {50, 0})); });
        std::fprintf(stderr, "%6.1f ms  %s « %s »\n", passe * 1000, def->table.c_str(), recherche.texte.c_str());
        pire = std::max(pire, passe);
    }
    return pire;
}

}  // namespace

int main() {
    const auto dossier = fs::temp_directory_path() / "vernalis-mesure";
    // The folder has a fixed name, so what a stopped run left there is removed before new bases
    // are made.
    fs::remove_all(dossier);
    fs::create_directories(dossier);
    lignes(dossier / "lignes.db");

    const auto neuve = dossier / "societe.db";
    figure("creation", duree([&] { creer_base(vers(neuve)); }) * 1000, "ms");
    // Needs the base that the creation above has just made.
    figure("ouverture", ouvrir(neuve) * 1000, "ms");

    // 1,000,000 documents, 3,000,000 lines.
    const auto grande = grande_base::chemin();
    figure("ouverture_grande", ouvrir(grande) * 1000, "ms");
    DatabaseWorker db(Moteur::SQLITE, vers(grande).params);
    const modeles::Recherche factures = {.criteres{{"type_document", "FACTURE_VENTE"}, {"archive", 0}}};
    figure("premiere_page", pages(db, {{&ENTETES_DOCUMENTS, factures}, {&LIGNES_DOCUMENTS, {}}, {&MOUVEMENTS_STOCK, {}}}) * 1000,
           "ms");

    const auto facture =
        db.fetch_one("SELECT numero, tiers_nom FROM entetes_documents WHERE type_document = 'FACTURE_VENTE' ORDER BY id DESC");
    const auto article = db.fetch_one("SELECT code, designation FROM articles WHERE id = 25000");
    std::vector<std::pair<const ModelDef*, modeles::Recherche>> recherches;
    // The number is searched whole and without its first nine characters, as someone would type
    // only its end. It must have at least nine characters, or substr throws.
    for (const auto& numero : {facture->texte("numero"), facture->texte("numero").substr(9)})
        for (const auto* def : {&ENTETES_DOCUMENTS, &LIGNES_DOCUMENTS, &MOUVEMENTS_STOCK, &REGLEMENTS})
            recherches.push_back({def, {.texte = numero}});
    // With the numbers above and the goods below, 26 searches are made: 2 texts in 4 tables, 2 in
    // 3 and 3 in 4. The figure is the slowest of them.
    for (const auto& nom : {facture->texte("tiers_nom"), std::string("moussavou")})
        for (const auto* def : {&ENTETES_DOCUMENTS, &REGLEMENTS, &CLIENTS}) recherches.push_back({def, {.texte = nom}});
    for (const auto& bien : {article->texte("code"), article->texte("designation"), std::string("ciment")})
        for (const auto* def : {&LIGNES_DOCUMENTS, &MOUVEMENTS_STOCK, &ARTICLES, &STOCK_ARTICLES})
            recherches.push_back({def, {.texte = bien}});
    figure("recherche", pages(db, recherches) * 1000, "ms");
    fs::remove_all(dossier);
}

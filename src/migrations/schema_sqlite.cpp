// The schema on SQLite, whose words `data/sqlite` speaks.

#include "base/textes.h"
#include "db/acte_libre.h"
#include "migrations/application_schema.h"

#include <atomic>
#include <utility>

namespace {

/// An update brings each index of texts back into one piece, which `regrouper_textes` does later.
std::atomic<bool> en_morceaux = false;

class ApplicationSqlite : public ApplicationSchema {
public:
    using ApplicationSchema::ApplicationSchema;

private:
    const char* sql_catalogue() const override {
        // Who asks an index of texts for its columns has it read from all over the file.
        return R"(
SELECT type || ' ' || name AS objet, sql AS texte FROM sqlite_master WHERE name NOT LIKE 'sqlite_%'
UNION ALL
SELECT 'colonne ' || m.name || '.' || c.name, '' FROM sqlite_master m JOIN pragma_table_info(m.name) c
WHERE m.type = 'table' AND m.sql NOT LIKE 'CREATE VIRTUAL%')";
    }
    std::string traduire(const std::string& instruction) const override { return instruction; }

    void creer_tables(Catalogue present) override {
        db_.bloc([&] {
            // Permissions once were four flags a row; these are not carried over.
            if (present.objets.contains("table permissions") && !present.objets.contains("colonne permissions.permission")) {
                db_.execute("DROP TABLE permissions");
                present.objets.erase("table permissions");
            }
            ApplicationSchema::creer_tables(present);
        });
    }
    void creer_table(const std::string&, const std::string& instruction) override { db_.execute(instruction); }

    void ajouter_colonne(const Catalogue& present, const std::string& table, Colonne c) override {
        if (!c.defaut.starts_with('(') || !c.reference.empty()) return ApplicationSchema::ajouter_colonne(present, table, c);
        // It adds none that it has to compute: the text of the table is given it afterwards.
        constexpr const char* A_CALCULER = "'a_calculer'";
        const std::string calcul = std::exchange(c.defaut, A_CALCULER);
        c.obligatoire = false;
        db_.execute("ALTER TABLE " + table + " ADD COLUMN " + c.nom + " " + c.definition());
        db_.execute("PRAGMA writable_schema = ON");
        db_.execute("UPDATE sqlite_master SET sql = REPLACE(sql, ?, ?) WHERE type = 'table' AND name = ?",
                    {A_CALCULER, calcul, table});
        db_.execute("PRAGMA writable_schema = RESET");
    }

    void remplacer_vues_et_triggers(bool complet) override {
        db_.bloc([&] { db_.executescript(vues_); });
        db_.bloc([&] {
            db_.executescript(triggers_);
            if (complet)
                retirer_anciens_triggers(
                    "SELECT name AS nom FROM sqlite_master WHERE type = 'trigger' AND UPPER(sql) LIKE '% AFTER %'"
                    " AND tbl_name IN ('lignes_documents', 'entetes_documents', 'mouvements_stock') AND name NOT LIKE 'texte_%'");
        });
    }

    void semer() override { db_.executescript(seed_); }

    std::map<std::string, std::string> index_presents() override {
        std::map<std::string, std::string> index;
        for (const Row& i : db_.fetch_all("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL"))
            index.emplace(i.texte("name"), i.texte("sql"));
        return index;
    }
    std::string decrire_index(const std::string& instruction) const override {
        return remplacer(instruction, "IF NOT EXISTS ", "");
    }
    void refaire_index(const Creation& index, const std::string& instruction) override {
        db_.bloc([&] {
            db_.execute("DROP INDEX " + index.nom);
            db_.execute(decrire_index(instruction));
        });
    }

    /// An index of the columns that it names in a table, kept by triggers.
    void creer_textes(const Catalogue&, const Creation& index, const std::string& instruction) override {
        const auto presents =
            db_.fetch_all("SELECT sql FROM sqlite_master WHERE name = ? OR (type = 'trigger' AND name LIKE ?) ORDER BY type",
                          {index.nom, index.nom + "_%"});
        const std::string commander = "INSERT INTO " + index.nom + " (" + index.nom;
        if (presents.size() == 4 && presents.front().texte("sql") == instruction) {
            en_morceaux = true;
            return;
        }
        db_.bloc([&] {
            refaire_textes(index, instruction);
            db_.execute(commander + ", rank) VALUES ('automerge', 8)");  // fewer, longer merges
            db_.execute(commander + ") VALUES ('rebuild')");
        });
        // In one piece: each search reads all pieces, and each document saved would go on joining them.
        tenter(commander + ") VALUES ('optimize')");
    }

    void refaire_textes(const Creation& index, const std::string& instruction) {
        db_.execute("DROP TABLE IF EXISTS " + index.nom);
        db_.execute(instruction);
        std::vector<std::string> colonnes, avant, apres, changees;
        for (const auto& c : db_.fetch_all("SELECT name AS nom FROM pragma_table_info(?)", {index.nom})) {
            const std::string nom = c.texte("nom");
            colonnes.push_back(nom);
            avant.push_back("OLD." + nom);
            apres.push_back("NEW." + nom);
            changees.push_back("OLD." + nom + " IS NOT NEW." + nom);
        }
        const std::string liste = joindre(colonnes, ", ");
        const std::string ajouter =
            "INSERT INTO " + index.nom + " (rowid, " + liste + ") VALUES (NEW.id, " + joindre(apres, ", ") + "); ";
        const std::string retirer = "INSERT INTO " + index.nom + " (" + index.nom + ", rowid, " + liste +
                                    ") VALUES ('delete', OLD.id, " + joindre(avant, ", ") + "); ";
        for (const auto& [nom, quand, actes] :
             {std::tuple{"_ins", " AFTER INSERT ON " + index.table, ajouter},
              {"_del", " AFTER DELETE ON " + index.table, retirer},
              {"_upd", " AFTER UPDATE OF " + liste + " ON " + index.table + " WHEN " + joindre(changees, " OR "),
               retirer + ajouter}}) {
            db_.execute("DROP TRIGGER IF EXISTS " + index.nom + nom);
            db_.execute("CREATE TRIGGER " + index.nom + nom + quand + " BEGIN " + actes + "END");
        }
    }
};

}  // namespace

void regrouper_textes(DatabaseWorker& db, const std::function<bool()>& continuer) {
    if (!db.est_sqlite()) return;
    constexpr int PAGES = 100;  // a fraction of a second on an old disk: whoever sells writes in between
    const auto ecrites = [&] { return db.fetch_scalar("SELECT total_changes()").entier(); };
    const bool tous = en_morceaux.exchange(false);
    for (const Row& index :
         db.fetch_all("SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE 'CREATE VIRTUAL TABLE texte_%'")) {
        const std::string nom = index.texte("name");
        std::int64_t avant;
        int pages = tous ? -PAGES : PAGES;  // less than 0 begins to join them all, more goes on with it, or joins the many alone
        do {
            if (!continuer()) return;
            avant = ecrites();
            const ActeLibre acte;
            db.execute("INSERT INTO " + nom + " (" + nom + ", rank) VALUES ('merge', ?)", {std::exchange(pages, PAGES)});
        } while (ecrites() - avant > 1);  // one: there was nothing left to join
    }
}

std::unique_ptr<ApplicationSchema> application_sqlite(DatabaseWorker& db, const FichiersSchema& fichiers) {
    return std::make_unique<ApplicationSqlite>(db, fichiers);
}

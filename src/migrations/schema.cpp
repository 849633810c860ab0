/*
 * Chooses the files of the schema for the engine in use, has them applied, and reads and compares
 * versions. appliquer_schema finds the files and hands them to apply_full_schema, which builds the
 * application made for that engine and runs it; SQLite then gets its statistics too. Every
 * decision about versions goes through version_avant.
 */
#include "migrations/schema.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "migrations/application_schema.h"
#include "migrations/statistiques_sqlite.h"
#include "utils/journal.h"
#include "utils/langues.h"

FichiersSchema chemins_schema(Moteur moteur) {
    const auto sqlite = resource_path("data/sqlite");
    // What a server can't read from the files of SQLite, it has in a folder of its own.
    const auto propres = moteur == Moteur::FIREBIRD ? resource_path("data/firebird")
                         : moteur == Moteur::MYSQL  ? resource_path("data/mysql")
                                                    : sqlite;
    // Servers share the tables, views and first rows of SQLite, and have only their triggers and
    // indexes apart.
    return {sqlite / "1tables.sql", sqlite / "2vues.sql", propres / "3triggers.sql", sqlite / "4seed.sql",
            propres / "5index.sql"};
}

void appliquer_schema(DatabaseWorker& db) {
    const ActeLibre acte;
    const FichiersSchema fichiers = chemins_schema(db.moteur());
    if (!std::filesystem::exists(fichiers.tables))
        throw ErreurMetier(tr("Fichier de schéma introuvable :\n{tables}\n\nVérifiez votre installation.",
                              {{"tables", fichiers::en_texte(fichiers.tables)}}));
    apply_full_schema(db, fichiers);
    if (db.est_sqlite()) poser_statistiques(db);
}

void apply_full_schema(DatabaseWorker& db, const FichiersSchema& fichiers) {
    const ActeLibre acte;
    const auto application = db.est_sqlite()     ? application_sqlite(db, fichiers)
                             : db.est_firebird() ? application_firebird(db, fichiers)
                                                 : application_mysql(db, fichiers);
    application->executer();
}

void rendre_schema(DatabaseWorker& db, const std::string& version) {
    // SCHEMA_RENDABLE itself is still accepted: only what came before it is refused.
    if (version_avant(version, SCHEMA_RENDABLE))
        throw ErreurMetier(tr("La version précédente ne sait plus travailler sur cette base."));
    const ActeLibre acte;
    db.execute("UPDATE schema_version SET version = ?, empreinte = NULL WHERE id = 1", {version});
}

std::optional<std::string> version_base(DatabaseWorker& db) {
    // A base without this table makes the query fail, which gives nothing, as a null version does.
    return sans_echec("migrations.schema", std::optional<std::string>(), [&]() -> std::optional<std::string> {
        const Value version = db.fetch_scalar("SELECT version FROM schema_version WHERE id = 1");
        return version.est_null() ? std::nullopt : std::optional(version.texte());
    });
}

bool version_avant(const std::string& a, const std::string& b) {
    // Compared number by number, not as text: "0.9" comes before "0.48", since 9 < 48, and "0.48"
    // before "0.48.1".
    const auto numeros = [](const std::string& version) {
        std::vector<std::int64_t> nombres;
        for (const auto& nombre : decouper(version, ".")) nombres.push_back(Value(nombre).entier());
        return nombres;
    };
    return numeros(a) < numeros(b);
}

bool schema_plus_recent(const std::string& version) {
    return version_avant(SCHEMA_VERSION, version);
}

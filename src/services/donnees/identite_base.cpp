/*
 * Reads the company name, the date of the last document and the number of documents and tickets,
 * from a live connection or straight from an SQLite file. Both ways run the same queries and meet
 * in composer(), so a base and its backup can be compared field by field. The moment of a backup
 * comes from its file name, or from the age of the file when the name bears none, and
 * pieces_depuis() counts what was written after such a moment.
 */
#include "services/donnees/identite_base.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "db/fichier_sqlite.h"
#include "services/donnees/copie_base.h"

#include <chrono>
#include <regex>

namespace fs = std::filesystem;

namespace identite_base {

namespace {

constexpr const char *SOCIETE = "SELECT raison_sociale FROM parametres_societe ORDER BY id",
                     *CREATION = "SELECT date_creation FROM parametres_societe ORDER BY id",
                     *DERNIERES =
                         "SELECT MAX(date_creation) AS quand FROM entetes_documents UNION ALL "
                         "SELECT MAX(date_creation) FROM tickets_pos",
                     *NOMBRES = "SELECT COUNT(*) AS n FROM entetes_documents UNION ALL SELECT COUNT(*) FROM tickets_pos";

// Each list holds the first column of one query: names in order of id, then one row per table for
// the dates and for the counts.
Identite composer(const std::vector<std::string>& societe, const std::vector<std::string>& dernieres,
                  const std::vector<std::string>& nombres) {
    Identite identite{.societe = societe.empty() ? "" : std::string(rogner(societe.front()))};
    // Cut to 19 characters, texts such as "2024-03-01 10:15:00" sort in the order of time, so the
    // greatest text is the latest moment.
    for (const std::string& quand : dernieres) identite.derniere = std::max(identite.derniere, quand.substr(0, 19));
    for (const std::string& n : nombres) identite.pieces += Value(n).entier();
    return identite;
}

}  // namespace

Identite lire(DatabaseWorker& db) {
    const auto colonne = [&](const char* sql) {
        std::vector<std::string> valeurs;
        for (const Row& row : db.fetch_all(sql)) valeurs.push_back(row.valeur(0).texte());
        return valeurs;
    };
    return composer(colonne(SOCIETE), colonne(DERNIERES), colonne(NOMBRES));
}

std::string lire_nom(DatabaseWorker& db) {
    return std::string(rogner(db.fetch_scalar(SOCIETE).texte()));
}

Societe lire_societe(const Connexion& base) {
    if (base.moteur == Moteur::SQLITE) return lire_societe(copie_base::fichier(base));
    DatabaseWorker db(base.moteur, base.params);
    return {lire_nom(db), db.fetch_scalar(CREATION).texte().substr(0, 19)};
}

// A FichierSqlite::Erreur leaves from here as it is, whereas lire() on a path turns it into an
// ErreurMetier.
Societe lire_societe(const fs::path& copie) {
    FichierSqlite fichier(copie);
    const auto premiere = [&](const char* sql) {
        const auto lues = fichier.lire(sql);
        return lues.empty() ? "" : std::string(rogner(lues.front()));
    };
    return {premiere(SOCIETE), premiere(CREATION).substr(0, 19)};
}

Identite lire(const fs::path& copie) {
    try {
        FichierSqlite fichier(copie, FichierSqlite::LIRE);
        return composer(fichier.lire(SOCIETE), fichier.lire(DERNIERES), fichier.lire(NOMBRES));
    } catch (const FichierSqlite::Erreur& e) {
        throw ErreurMetier(e.expliquer());
    }
}

std::int64_t pieces_depuis(DatabaseWorker& db, const std::string& instant) {
    // Without a moment to start from, all documents and tickets count.
    if (instant.empty()) return lire(db).pieces;
    std::int64_t n = 0;
    for (const char* table : {"entetes_documents", "tickets_pos"})
        n += db.fetch_scalar(std::string("SELECT COUNT(*) FROM ") + table + " WHERE date_creation > ?", {instant}).entier();
    return n;
}

/// The moment that a file name bears; empty for none.
static std::string tampon(const fs::path& copie) {
    // Found anywhere in the name: "base_20240131_174502.db" gives "2024-01-31 17:45:02".
    static const std::regex TAMPON("(\\d{4})(\\d{2})(\\d{2})_(\\d{2})(\\d{2})(\\d{2})");
    const std::string nom = fichiers::en_texte(copie.filename());
    std::smatch t;
    if (!std::regex_search(nom, t, TAMPON)) return {};
    return t.str(1) + "-" + t.str(2) + "-" + t.str(3) + " " + t.str(4) + ":" + t.str(5) + ":" + t.str(6);
}

std::string date_sauvegarde(const fs::path& copie) {
    if (std::string quand = tampon(copie); !quand.empty()) return quand;
    std::error_code absent;
    const auto ecrit = fs::last_write_time(copie, absent);
    if (absent) return {};
    // The clock of files may count from another origin than that of the system, so only the age of
    // the file is taken from it, then subtracted from the present moment.
    const auto depuis = fs::file_time_type::clock::now() - ecrit;
    return horodatage(lire_instant(maintenant()).value() - std::chrono::duration_cast<std::chrono::seconds>(depuis));
}

bool est_une_sauvegarde(const fs::path& fichier) {
    return !tampon(fichier).empty() && !copie_base::est_au_travail(fichier);
}

}  // namespace identite_base

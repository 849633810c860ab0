#include "migrations/bases.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/textes_sqlite.h"
#include "migrations/schema.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <sqlite3.h>
#include <set>

namespace fs = std::filesystem;

namespace {

constexpr std::uintmax_t PRECHAUFFAGE_MAX_OCTETS = 536'870'912;
constexpr std::size_t BLOC = 1'048'576;

/// An SQLite file that is only looked at: a DatabaseWorker would set it up as one of ours.
class FichierSqlite {
public:
    struct Erreur : std::runtime_error {
        explicit Erreur(sqlite3* base)
            : runtime_error(sqlite3_errmsg(base)),
              code(sqlite3_errcode(base)),
              systeme(sqlite3_system_errno(base)) {}
        const int code, systeme;
    };

    explicit FichierSqlite(const fs::path& chemin) {
        if (sqlite3_open_v2(fichiers::en_texte(chemin).c_str(), &base_, SQLITE_OPEN_READWRITE, nullptr)) {
            const Erreur erreur(base_);
            sqlite3_close(base_);
            throw erreur;
        }
        // A rescue starts from the journal of a damaged base: whoever only looks leaves it where it is.
        sqlite3_db_config(base_, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        textes_sqlite::installer(base_);
    }
    ~FichierSqlite() { sqlite3_close(base_); }
    FichierSqlite(const FichierSqlite&) = delete;
    FichierSqlite& operator=(const FichierSqlite&) = delete;

    /// The first column of every row; those that came within `patience`, when it is given.
    std::vector<std::string> lire(const char* sql, std::chrono::milliseconds patience = {}) {
        using Horloge = std::chrono::steady_clock;
        auto fin = Horloge::now() + patience;
        if (patience.count() > 0)
            sqlite3_progress_handler(
                base_, 10'000, [](void* limite) { return Horloge::now() > *static_cast<Horloge::time_point*>(limite) ? 1 : 0; },
                &fin);
        std::vector<std::string> valeurs;
        const auto ajouter = [](void* liste, int, char** colonnes, char**) {
            static_cast<std::vector<std::string>*>(liste)->push_back(colonnes[0] ? colonnes[0] : "");
            return 0;
        };
        const int code = sqlite3_exec(base_, sql, ajouter, &valeurs, nullptr);
        sqlite3_progress_handler(base_, 0, nullptr, nullptr);
        if (code && code != SQLITE_INTERRUPT) throw Erreur(base_);
        return valeurs;
    }

    /// A part of the file as it lies on the disk; false past its end.
    bool lire_octets(std::vector<char>& tampon, std::int64_t position) {
        sqlite3_file* fichier = nullptr;
        return sqlite3_file_control(base_, "main", SQLITE_FCNTL_FILE_POINTER, &fichier) == SQLITE_OK && fichier->pMethods &&
               fichier->pMethods->xRead(fichier, tampon.data(), static_cast<int>(tampon.size()), position) == SQLITE_OK;
    }

private:
    sqlite3* base_ = nullptr;
};

fs::path avec_suffixe(fs::path chemin, const char* suffixe) {
    return chemin += suffixe;
}

void supprimer(const fs::path& base) {
    std::error_code ignoree;
    for (const char* suffixe : {"", "-wal", "-shm"}) fs::remove(avec_suffixe(base, suffixe), ignoree);
}

/// Makes sure that nobody has the file open, this program included: leaving the WAL needs it alone. What the WAL
/// still held is in the file afterwards.
void exiger_fermee(const fs::path& chemin) {
    std::vector<std::string> mode;
    try {
        mode = FichierSqlite(chemin).lire("PRAGMA journal_mode = DELETE");
    } catch (const FichierSqlite::Erreur& e) {
        if (e.code == SQLITE_NOTADB) return;  // nothing has it open as one
    }
    if (mode != std::vector<std::string>{"delete"})
        throw ErreurMetier(tr("La base « {fichier} » est ouverte : fermez-la, ou choisissez un autre nom.",
                              {{"fichier", fichiers::en_texte(chemin)}}));
}

void creer_sqlite(const std::string& fichier) {
    if (fichier.empty()) throw ErreurMetier(tr("Aucun emplacement de fichier fourni."));
    const fs::path chemin = user_data_path(fichier);
    fs::create_directories(chemin.parent_path());

    const fs::path provisoire = avec_suffixe(chemin, ".nouvelle");
    supprimer(provisoire);
    try {
        {
            DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(provisoire)}});
            appliquer_schema(db);
        }
        if (fs::exists(chemin)) exiger_fermee(chemin);
        for (const char* suffixe : {"-wal", "-shm"}) fs::remove(avec_suffixe(chemin, suffixe));
        fs::rename(provisoire, chemin);
    } catch (...) {
        supprimer(provisoire);
        throw;
    }
}

/// Firebird 3 knows no name of more than 31 letters.
void exiger_noms_longs(DatabaseWorker& db) {
    if (db.fetch_scalar("SELECT MON$ODS_MAJOR FROM MON$DATABASE").entier() < 13)
        throw ErreurMetier(tr("Cette version de Firebird est trop ancienne : il faut Firebird 4 ou plus récent."));
}

/// The tables whose presence makes a base one of this program, those that `presentes` lacks.
std::optional<std::string> tables_manquantes(const std::set<std::string>& presentes, std::string (*ecrire)(std::string_view)) {
    std::vector<std::string> manquantes;
    for (const char* table : {"articles", "clients", "entetes_documents", "parametres_societe"})
        if (!presentes.contains(table)) manquantes.push_back(ecrire(table));
    if (manquantes.empty()) return {};
    return tr("Ce fichier ne semble pas être une base Vernalis.\nTables manquantes : {v1}", {{"v1", joindre(manquantes, ", ")}});
}

}  // namespace

std::unique_ptr<DatabaseWorker> creer_base(const Connexion& connexion) {
    const auto& [moteur, params] = connexion;
    if (moteur == Moteur::SQLITE) {
        creer_sqlite(params.texte("database"));
        return std::make_unique<DatabaseWorker>(moteur, params);
    }
    DatabaseWorker::creer_base(moteur, params);
    std::unique_ptr<DatabaseWorker> db;
    try {
        db = std::make_unique<DatabaseWorker>(moteur, params);
        if (db->est_firebird()) exiger_noms_longs(*db);
        appliquer_schema(*db);
        return db;
    } catch (...) {
        // Half a base would keep the name taken.
        db.reset();
        sans_echec("migrations.bases", [&] { DatabaseWorker::supprimer_base(moteur, params); });
        throw;
    }
}

std::string lire_debut(const fs::path& chemin, std::size_t octets) {
    try {
        std::vector<char> tampon(std::min<std::size_t>(octets, fs::file_size(chemin)));
        if (!tampon.empty()) FichierSqlite(chemin).lire_octets(tampon, 0);
        return {tampon.begin(), tampon.end()};
    } catch (const FichierSqlite::Erreur& e) {
        throw std::system_error(e.systeme, std::system_category());
    }
}

std::optional<std::string> verifier_base_sqlite(const fs::path& chemin, std::chrono::milliseconds patience) {
    if (fs::exists(chemin) && !(fichiers::modifiable(chemin) && fichiers::modifiable(fs::canonical(chemin).parent_path())))
        return tr(
            "Le fichier « {fichier} » est en lecture seule.\n\nCopiez-le dans un dossier où vous pouvez écrire, puis ouvrez "
            "la copie.",
            {{"fichier", fichiers::en_texte(chemin)}});
    std::optional<FichierSqlite> base;
    try {
        base.emplace(chemin);
    } catch (const std::exception& e) {
        return tr("Impossible d'ouvrir la base :\n{exc}", {{"exc", e.what()}});
    }
    try {
        const auto tables = base->lire("SELECT name FROM sqlite_master WHERE type = 'table'");
        if (auto motif = tables_manquantes({tables.begin(), tables.end()}, [](std::string_view nom) { return std::string(nom); }))
            return motif;
        // The full check also compares every index with its table, and takes ten times as long.
        const auto controle = base->lire("PRAGMA quick_check(1)", patience);
        if (!controle.empty() && controle.front() != "ok")
            return tr("Contrôle d'intégrité échoué :\n{v1}", {{"v1", controle.front()}});
        return {};
    } catch (const FichierSqlite::Erreur& e) {
        std::string message = tr("Impossible de vérifier la base :\n{exc}", {{"exc", e.what()}});
        if (e.code == SQLITE_CORRUPT || e.code == SQLITE_NOTADB)
            message += "\n\n" + tr("Le fichier est abîmé ou incomplet. Ouvrez plutôt sa dernière sauvegarde.");
        return message;
    }
}

std::optional<std::string> verifier_base_firebird(DatabaseWorker& db) {
    try {
        std::set<std::string> tables;
        for (const auto& table :
             db.fetch_all("SELECT TRIM(RDB$RELATION_NAME) AS name FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0"))
            tables.insert(minuscules(table.texte("name")));
        return tables_manquantes(tables, majuscules);
    } catch (const std::exception& e) {
        return tr("Impossible de vérifier la base :\n{exc}", {{"exc", e.what()}});
    }
}

std::jthread prechauffer_fichier(const DatabaseWorker& db) {
    const std::string fichier = db.conn_params().texte("database");
    if (!db.est_sqlite() || fichier.empty() || fichier == ":memory:") return {};
    const fs::path chemin = user_data_path(fichier);
    std::error_code erreur;
    const std::uintmax_t taille = fs::file_size(chemin, erreur);
    if (erreur || taille == 0 || taille > PRECHAUFFAGE_MAX_OCTETS) return {};
    return lancer_fil("prechauffage-base", [chemin](std::stop_token arret) {
        // Through SQLite: to close a plain file would drop the locks that this program has on it. Another program would
        // then take the base for abandoned and clear its journal away, with all that is written to it from there on.
        FichierSqlite base(chemin);
        std::vector<char> bloc(BLOC);
        for (std::int64_t lu = 0; !arret.stop_requested() && base.lire_octets(bloc, lu); lu += std::int64_t(BLOC)) {
        }
    });
}

#include "migrations/bases.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/fichier_sqlite.h"
#include "db/lecteurs.h"
#include "migrations/schema.h"
#include "utils/fils.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <sqlite3.h>
#include <set>

namespace fs = std::filesystem;

namespace {

constexpr std::int64_t BLOC = 1'048'576;
constexpr std::int64_t DESCRIPTION = 4 * BLOC;
/// What is read ahead fits into the memory of a small PC: of a larger file, its beginning, where articles and clients stand, and
/// what was written last.
constexpr std::int64_t PRECHAUFFAGE_MAX_OCTETS = 480 * BLOC, DEBUT = 96 * BLOC, TRANCHE = 32 * BLOC;
/// What the first screen adds up of all years: the index of what is unpaid lies all over the file.
constexpr const char* IMPAYES =
    "SELECT COUNT(*) FROM entetes_documents INDEXED BY idx_entetes_restant WHERE type_document IN ('FACTURE_VENTE',"
    " 'FACTURE_ACHAT') AND montant_restant > 0.005";

/// Reads a file in its order, into the memory of this machine, for as long as it comes quickly: over a network it would take
/// minutes, and each window would wait behind it.
class LectureDAvance {
public:
    explicit LectureDAvance(FichierSqlite& base) : base_(base) {}
    /// The next million bytes; false once it isn't worth it.
    bool lire(std::int64_t position) {
        const auto debut = std::chrono::steady_clock::now();
        if (attente_ > PATIENCE || !base_.lire_octets(bloc_, position)) return false;
        attente_ += std::chrono::steady_clock::now() - debut - PAR_BLOC;
        attente_ = std::max(attente_, std::chrono::steady_clock::duration());
        return true;
    }

private:
    static constexpr std::chrono::milliseconds PAR_BLOC{80}, PATIENCE{200};
    FichierSqlite& base_;
    std::vector<char> bloc_ = std::vector<char>(static_cast<std::size_t>(BLOC));
    std::chrono::steady_clock::duration attente_{};  // beyond what an old disk takes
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

std::string abimee(const std::string& detail) {
    return FichierSqlite::Erreur(SQLITE_CORRUPT).expliquer() + "\n\n" +
           tr("Détail pour l'assistance : {detail}", {{"detail", detail}});
}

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

static std::optional<std::string> examiner(const fs::path& chemin, FichierSqlite::Acces acces,
                                           std::chrono::milliseconds patience) {
    std::optional<FichierSqlite> base;
    try {
        base.emplace(chemin, acces);
    } catch (const std::exception& e) {
        return tr("Impossible d'ouvrir la base :\n{exc}", {{"exc", e.what()}});
    }
    try {
        // The tables are told there, page by page: a disk that turns gives them at once when they are read in their order.
        LectureDAvance avance(*base);
        for (std::int64_t i = 0; i < DESCRIPTION && avance.lire(i); i += BLOC) {
        }
        const auto tables = base->lire("SELECT name FROM sqlite_master WHERE type = 'table'");
        if (auto motif = tables_manquantes({tables.begin(), tables.end()}, [](std::string_view nom) { return std::string(nom); }))
            return motif;
        // The full check also compares every index with its table, and takes ten times as long.
        const auto controle = base->lire("PRAGMA quick_check(1)", patience);
        if (!controle.empty() && controle.front() != "ok") return abimee(controle.front());
        return {};
    } catch (const FichierSqlite::Erreur& e) {
        return tr("Impossible de vérifier la base :\n{exc}", {{"exc", e.expliquer()}});
    }
}

std::optional<std::string> verifier_base_sqlite(const fs::path& chemin, std::chrono::milliseconds patience) {
    if (fs::exists(chemin) && !(fichiers::modifiable(chemin) && fichiers::modifiable(fs::canonical(chemin).parent_path())))
        return tr(
            "Le fichier « {fichier} » est en lecture seule.\n\nCopiez-le dans un dossier où vous pouvez écrire, puis ouvrez "
            "la copie.",
            {{"fichier", fichiers::en_texte(chemin)}});
    return examiner(chemin, FichierSqlite::REGARDER, patience);
}

static std::optional<std::string> verifier_version(const std::string& version) {
    if (!schema_plus_recent(version)) return {};
    return tr("Cette sauvegarde vient d'une version plus récente du logiciel (schéma {base}, ce poste connaît {poste}).",
              {{"base", version}, {"poste", SCHEMA_VERSION}});
}

std::optional<std::string> verifier_copie_sqlite(const fs::path& chemin) {
    if (auto motif = examiner(chemin, FichierSqlite::LIRE, {})) return motif;
    const auto versions = sans_echec("migrations.bases", std::vector<std::string>(), [&] {
        return FichierSqlite(chemin, FichierSqlite::LIRE).lire("SELECT version FROM schema_version WHERE id = 1");
    });
    if (versions.empty()) return tr("Ce fichier ne dit pas de quelle version du logiciel il vient.");
    return verifier_version(versions.front());
}

std::optional<std::string> verifier_base_serveur(DatabaseWorker& db) {
    try {
        std::set<std::string> tables;
        for (const auto& table : db.fetch_all(
                 db.est_firebird() ? "SELECT TRIM(RDB$RELATION_NAME) AS name FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0"
                                   : "SELECT table_name AS name FROM information_schema.tables WHERE table_schema = DATABASE()"))
            tables.insert(minuscules(table.texte("name")));
        return tables_manquantes(tables, majuscules);
    } catch (const std::exception& e) {
        return tr("Impossible de vérifier la base :\n{exc}", {{"exc", e.what()}});
    }
}

std::optional<std::string> verifier_copie_firebird(DatabaseWorker& db) {
    if (auto motif = verifier_base_serveur(db)) return motif;
    try {
        if (db.fetch_scalar("SELECT COUNT(*) FROM utilisateurs").entier() == 0)
            return tr("Cette sauvegarde n'a que la structure d'une base : elle ne contient aucune donnée de société.");
        return verifier_version(db.fetch_scalar("SELECT version FROM schema_version WHERE id = 1").texte());
    } catch (const std::exception& e) {
        return tr("Impossible de vérifier la base :\n{exc}", {{"exc", e.what()}});
    }
}

std::jthread prechauffer_fichier(const DatabaseWorker& db) {
    const std::string fichier = db.conn_params().texte("database");
    if (!db.est_sqlite() || fichier.empty() || fichier == ":memory:") return {};
    const fs::path chemin = user_data_path(fichier);
    std::error_code erreur;
    const auto taille = static_cast<std::int64_t>(fs::file_size(chemin, erreur));
    if (erreur || taille == 0) return {};
    return lancer_fil("prechauffage-base", [chemin, taille](std::stop_token arret) {
        // Through SQLite: to close a plain file would drop the locks that this program has on it. Another program would
        // then take the base for abandoned and clear its journal away, with all that is written to it from there on.
        FichierSqlite base(chemin);
        std::optional<lecteurs::Balayage> balayage(std::in_place);
        LectureDAvance avance(base);
        bool vite = true;
        const auto lire = [&](std::int64_t de, std::int64_t a) {
            for (; de < a && !arret.stop_requested() && (vite = vite && avance.lire(de)); de += BLOC)
                balayage->laisser_passer(arret);
        };
        const std::int64_t debut = std::min(DEBUT, taille),
                           derniers = std::max(debut, taille - (PRECHAUFFAGE_MAX_OCTETS - DEBUT));
        lire(0, debut);
        // The latest first: a disk that turns reads each part in its order.
        for (std::int64_t fin = taille; fin > derniers; fin -= TRANCHE) lire(std::max(derniers, fin - TRANCHE), fin);
        balayage.reset();
        if (vite && !arret.stop_requested()) sans_echec("migrations.bases", [&] { base.lire(IMPAYES, {}, arret); });
    });
}

#include "db/fichier_sqlite.h"

#include "base/fichiers.h"
#include "db/pilote.h"
#include "db/textes_sqlite.h"
#include "utils/fils.h"
#include "utils/langues.h"

#include <sqlite3.h>
#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>

FichierSqlite::Erreur::Erreur(sqlite3* base)
    : runtime_error(sqlite3_errmsg(base)),
      code(sqlite3_errcode(base)),
      systeme(sqlite3_system_errno(base)) {}
FichierSqlite::Erreur::Erreur(int code) : runtime_error(sqlite3_errstr(code)), code(code), systeme(0) {}

bool FichierSqlite::Erreur::disque_plein() const {
    return (code & 0xFF) == SQLITE_FULL;
}

bool FichierSqlite::Erreur::occupee() const {
    return (code & 0xFF) == SQLITE_BUSY;
}

std::string FichierSqlite::Erreur::expliquer() const {
    if (disque_plein()) return disque_plein::erreur().what();
    if ((code & 0xFF) == SQLITE_CORRUPT || (code & 0xFF) == SQLITE_NOTADB)
        return tr("Le fichier est abîmé ou incomplet. Ouvrez plutôt sa dernière sauvegarde.");
    if (occupee()) return tr("La base est occupée par un autre poste. Réessayez dans un instant.");
    return what();
}

FichierSqlite::FichierSqlite(const std::filesystem::path& chemin, Acces acces) {
    const int mode = acces == LIRE    ? SQLITE_OPEN_READONLY
                     : acces == CREER ? SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE
                                      : SQLITE_OPEN_READWRITE;
    if (sqlite3_open_v2(fichiers::en_texte(chemin).c_str(), &base_, mode, nullptr)) {
        const Erreur erreur(base_);
        sqlite3_close(base_);
        throw erreur;
    }
    // A rescue starts from the journal of a damaged base: whoever only looks leaves it where it is.
    if (acces == REGARDER) sqlite3_db_config(base_, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    if (acces == ECRIRE) sqlite3_busy_timeout(base_, 20'000);
    if (acces == CREER) sqlite3_exec(base_, "PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF", nullptr, nullptr, nullptr);
    textes_sqlite::installer(base_);
}

FichierSqlite::~FichierSqlite() {
    sqlite3_close(base_);
}

std::vector<std::string> FichierSqlite::lire(const std::string& sql, std::chrono::milliseconds patience,
                                             const std::stop_token& arret) {
    if (arret.stop_requested()) return {};
    // From outside: the engine asks no progress handler while it checks a tree.
    const auto interrompre = [this] { sqlite3_interrupt(base_); };
    const std::stop_callback arrete(arret, interrompre);
    std::jthread impatient;
    if (patience.count() > 0)
        impatient = lancer_fil("patience", [=](const std::stop_token& lue) {
            std::mutex verrou;
            std::condition_variable_any fin;
            std::unique_lock tenu(verrou);
            fin.wait_for(tenu, lue, patience, [] { return false; });
            if (!lue.stop_requested()) interrompre();
        });
    std::vector<std::string> valeurs;
    const auto ajouter = [](void* liste, int, char** colonnes, char**) {
        static_cast<std::vector<std::string>*>(liste)->push_back(colonnes[0] ? colonnes[0] : "");
        return 0;
    };
    const int code = sqlite3_exec(base_, sql.c_str(), ajouter, &valeurs, nullptr);
    if (code && code != SQLITE_INTERRUPT) throw Erreur(base_);
    return valeurs;
}

bool FichierSqlite::lire_octets(std::vector<char>& tampon, std::int64_t position) {
    sqlite3_file* fichier = nullptr;
    return sqlite3_file_control(base_, "main", SQLITE_FCNTL_FILE_POINTER, &fichier) == SQLITE_OK && fichier->pMethods &&
           fichier->pMethods->xRead(fichier, tampon.data(), static_cast<int>(tampon.size()), position) == SQLITE_OK;
}

bool FichierSqlite::reprendre(FichierSqlite& autre, const std::stop_token& arret) {
    constexpr int PAGES = 4096;
    // Without a reading that lasts, each write of another program would start the copy again.
    autre.lire("BEGIN; SELECT COUNT(*) FROM sqlite_master");
    sqlite3_backup* copie = sqlite3_backup_init(base_, "main", autre.base_, "main");
    if (!copie) throw Erreur(base_);
    int code = SQLITE_OK;
    while (code == SQLITE_OK && !arret.stop_requested()) code = sqlite3_backup_step(copie, PAGES);
    sqlite3_backup_finish(copie);
    if (code != SQLITE_OK && code != SQLITE_DONE) throw Erreur(code);
    autre.lire("COMMIT");
    return code == SQLITE_DONE;
}

std::string citer_sqlite(std::string_view texte) {
    std::string cite = "'";
    for (const char c : texte) cite.append(c == '\'' ? 2 : 1, c);
    return cite + "'";
}

/*
 * Drives one SQLite connection, which is opened and tuned here and closed with its owner. A
 * prepared statement goes through rounds of run, read and finish; the run already takes the first
 * step, so the first read finds its row waiting. Engine errors that are not passed over become the
 * program's own in one place, from the code and message the connection holds. Writes check that
 * the file still lies at its path, at the start of a block or, outside one, at each writing
 * statement. The connection has no engine mutex: interruption aside, two threads must not use it
 * at once.
 */
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/lecteurs.h"
#include "db/pilote.h"
#include "db/textes_sqlite.h"
#include "utils/langues.h"

#include <sqlite3.h>
#include <algorithm>
#include <chrono>
#include <memory>
#include <random>
#include <thread>
#include <utility>

namespace {

// The full code is tried first, then its low byte, which holds the general family. A busy
// snapshot, 517, matches no case above, but 517 & 0xFF is 5, SQLITE_BUSY. A NOT NULL failure,
// 1299, matches neither switch and ends as AUTRE.
ErreurBase::Genre classer(int code, std::string_view texte) {
    switch (code) {
        case SQLITE_CONSTRAINT_UNIQUE:
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID: return ErreurBase::DOUBLON;
        case SQLITE_CONSTRAINT_FOREIGNKEY: return ErreurBase::REFERENCE;
        // ON DELETE RESTRICT is a trigger of the engine's own.
        case SQLITE_CONSTRAINT_TRIGGER:
            // RAISE in a trigger of the schema gives the same code with a message of its own, so
            // only the engine's exact wording tells the two apart.
            return texte == "FOREIGN KEY constraint failed" ? ErreurBase::REFERENCE : ErreurBase::REFUSEE;
        case SQLITE_CONSTRAINT_CHECK: return ErreurBase::REFUSEE;
    }
    switch (code & 0xFF) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED: return ErreurBase::OCCUPEE;
        case SQLITE_CANTOPEN:
        case SQLITE_NOTADB: return ErreurBase::CONNEXION;
        default: return ErreurBase::AUTRE;
    }
}

[[noreturn]] void echouer(sqlite3* base) {
    // Copied at once: the engine owns this text and may overwrite it at the next call on the
    // connection.
    const std::string texte = sqlite3_errmsg(base);
    const int code = sqlite3_extended_errcode(base);
    if ((code & 0xFF) == SQLITE_FULL) throw disque_plein::erreur();
    if ((code & 0xFF) == SQLITE_READONLY) throw lecture_seule();
    const auto genre = classer(code, texte);
    throw ErreurBase(genre, genre == ErreurBase::OCCUPEE ? en_clair(genre, texte) : texte, {code});
}

/// Another file, or none, lies where the base was: what is written to it from here on would be lost. The journal beside it
/// would be played into the new file by the next opening: all that it holds goes back to the old one.
void exiger_en_place(sqlite3* base) {
    int deplacee = 0;
    // When the engine cannot answer, the file counts as in place.
    if (sqlite3_file_control(base, "main", SQLITE_FCNTL_HAS_MOVED, &deplacee) != SQLITE_OK || !deplacee) return;
    sqlite3_exec(base, "PRAGMA wal_checkpoint(TRUNCATE)", nullptr, nullptr, nullptr);
    throw ErreurBase(
        ErreurBase::REFUSEE,
        tr("Le fichier de la base a été déplacé, supprimé ou remplacé pendant que le logiciel y travaillait : plus rien "
           "ne s'y enregistre.\n\nFichier : {base}\n\nFermez le logiciel sur tous les postes, remettez le bon fichier à "
           "cette place, puis ouvrez de nouveau.",
           {{"base", sqlite3_db_filename(base, "main")}}));
}

class InstructionSqlite : public Instruction {
public:
    InstructionSqlite(sqlite3* base, const std::string& sql) : base_(base) {
        // The length counts the closing zero, which spares the engine a copy of the text.
        if (sqlite3_prepare_v3(base, sql.c_str(), static_cast<int>(sql.size() + 1), SQLITE_PREPARE_PERSISTENT, &stmt_, nullptr))
            echouer(base);
        // A text that is blank or only a comment compiles without error, yet gives no statement.
        if (!stmt_) throw ErreurBase(ErreurBase::AUTRE, "Instruction vide");
        // Asked of the engine, not read from the first word: a WITH that ends in an INSERT writes
        // too.
        ecrit_ = !sqlite3_stmt_readonly(stmt_);
        nommer_colonnes();
    }
    ~InstructionSqlite() override { sqlite3_finalize(stmt_); }

    // Takes the first step at once, so a write that returns no rows is complete here and its
    // errors surface here. The caller keeps `params` alive until `finir`, which must also come
    // before values are bound again: the engine refuses them on a statement that was stepped and
    // not reset.
    void executer(const Params& params) override {
        const int attendus = sqlite3_bind_parameter_count(stmt_);
        if (static_cast<std::size_t>(attendus) != params.size())
            refuser_params(params.size(), static_cast<std::size_t>(attendus));
        for (int i = 0; i < attendus; ++i) donner(i + 1, params[static_cast<std::size_t>(i)]);
        // `envoyer` makes this check when it begins a block; a write outside a transaction has to
        // make it for itself.
        if (ecrit_ && sqlite3_get_autocommit(base_)) exiger_en_place(base_);
        avant_ = sqlite3_total_changes(base_);
        lue_ = false;
        avancer();
        // The engine prepares a statement again when the tables changed: "*" may now mean other columns.
        if (sqlite3_stmt_status(stmt_, SQLITE_STMTSTATUS_REPREPARE, 1)) nommer_colonnes();
    }

    // Appends one row to `valeurs`. With two rows, the first call takes the one `executer`
    // reached, the second steps to the next, the third steps to the end and returns false. After
    // false, do not call again before a new run: another step would start the statement over.
    bool lire(std::vector<Value>& valeurs) override {
        if (std::exchange(lue_, true)) avancer();
        if (etat_ != SQLITE_ROW) return false;
        for (int i = 0; i < nb_colonnes_; ++i) {
            switch (sqlite3_column_type(stmt_, i)) {
                case SQLITE_INTEGER: valeurs.emplace_back(sqlite3_column_int64(stmt_, i)); break;
                case SQLITE_FLOAT: valeurs.emplace_back(sqlite3_column_double(stmt_, i)); break;
                case SQLITE_TEXT: {
                    const auto* texte = reinterpret_cast<const char*>(sqlite3_column_text(stmt_, i));
                    // The length is asked for after the text, since it counts the form the text
                    // was last converted to. It also keeps zeros inside the text.
                    valeurs.emplace_back(std::string_view(texte, static_cast<std::size_t>(sqlite3_column_bytes(stmt_, i))));
                    break;
                }
                case SQLITE_BLOB: {
                    const auto* octets = static_cast<const unsigned char*>(sqlite3_column_blob(stmt_, i));
                    // An empty blob comes back as a null pointer with length 0, which makes an
                    // empty range.
                    valeurs.emplace_back(Octets(octets, octets + sqlite3_column_bytes(stmt_, i)));
                    break;
                }
                default: valeurs.emplace_back();
            }
        }
        return true;
    }

    // The engine's count stays at the last INSERT, UPDATE or DELETE, so it alone would credit a
    // later statement with old changes. If an UPDATE of 3 rows takes the total from 10 to 13, this
    // gives 3; a SELECT run next starts and ends at 13 and gives 0.
    std::int64_t modifiees() override { return sqlite3_total_changes(base_) == avant_ ? 0 : sqlite3_changes(base_); }

    void finir() override {
        while (ecrit_ && etat_ == SQLITE_ROW) avancer();  // RETURNING: the write ends with its last row
        // A read may be dropped before its last row. The reset ends it and, outside a transaction,
        // gives up its view of the base, which could keep the journal from being emptied.
        sqlite3_reset(stmt_);
    }

private:
    // Builds a new list instead of changing the old one: whoever still shares the former list
    // keeps the names that go with it.
    void nommer_colonnes() {
        nb_colonnes_ = sqlite3_column_count(stmt_);
        std::vector<std::string> noms;
        for (int i = 0; i < nb_colonnes_; ++i) noms.push_back(minuscules(sqlite3_column_name(stmt_, i)));
        colonnes_ = std::make_shared<Colonnes>(std::move(noms));
    }

    void avancer() {
        etat_ = sqlite3_step(stmt_);
        if (etat_ != SQLITE_ROW && etat_ != SQLITE_DONE) echouer(base_);
    }

    /// Texts are not copied: they outlive the run.
    void donner(int i, const Value& valeur) {
        int code = SQLITE_OK;
        if (valeur.est_texte())
            code = sqlite3_bind_text(stmt_, i, valeur.vue().data(), static_cast<int>(valeur.vue().size()), SQLITE_STATIC);
        else if (valeur.est_entier())
            code = sqlite3_bind_int64(stmt_, i, valeur.entier());
        else if (valeur.est_reel())
            code = sqlite3_bind_double(stmt_, i, valeur.reel());
        else if (valeur.est_octets()) {
            const Octets octets = valeur.octets();
            // An empty vector may have a null pointer, which the engine would store as NULL, so an
            // empty blob gets a real address. The engine takes its own copy because `octets` dies
            // with this branch.
            code = sqlite3_bind_blob64(stmt_, i, octets.empty() ? "" : static_cast<const void*>(octets.data()), octets.size(),
                                       SQLITE_TRANSIENT);
        } else
            code = sqlite3_bind_null(stmt_, i);
        if (code) echouer(base_);
    }

    // Borrowed: the driver closes it, after its statements are gone.
    sqlite3* base_;
    sqlite3_stmt* stmt_ = nullptr;
    int nb_colonnes_ = 0, etat_ = SQLITE_DONE, avant_ = 0;
    bool ecrit_ = false, lue_ = false;
};

class PiloteSqlite : public Pilote {
    /// A sale must outlive a power cut, not only the end of the process.
    static constexpr const char* SUR_LE_DISQUE = "PRAGMA synchronous = FULL";
    static constexpr int ENTRE_DEUX = 500;  // steps of a statement: some rows

public:
    explicit PiloteSqlite(const Row& params) {
        // Else every allocation of every connection waits for one lock, to be counted.
        static const int sans_compte = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
        // The engine accepts this setting only before it starts, hence ahead of the opening below
        // and once for all connections.
        static_cast<void>(sans_compte);
        const std::string fichier = params.texte("database", ":memory:");
        if (fichier != ":memory:") rendre_ecrivables(fichiers::en_chemin(chemin(fichier)));
        // The worker's lock serves instead of the engine's own.
        const int code = sqlite3_open_v2(fichier == ":memory:" ? fichier.c_str() : chemin(fichier).c_str(), &base_,
                                         SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
        try {
            if (code) echouer(base_);
            sqlite3_extended_result_codes(base_, 1);
            sqlite3_busy_handler(base_, attendre, this);
            sqlite3_progress_handler(base_, ENTRE_DEUX, ceder, base_);
            if (!textes_sqlite::installer(base_)) echouer(base_);
            lancer("PRAGMA journal_mode = WAL");
            lancer(SUR_LE_DISQUE);
            // Documents change the same pages again and again: 16 MB of them go into the file together.
            lancer(
                "PRAGMA wal_autocheckpoint = 4000; PRAGMA cache_size = -64000; PRAGMA temp_store = MEMORY;"
                "PRAGMA foreign_keys = ON");
        } catch (...) {
            // The destructor does not run when a constructor throws, and a failed opening can
            // still leave a handle to close.
            sqlite3_close(base_);
            throw;
        }
    }

    // The engine refuses to close a connection that still has statements, so none may be left at
    // the last line.
    ~PiloteSqlite() override {
        oublier();
        annuler();
        sqlite3_close(base_);
    }

    // The copy adds the closing zero that the engine needs and a view may lack.
    void executer_script(std::string_view texte) override { lancer(std::string(texte).c_str()); }
    Value derniere_cle() override { return sqlite3_last_insert_rowid(base_); }

    // Only the bounds of the block are handled here; the deferred writes and read are not touched.
    // A COMMIT that fails throws and may leave the block open, for `annuler` to undo.
    void envoyer(std::vector<EcritureDifferee>&, bool commence, bool valide, LectureDifferee*) override {
        if (commence) {
            exiger_en_place(base_);
            // A block writes: taking the lock at once, it waits for another station instead of failing half-way.
            lancer("BEGIN IMMEDIATE");
        }
        if (valide) lancer("COMMIT");
    }
    void annuler() noexcept override {
        // After some errors, such as a full disk, the engine may have rolled back by itself; a
        // ROLLBACK would then fail.
        if (en_transaction()) sqlite3_exec(base_, "ROLLBACK", nullptr, nullptr, nullptr);
    }
    bool en_transaction() const override { return !sqlite3_get_autocommit(base_); }
    void interrompre() noexcept override { sqlite3_interrupt(base_); }
    // Hands back the former patience, so that the caller can restore it.
    int patienter(int ms) override { return std::exchange(patience_, ms); }
    bool durer(bool aussitot) override {
        const bool avant = dure_;
        if (aussitot != dure_ && !en_transaction() &&
            !sqlite3_exec(base_, aussitot ? SUR_LE_DISQUE : "PRAGMA synchronous = NORMAL", nullptr, nullptr, nullptr))
            dure_ = aussitot;
        return avant;
    }

    std::string today_expr() const override { return "date('now', 'localtime')"; }
    std::string now_expr() const override { return "datetime('now', 'localtime')"; }
    std::string days_diff_expr(std::string_view a, std::string_view b) const override {
        // Times are cut off first, so calendar days are counted: 1 a.m. against 11 p.m. the
        // evening before gives 1, where the raw difference, about 0.08, would be cut to 0.
        return "CAST(julianday(date(" + std::string(a) + ")) - julianday(date(" + std::string(b) + ")) AS INTEGER)";
    }
    std::string like_expr(std::string_view colonne, Jokers jokers) const override {
        return "semblable(" + std::string(colonne) + (jokers == Jokers::ECHAPPES ? ", ?, '!')" : ", ?)");
    }

    const char* ordre_humain() const override { return " COLLATE humain"; }

    std::string sql_insert(std::string_view table, const Row& data, std::string_view cle, bool remplacer) const override {
        std::string sql = Pilote::sql_insert(table, data, cle, remplacer);
        if (!remplacer) return sql;
        // Not the engine's REPLACE, which deletes the row first, and with it whatever refers to it.
        sql.append(" ON CONFLICT (").append(cle).append(") DO UPDATE SET ");
        // For columns id and nom with the key id, this ends in "id = excluded.id, nom =
        // excluded.nom". `excluded` is the row that could not go in, so no further values are
        // bound, and columns absent from `data` keep what they had. The key needs a unique
        // constraint.
        for (std::size_t i = 0; i < data.size(); ++i)
            sql.append(i ? ", " : "").append(data.nom(i)).append(" = excluded.").append(data.nom(i));
        return sql;
    }

    const char* sql_existe(Objet objet) const override {
        switch (objet) {
            case Objet::TABLE: return "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?";
            case Objet::INDEX: return "SELECT 1 FROM sqlite_master WHERE type = 'index' AND name = ?";
            // Other kinds still take the one name, and a name that is not null finds no row: the
            // object counts as absent.
            default: return "SELECT 1 WHERE ? IS NULL";
        }
    }
    std::string sql_colonnes() const override {
        // VARCHAR(40) counts as not numeric, DECIMAL(10,2) as numeric, and a column without a
        // declared type as not numeric.
        return "SELECT name AS nom, \"notnull\" AS obligatoire, type <> '' AND type NOT LIKE '%CHAR%' AND type NOT LIKE '%TEXT%'"
               " AND type NOT LIKE '%BLOB%' AS numerique, 0 AS humaine FROM pragma_table_info(?)";
    }

protected:
    std::unique_ptr<Instruction> preparer(const std::string& sql) override {
        return std::make_unique<InstructionSqlite>(base_, sql);
    }

private:
    /// Who waits for the file only looks now and then whether it is free. He does it often, and at moments of his own: where many
    /// write, the engine's own pauses leave some without a turn.
    static int attendre(void* pilote, int fois) {
        auto& moi = *static_cast<PiloteSqlite*>(pilote);
        const auto maintenant = std::chrono::steady_clock::now();
        if (fois == 0) moi.attend_depuis_ = maintenant;
        // The engine counts `fois` from 0 for each new wait. Returning 0 gives up, and the
        // statement fails as busy; a patience of 0 does so at the first call.
        if (maintenant - moi.attend_depuis_ >= std::chrono::milliseconds(moi.patience_)) return 0;
        std::this_thread::sleep_for(std::chrono::microseconds(std::uniform_int_distribution(500, 5000)(moi.hasard_)));
        return 1;
    }
    /// Who writes holds up others, and goes on.
    static int ceder(void* base) {
        if (sqlite3_txn_state(static_cast<sqlite3*>(base), "main") != SQLITE_TXN_WRITE) lecteurs::laisser_passer();
        // Any other value would make the engine break off the statement.
        return 0;
    }
    /// A base that was read-only made its companions so, and they would keep it so for ever.
    static void rendre_ecrivables(const std::filesystem::path& base) {
        if (!fichiers::modifiable(base)) return;
        for (const char* suffixe : {"-wal", "-shm"}) {
            const std::filesystem::path compagnon = std::filesystem::path(base) += suffixe;
            std::error_code absent;
            // A failure only fills `absent`, and the opening goes on.
            if (!fichiers::modifiable(compagnon))
                std::filesystem::permissions(compagnon, std::filesystem::perms::owner_write, std::filesystem::perm_options::add,
                                             absent);
        }
    }
    static std::string chemin(const std::string& fichier) {
        // A relative name is placed in the user's data folder. ":memory:" must not pass through
        // here, or it would become a file name.
        const auto donne = fichiers::en_chemin(fichier);
        return fichiers::en_texte(donne.is_absolute() ? donne : user_data_path(fichier));
    }
    void lancer(const char* sql) {
        if (sqlite3_exec(base_, sql, nullptr, nullptr, nullptr)) echouer(base_);
    }

    sqlite3* base_ = nullptr;
    int patience_ = 20'000;  // ms
    // Matches the FULL setting made by the constructor.
    bool dure_ = true;
    std::chrono::steady_clock::time_point attend_depuis_;
    std::minstd_rand hasard_{std::random_device{}()};
};

}  // namespace

std::unique_ptr<Pilote> ouvrir_sqlite(const Row& params) {
    return std::make_unique<PiloteSqlite>(params);
}

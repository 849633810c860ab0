#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/pilote.h"

#include <sqlite3.h>
#include <utility>

namespace {

ErreurBase::Genre classer(int code, std::string_view texte) {
    switch (code) {
        case SQLITE_CONSTRAINT_UNIQUE:
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_ROWID: return ErreurBase::DOUBLON;
        case SQLITE_CONSTRAINT_FOREIGNKEY: return ErreurBase::REFERENCE;
        // ON DELETE RESTRICT is a trigger of the engine's own.
        case SQLITE_CONSTRAINT_TRIGGER:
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
    const std::string texte = sqlite3_errmsg(base);
    const int code = sqlite3_extended_errcode(base);
    throw ErreurBase(classer(code, texte), texte, {code});
}

class InstructionSqlite : public Instruction {
public:
    InstructionSqlite(sqlite3* base, const std::string& sql) : base_(base) {
        if (sqlite3_prepare_v3(base, sql.c_str(), static_cast<int>(sql.size() + 1), SQLITE_PREPARE_PERSISTENT, &stmt_, nullptr))
            echouer(base);
        if (!stmt_) throw ErreurBase(ErreurBase::AUTRE, "Instruction vide");
        ecrit_ = !sqlite3_stmt_readonly(stmt_);
        nommer_colonnes();
    }
    ~InstructionSqlite() override { sqlite3_finalize(stmt_); }

    void executer(const Params& params) override {
        const int attendus = sqlite3_bind_parameter_count(stmt_);
        if (static_cast<std::size_t>(attendus) != params.size())
            refuser_params(params.size(), static_cast<std::size_t>(attendus));
        for (int i = 0; i < attendus; ++i) donner(i + 1, params[static_cast<std::size_t>(i)]);
        avant_ = sqlite3_total_changes(base_);
        lue_ = false;
        avancer();
        // The engine prepares a statement again when the tables changed: "*" may now mean other columns.
        if (sqlite3_stmt_status(stmt_, SQLITE_STMTSTATUS_REPREPARE, 1)) nommer_colonnes();
    }

    bool lire(std::vector<Value>& valeurs) override {
        if (std::exchange(lue_, true)) avancer();
        if (etat_ != SQLITE_ROW) return false;
        for (int i = 0; i < nb_colonnes_; ++i) {
            switch (sqlite3_column_type(stmt_, i)) {
                case SQLITE_INTEGER: valeurs.emplace_back(sqlite3_column_int64(stmt_, i)); break;
                case SQLITE_FLOAT: valeurs.emplace_back(sqlite3_column_double(stmt_, i)); break;
                case SQLITE_TEXT: {
                    const auto* texte = reinterpret_cast<const char*>(sqlite3_column_text(stmt_, i));
                    valeurs.emplace_back(std::string_view(texte, static_cast<std::size_t>(sqlite3_column_bytes(stmt_, i))));
                    break;
                }
                case SQLITE_BLOB: {
                    const auto* octets = static_cast<const unsigned char*>(sqlite3_column_blob(stmt_, i));
                    valeurs.emplace_back(Octets(octets, octets + sqlite3_column_bytes(stmt_, i)));
                    break;
                }
                default: valeurs.emplace_back();
            }
        }
        return true;
    }

    std::int64_t modifiees() override { return sqlite3_total_changes(base_) == avant_ ? 0 : sqlite3_changes(base_); }

    void finir() override {
        while (ecrit_ && etat_ == SQLITE_ROW) avancer();  // RETURNING: the write ends with its last row
        sqlite3_reset(stmt_);
    }

private:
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
            code = sqlite3_bind_blob64(stmt_, i, octets.empty() ? "" : static_cast<const void*>(octets.data()), octets.size(),
                                       SQLITE_TRANSIENT);
        } else
            code = sqlite3_bind_null(stmt_, i);
        if (code) echouer(base_);
    }

    sqlite3* base_;
    sqlite3_stmt* stmt_ = nullptr;
    int nb_colonnes_ = 0, etat_ = SQLITE_DONE, avant_ = 0;
    bool ecrit_ = false, lue_ = false;
};

/// semblable(texte, motif[, echappement]): LIKE for every alphabet, where the engine's own ignores the case of ASCII
/// letters alone.
class Motif {
public:
    explicit Motif(std::string_view motif, char echappement = 0) : motif_(minuscules(motif)), echappement_(echappement) {
        if (motif_.size() < 3 || motif_.front() != '%') return;
        std::size_t i = 1;
        for (; i < motif_.size() && motif_[i] != '%' && motif_[i] != '_'; ++i) {
            if (echappement && motif_[i] == echappement && i + 1 < motif_.size()) ++i;
            mot_ += motif_[i];
        }
        if (i != motif_.size() - 1 || motif_[i] != '%') mot_.clear();
        std::string suite;
        for (const char c : mot_) {
            suite = c & 0x80 ? "" : suite + c;
            if (suite.size() > ascii_.size()) ascii_ = suite;
        }
    }
    bool convient(std::string_view texte) const {
        if (mot_.empty())
            return sqlite3_strlike(motif_.c_str(), minuscules(texte).c_str(), static_cast<unsigned char>(echappement_)) == 0;
        // Most texts are told apart by letters that need no table, and nothing is copied.
        return contient_ascii(texte) && (ascii_.size() == mot_.size() || minuscules(texte).find(mot_) != std::string::npos);
    }

private:
    bool contient_ascii(std::string_view texte) const {
        return std::search(texte.begin(), texte.end(), ascii_.begin(), ascii_.end(),
                           [](char c, char m) { return c == m || (c >= 'A' && c <= 'Z' && c + 32 == m); }) != texte.end() ||
               ascii_.empty();
    }

    std::string motif_;
    char echappement_;
    std::string mot_;    // of "%mot%", by far the most usual
    std::string ascii_;  // its longest part without accents
};

std::string_view texte_de(sqlite3_value* valeur) {
    const auto* texte = reinterpret_cast<const char*>(sqlite3_value_text(valeur));
    return texte ? std::string_view(texte, static_cast<std::size_t>(sqlite3_value_bytes(valeur))) : std::string_view();
}

void semblable(sqlite3_context* contexte, int nombre, sqlite3_value** arguments) {
    if (sqlite3_value_type(arguments[0]) == SQLITE_NULL || sqlite3_value_type(arguments[1]) == SQLITE_NULL) return;
    auto* motif = static_cast<Motif*>(sqlite3_get_auxdata(contexte, 1));
    std::unique_ptr<Motif> nouveau;
    if (!motif)
        motif = (nouveau = std::make_unique<Motif>(texte_de(arguments[1]), nombre > 2 ? texte_de(arguments[2])[0] : 0)).get();
    sqlite3_result_int(contexte, motif->convient(texte_de(arguments[0])));
    // Kept from row to row; the engine may free it at once.
    if (nouveau) sqlite3_set_auxdata(contexte, 1, nouveau.release(), [](void* p) { delete static_cast<Motif*>(p); });
}

class PiloteSqlite : public Pilote {
public:
    explicit PiloteSqlite(const Row& params) {
        const std::string fichier = params.texte("database", ":memory:");
        // The worker's lock serves instead of the engine's own.
        const int code = sqlite3_open_v2(fichier == ":memory:" ? fichier.c_str() : chemin(fichier).c_str(), &base_,
                                         SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
        try {
            if (code) echouer(base_);
            sqlite3_extended_result_codes(base_, 1);
            sqlite3_busy_timeout(base_, 5000);
            for (const int arguments : {2, 3})
                sqlite3_create_function(base_, "semblable", arguments, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, semblable,
                                        nullptr, nullptr);
            // FULL: a sale must outlive a power cut, not only the end of the process.
            lancer(
                "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA cache_size = -32000; PRAGMA temp_store = MEMORY;"
                "PRAGMA foreign_keys = ON; PRAGMA analysis_limit = 400");
        } catch (...) {
            sqlite3_close(base_);
            throw;
        }
        // Without statistics the engine may read a large table whole where an index would do.
        if (!trouve("SELECT 1 FROM sqlite_stat1")) sqlite3_exec(base_, "ANALYZE", nullptr, nullptr, nullptr);
    }

    ~PiloteSqlite() override {
        oublier();
        annuler();
        sqlite3_exec(base_, "PRAGMA optimize", nullptr, nullptr, nullptr);
        sqlite3_close(base_);
    }

    void executer_script(std::string_view texte) override { lancer(std::string(texte).c_str()); }
    Value derniere_cle() override { return sqlite3_last_insert_rowid(base_); }

    // A block writes: taking the lock at once, it waits for another station instead of failing half-way.
    void commencer() override { lancer("BEGIN IMMEDIATE"); }
    void valider() override { lancer("COMMIT"); }
    void annuler() noexcept override {
        if (en_transaction()) sqlite3_exec(base_, "ROLLBACK", nullptr, nullptr, nullptr);
    }
    bool en_transaction() const override { return !sqlite3_get_autocommit(base_); }

    std::string today_expr() const override { return "date('now', 'localtime')"; }
    std::string now_expr() const override { return "datetime('now', 'localtime')"; }
    std::string debut_expr(std::string_view texte, int n) const override {
        return "SUBSTR(" + std::string(texte) + ", 1, " + std::to_string(n) + ")";
    }
    std::string days_diff_expr(std::string_view a, std::string_view b) const override {
        return "CAST(julianday(date(" + std::string(a) + ")) - julianday(date(" + std::string(b) + ")) AS INTEGER)";
    }
    std::string like_expr(std::string_view colonne, Jokers jokers) const override {
        return "semblable(" + std::string(colonne) + (jokers == Jokers::ECHAPPES ? ", ?, '!')" : ", ?)");
    }

    std::string sql_insert(std::string_view table, const Row& data, std::string_view cle, bool remplacer) const override {
        std::string sql = Pilote::sql_insert(table, data, cle, remplacer);
        if (!remplacer) return sql;
        // Not the engine's REPLACE, which deletes the row first, and with it whatever refers to it.
        sql.append(" ON CONFLICT (").append(cle).append(") DO UPDATE SET ");
        for (std::size_t i = 0; i < data.size(); ++i)
            sql.append(i ? ", " : "").append(data.nom(i)).append(" = excluded.").append(data.nom(i));
        return sql;
    }

    std::string sql_existe(Objet objet) const override {
        switch (objet) {
            case Objet::TABLE: return "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?";
            case Objet::INDEX: return "SELECT 1 FROM sqlite_master WHERE type = 'index' AND name = ?";
            default: return "SELECT 1 WHERE ? IS NULL";
        }
    }
    std::string sql_colonnes() const override {
        return "SELECT name AS nom, \"notnull\" AS obligatoire, type <> '' AND type NOT LIKE '%CHAR%' AND type NOT LIKE '%TEXT%'"
               " AND type NOT LIKE '%BLOB%' AS numerique FROM pragma_table_info(?)";
    }

protected:
    std::unique_ptr<Instruction> preparer(const std::string& sql) override {
        return std::make_unique<InstructionSqlite>(base_, sql);
    }

private:
    static std::string chemin(const std::string& fichier) {
        const auto donne = fichiers::en_chemin(fichier);
        return fichiers::en_texte(donne.is_absolute() ? donne : user_data_path(fichier));
    }
    void lancer(const char* sql) {
        if (sqlite3_exec(base_, sql, nullptr, nullptr, nullptr)) echouer(base_);
    }

    bool trouve(const char* sql) {
        sqlite3_stmt* stmt = nullptr;
        const bool oui = sqlite3_prepare_v2(base_, sql, -1, &stmt, nullptr) == SQLITE_OK && sqlite3_step(stmt) == SQLITE_ROW;
        sqlite3_finalize(stmt);
        return oui;
    }

    sqlite3* base_ = nullptr;
};

}  // namespace

std::unique_ptr<Pilote> ouvrir_sqlite(const Row& params) {
    return std::make_unique<PiloteSqlite>(params);
}

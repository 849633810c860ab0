#include "migrations/schema.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "db/acte_libre.h"
#include "db/script_sql.h"
#include "migrations/instruction_ddl.h"
#include "migrations/rattrapage_stock.h"
#include "migrations/statistiques_sqlite.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <set>
#include <thread>

namespace {

const Journal LOG("migrations.schema");

/// FNV-1a: stations of every kind must find the same number.
std::uint64_t hacher(std::string_view texte, std::uint64_t h = 14695981039346656037u) {
    for (const unsigned char c : texte) h = (h ^ c) * 1099511628211u;
    return h;
}

// What a base holds, asked in one query: a server may be far away.

constexpr const char* CATALOGUE_SQLITE = R"(
SELECT type || ' ' || name AS objet, sql AS texte FROM sqlite_master WHERE name NOT LIKE 'sqlite_%'
UNION ALL
SELECT 'colonne ' || m.name || '.' || c.name, '' FROM sqlite_master m JOIN pragma_table_info(m.name) c WHERE m.type = 'table')";

constexpr const char* CATALOGUE_FIREBIRD = R"(
SELECT 'table ' || TRIM(RDB$RELATION_NAME) AS objet, COALESCE(HASH(RDB$VIEW_SOURCE), 0) AS texte FROM RDB$RELATIONS WHERE RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'colonne ' || TRIM(RDB$RELATION_NAME) || '.' || TRIM(RDB$FIELD_NAME), 0 FROM RDB$RELATION_FIELDS WHERE RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'defaut ' || TRIM(RDB$RELATION_NAME) || '.' || TRIM(RDB$FIELD_NAME), 0 FROM RDB$RELATION_FIELDS
WHERE RDB$SYSTEM_FLAG = 0 AND RDB$DEFAULT_SOURCE IS NOT NULL
UNION ALL
SELECT 'index ' || TRIM(RDB$INDEX_NAME), COALESCE(RDB$INDEX_INACTIVE, 0) FROM RDB$INDICES WHERE RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'reference ' || TRIM(c.RDB$RELATION_NAME) || '.' || TRIM(s.RDB$FIELD_NAME), 0
FROM RDB$RELATION_CONSTRAINTS c JOIN RDB$INDEX_SEGMENTS s ON s.RDB$INDEX_NAME = c.RDB$INDEX_NAME
WHERE c.RDB$CONSTRAINT_TYPE = 'FOREIGN KEY'
UNION ALL
SELECT 'trigger ' || TRIM(RDB$TRIGGER_NAME), HASH(RDB$TRIGGER_SOURCE) + COALESCE(RDB$TRIGGER_INACTIVE, 0) FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0
UNION ALL
SELECT 'procedure ' || TRIM(RDB$PROCEDURE_NAME), HASH(RDB$PROCEDURE_SOURCE) FROM RDB$PROCEDURES WHERE RDB$SYSTEM_FLAG = 0)";

constexpr const char* CATALOGUE_MYSQL = R"(
SELECT CONCAT('table ', table_name) AS objet, '' AS texte FROM information_schema.tables WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT('colonne ', table_name, '.', column_name), '' FROM information_schema.columns WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT('ordre ', table_name, '.', column_name), '' FROM information_schema.columns
WHERE table_schema = DATABASE() AND (collation_name = 'utf8mb4_unicode_ci' OR data_type = 'double')
UNION ALL
SELECT DISTINCT CONCAT('index ', index_name), '' FROM information_schema.statistics WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT('view ', table_name), view_definition FROM information_schema.views WHERE table_schema = DATABASE()
UNION ALL
SELECT CONCAT('trigger ', trigger_name), action_statement FROM information_schema.triggers WHERE trigger_schema = DATABASE()
UNION ALL
SELECT CONCAT('procedure ', routine_name), routine_comment FROM information_schema.routines WHERE routine_schema = DATABASE())";

struct Catalogue {
    std::set<std::string> objets;  // "table clients", "colonne clients.nom", in lower case
    std::uint64_t etat = 0;        // changes with every object and with the text of views and triggers

    explicit Catalogue(DatabaseWorker& db) {
        const char* sql = db.est_sqlite() ? CATALOGUE_SQLITE : db.est_firebird() ? CATALOGUE_FIREBIRD : CATALOGUE_MYSQL;
        db.parcourir(sql, {}, [&](const Row& ligne) {
            const std::string objet = minuscules(ligne.texte("objet"));
            etat += hacher(ligne.texte("texte"), hacher(objet));
            objets.insert(objet);
            return true;
        });
    }
    bool contient(const Creation& creation) const {
        switch (creation.genre) {
            case Creation::TABLE: return objets.contains("table " + creation.nom);
            case Creation::INDEX: return objets.contains("index " + creation.nom);
            case Creation::REFERENCE: return objets.contains("reference " + creation.nom);
            case Creation::ORDRE: return objets.contains("ordre " + creation.nom);
            case Creation::COLONNE: return objets.contains("colonne " + creation.nom);
            // Firebird lists views among the tables.
            case Creation::VUE: return objets.contains("view " + creation.nom) || objets.contains("table " + creation.nom);
            case Creation::TRIGGER: return objets.contains("trigger " + creation.nom);
            case Creation::PROCEDURE: return objets.contains("procedure " + creation.nom);
            default: return false;
        }
    }
};

// Any other AFTER trigger on these tables was left by an older schema, and would move stock a second time.
constexpr const char* TRIGGERS_SQLITE =
    "SELECT name AS nom FROM sqlite_master WHERE type = 'trigger' AND UPPER(sql) LIKE '% AFTER %'"
    " AND tbl_name IN ('lignes_documents', 'entetes_documents', 'mouvements_stock') AND name NOT LIKE 'texte_%'";
constexpr const char* TRIGGERS_FIREBIRD =
    "SELECT TRIM(RDB$TRIGGER_NAME) AS nom FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0 AND MOD(RDB$TRIGGER_TYPE, 2) = 0"
    " AND RDB$RELATION_NAME IN ('LIGNES_DOCUMENTS', 'ENTETES_DOCUMENTS', 'MOUVEMENTS_STOCK')"
    " AND RDB$TRIGGER_NAME NOT LIKE 'TEXTE_%'";
constexpr const char* TRIGGERS_MYSQL =
    "SELECT trigger_name AS nom FROM information_schema.triggers WHERE trigger_schema = DATABASE() AND action_timing = 'AFTER'"
    " AND event_object_table IN ('lignes_documents', 'entetes_documents', 'mouvements_stock') AND trigger_name NOT LIKE "
    "'texte_%'";

/// On MySQL, what refuses every write that a trigger waits for while that one is replaced. A cut between the two leaves it
/// there: nobody goes on writing with a stock that stands still.
constexpr std::string_view GARDE = "garde_";

/// The version that brought the triggers of today, by their names.
constexpr const char* PREMIERS_TRIGGERS = "0.40";
/// The one whose triggers keep the quantity of each lot.
constexpr const char* PREMIERS_LOTS = "0.42";

/// What the administrator of the server has to change, when it refuses the right to make views or triggers.
std::string remede_serveur(const ErreurBase& refus, DatabaseWorker& db) {
    const auto dit = [&](std::initializer_list<long> codes) {
        return std::ranges::any_of(refus.codes, [&](long code) { return std::ranges::count(codes, code) > 0; });
    };
    if (db.est_mysql() && dit({1419}))
        return tr(
            "Le serveur tient un journal binaire et n'accepte de déclencheurs que de son administrateur. Demandez-lui "
            "d'exécuter :\n\nSET GLOBAL log_bin_trust_function_creators = 1;\n\net d'écrire la même option dans la "
            "configuration du serveur, sous [mysqld] :\n\nlog_bin_trust_function_creators = 1");
    if (db.est_mysql() && dit({1044, 1142, 1227, 1370}))
        return tr(
            "L'utilisateur « {utilisateur} » n'a pas tous les droits sur sa base. Demandez à l'administrateur du serveur "
            "d'exécuter :\n\nGRANT ALL PRIVILEGES ON `{base}`.* TO '{utilisateur}'@'%';",
            {{"utilisateur", db.conn_params()["user"]}, {"base", db.conn_params()["database"]}});
    if (db.est_firebird() && dit({335544352, 335545030}))  // no permission, on the base or for DDL
        return tr(
            "L'utilisateur « {utilisateur} » n'a pas le droit de modifier la base. Ouvrez-la une fois avec le compte qui l'a "
            "créée, ou avec SYSDBA.",
            {{"utilisateur", db.conn_params()["user"]}});
    return {};
}

std::string lire(const std::filesystem::path& fichier) {
    return fichiers::lire(fichier).value_or("");
}

/// One application of the schema files to one base.
class Application {
public:
    Application(DatabaseWorker& db, const FichiersSchema& f)
        : db_(db),
          tables_(lire(f.tables)),
          vues_(lire(f.vues)),
          triggers_(lire(f.triggers)),
          seed_(lire(f.seed)),
          index_(lire(f.index)) {}

    void executer() {
        const Catalogue catalogue(db_);
        const Row signature = catalogue.objets.contains("table schema_version")
                                  ? db_.fetch_one("SELECT version, applique_le FROM schema_version WHERE id = 1").value_or(Row())
                                  : Row();
        if (const std::string version = signature.texte("version"); schema_plus_recent(version))
            throw BasePlusRecente(
                tr("Une version plus récente du logiciel a mis cette base à niveau (schéma {base}, ce poste connaît "
                   "{poste}).\n\nMettez à jour le logiciel de ce poste, puis ouvrez de nouveau la base.",
                   {{"base", version}, {"poste", SCHEMA_VERSION}}));
        if (const std::string voulue = empreinte(catalogue); est_a_jour(catalogue, voulue)) {
            db_.bloc_repris([&] {
                semer();
                signer(voulue);
            });
            return;
        }
        const bool complet = creer_tables(catalogue);
        // MySQL can't take back a trigger that it dropped and then fails to create for want of a column.
        for (int essai = 1;; ++essai) {
            if (complet || !db_.est_mysql()) remplacer_vues_et_triggers(complet);
            const std::string manque = vue_ou_trigger_absent();
            const std::string remede = refus_ ? remede_serveur(*refus_, db_) : "";
            if (manque.empty() && remede.empty()) break;
            if (essai == 3 || !remede.empty())
                throw ErreurMetier(tr("La base n'est pas prête : le stock n'y suivrait pas les ventes.") + "\n\n" +
                                   (!remede.empty() ? remede
                                    : refus_        ? refus_->what()
                                                    : manque));
            std::this_thread::sleep_for(std::chrono::milliseconds(300));  // another station replaces it at this moment
        }
        if (!signature.empty() && !version_avant(signature.texte("version"), PREMIERS_TRIGGERS) && stock_arrete(catalogue))
            rattraper_stock(db_, signature.texte("applique_le"));
        if (!signature.empty() &&
            (version_avant(signature.texte("version"), PREMIERS_LOTS) || !catalogue.objets.contains("table stocks_lots")))
            compter_lots(db_);
        db_.bloc_repris([&] { semer(); });
        creer_index();
        if (complet) signer(sans_faute_ ? Value(empreinte(Catalogue(db_))) : Value());
    }

private:
    /// Of the files and of what the base holds: equal to the stored one, nothing changed on either side.
    std::string empreinte(const Catalogue& catalogue) const {
        std::uint64_t h = hacher(SCHEMA_VERSION);
        for (const auto* texte : {&tables_, &vues_, &triggers_, &seed_, &index_}) h = hacher(*texte, h);
        return std::to_string(static_cast<std::int64_t>(h ^ catalogue.etat));
    }
    bool est_a_jour(const Catalogue& catalogue, const std::string& voulue) {
        return catalogue.objets.contains("colonne schema_version.empreinte") &&
               db_.fetch_scalar("SELECT empreinte FROM schema_version WHERE id = 1").texte() == voulue;
    }

    std::string traduire(const std::string& instruction) const { return db_.est_mysql() ? en_mysql(instruction) : instruction; }
    /// The same for the tables, which all engines read from the text of SQLite.
    std::string traduire_table(const std::string& instruction) const {
        return db_.est_firebird() ? en_firebird(instruction) : traduire(instruction);
    }

    /// Runs a statement that may fail without harm: another station was quicker, or holds the table.
    bool tenter(const std::string& instruction) {
        try {
            db_.execute(instruction);
            return true;
        } catch (const ErreurBase& e) {
            const bool bloc_defait = db_.est_mysql() && db_.in_transaction() && e.se_recommence(1);
            if (e.genre == ErreurBase::CONNEXION || bloc_defait) throw;
            LOG.avertir("%s : %s", {instruction.substr(0, instruction.find('\n')), e.what()});
            if (e.genre != ErreurBase::OCCUPEE) refus_.emplace(e);
            return sans_faute_ = false;
        }
    }

    /// Tables, columns, references and indexes that are missing; true when no column is any more.
    bool creer_tables(Catalogue present) {
        if (db_.est_mysql()) {
            if (!present.objets.contains("table schema_version"))
                db_.execute("ALTER DATABASE CHARACTER SET utf8mb4 COLLATE utf8mb4_bin");
            db_.execute("SET SESSION foreign_key_checks = 0");  // tables name one another in circles
        }
        const auto creer = [&] {
            // Permissions once were four flags a row; these are not carried over.
            if (db_.est_sqlite() && present.objets.contains("table permissions") &&
                !present.objets.contains("colonne permissions.permission")) {
                db_.execute("DROP TABLE permissions");
                present.objets.erase("table permissions");
            }
            creer_ce_qui_manque(present);
        };
        db_.est_sqlite() ? db_.bloc(creer) : creer();
        if (db_.est_mysql()) db_.execute("SET SESSION foreign_key_checks = 1");
        return !ajout_ || !manque_une_colonne(Catalogue(db_));
    }

    void creer_ce_qui_manque(const Catalogue& present) {
        const auto instructions = script_sql::decouper(tables_);
        std::vector<std::string> references;
        for (const auto& instruction : instructions) {
            const Creation creation = lire_creation(instruction);
            if (creation.genre != Creation::TABLE) continue;
            if (db_.est_firebird())
                for (const auto& reference : references_firebird(instruction)) references.push_back(reference);
            if (present.contient(creation)) {
                for (const Colonne& colonne : lire_colonnes(instruction))
                    if (!est_entiere(present, creation.nom, colonne)) ajouter_colonne(present, creation.nom, colonne);
            } else if (db_.est_sqlite()) {
                db_.execute(instruction);
            } else if (!tenter(traduire_table(instruction)) && !db_.table_exists(creation.nom)) {
                throw ErreurBase(ErreurBase::AUTRE, tr("La table « {table} » n'a pas pu être créée.", {{"table", creation.nom}}));
            }
        }
        for (const auto& reference : references)
            if (!present.contient(lire_creation(reference))) tenter(reference);
        for (const auto& index : index_des_tables())
            if (!present.contient(lire_creation(index))) tenter(traduire_table(index));
    }

    /// Firebird leaves a new column that may be null empty in the rows that exist. They take its default before it has one: a
    /// column without its default was cut in between.
    bool remplit_apres_coup(const Colonne& c) const {
        return db_.est_firebird() && !c.obligatoire && !c.defaut.empty() && !c.defaut.starts_with('(') && c.reference.empty();
    }
    bool est_entiere(const Catalogue& present, const std::string& table, const Colonne& c) const {
        const std::string nom = table + "." + c.nom;
        return present.objets.contains("colonne " + nom) && (!remplit_apres_coup(c) || present.objets.contains("defaut " + nom));
    }
    bool manque_une_colonne(const Catalogue& present) const {
        return std::ranges::any_of(script_sql::decouper(tables_), [&](const auto& instruction) {
            const Creation creation = lire_creation(instruction);
            return creation.genre == Creation::TABLE && std::ranges::any_of(lire_colonnes(instruction), [&](const Colonne& c) {
                       return !est_entiere(present, creation.nom, c);
                   });
        });
    }

    /// As a new base has it, as far as rows that exist allow.
    void ajouter_colonne(const Catalogue& present, const std::string& table, Colonne c) {
        ajout_ = true;
        const std::string modifier = "ALTER TABLE " + table + " ", ajouter = modifier + "ADD COLUMN " + c.nom + " ";
        if (remplit_apres_coup(c)) {
            if (!present.objets.contains("colonne " + table + "." + c.nom) && !tenter(traduire_table(ajouter + c.type))) return;
            tenter("UPDATE " + table + " SET " + c.nom + " = " + c.defaut + " WHERE " + c.nom + " IS NULL");
            tenter(modifier + "ALTER " + c.nom + " SET DEFAULT " + c.defaut);
            return;
        }
        if (!c.reference.empty())
            c.obligatoire = false, c.defaut.clear();
        else if (c.obligatoire && c.defaut.empty())
            c.defaut = c.type.starts_with("VARCHAR") || c.type == "TEXT" ? "''" : "0";
        if (!db_.est_sqlite() || !c.defaut.starts_with('(')) {
            tenter(traduire_table(ajouter + c.definition()));
            return;
        }
        // SQLite adds none that it has to compute: the text of the table is given it afterwards.
        constexpr const char* A_CALCULER = "'a_calculer'";
        const std::string calcul = std::exchange(c.defaut, A_CALCULER);
        c.obligatoire = false;
        db_.execute(ajouter + c.definition());
        db_.execute("PRAGMA writable_schema = ON");
        db_.execute("UPDATE sqlite_master SET sql = REPLACE(sql, ?, ?) WHERE type = 'table' AND name = ?",
                    {A_CALCULER, calcul, table});
        db_.execute("PRAGMA writable_schema = RESET");
    }

    /// Those that stand beside the tables, but for what this engine has in a way of its own: in its `5index.sql`, or, on
    /// Firebird, by itself for each reference.
    std::vector<std::string> index_des_tables() const {
        std::set<std::string> propres, references;
        for (const auto& instruction : script_sql::decouper(index_)) propres.insert(lire_creation(instruction).nom);
        std::vector<std::string> index;
        for (const auto& instruction : script_sql::decouper(tables_)) {
            const Creation creation = lire_creation(instruction);
            if (creation.genre == Creation::TABLE && db_.est_firebird()) {
                for (const auto& reference : references_firebird(instruction)) references.insert(lire_creation(reference).nom);
            } else if (creation.genre == Creation::INDEX && !propres.contains(creation.nom) &&
                       !references.contains(creation.table + "." + colonnes_de(instruction))) {
                index.push_back(instruction);
            }
        }
        return index;
    }

    void remplacer_vues_et_triggers(bool complet) {
        const auto triggers = script_sql::decouper(triggers_);
        if (db_.est_sqlite()) {
            db_.bloc([&] { db_.executescript(vues_); });
            db_.bloc([&] {
                db_.executescript(triggers_);
                if (complet) retirer_anciens_triggers(triggers, TRIGGERS_SQLITE);
            });
        } else if (db_.est_firebird()) {
            db_.bloc([&] {
                for (const auto& instruction : script_sql::decouper(vues_)) tenter(instruction);
                for (const auto& instruction : triggers) tenter(instruction);
                if (complet) retirer_anciens_triggers(triggers, TRIGGERS_FIREBIRD);
            });
        } else {
            for (const auto& instruction : script_sql::decouper(vues_)) remplacer_vue_mysql(traduire(instruction));
            tenter("DROP VIEW IF EXISTS view_essai");
            for (const auto& instruction : triggers) remplacer_programme_mysql(instruction);
            retirer_anciens_triggers(triggers, TRIGGERS_MYSQL);
            lever_gardes();
        }
    }

    /// Without them the stock stands still and the till is not guarded.
    std::string vue_ou_trigger_absent() const {
        const Catalogue catalogue(db_);
        for (const auto* texte : {&vues_, &triggers_})
            for (const auto& instruction : script_sql::decouper(*texte))
                if (const Creation creation = lire_creation(instruction);
                    creation.genre != Creation::AUCUNE && !catalogue.contient(creation))
                    return creation.nom;
        return {};
    }

    /// The base lacked a trigger that follows documents.
    bool stock_arrete(const Catalogue& avant) const {
        return std::ranges::any_of(script_sql::decouper(triggers_), [&](const auto& instruction) {
            const Creation creation = lire_creation(instruction);
            return creation.genre == Creation::TRIGGER && creation.nom.find("_stock_") != creation.nom.npos &&
                   !avant.contient(creation);
        });
    }

    void retirer_anciens_triggers(const std::vector<std::string>& voulus, const char* presents) {
        std::set<std::string> noms;
        for (const auto& instruction : voulus) noms.insert(lire_creation(instruction).nom);
        for (const auto& trigger : db_.fetch_all(presents))
            if (const std::string nom = trigger.texte("nom"); !noms.contains(minuscules(nom))) tenter("DROP TRIGGER " + nom);
    }

    // MySQL makes the replacement of a view or a trigger wait for every station that has read its tables in an open
    // transaction: each is replaced only when its text changed.

    void remplacer_vue_mysql(const std::string& vue) {
        if (vue.empty()) return;
        // The server keeps a writing of its own: a trial view tells what it makes of this text.
        const std::string nom = lire_creation(vue).nom;
        if (!tenter(remplacer(vue, "VIEW " + nom + " ", "VIEW view_essai "))) return;
        const Row vues = *db_.fetch_one(
            "SELECT COUNT(*) AS vues, COUNT(DISTINCT view_definition, security_type) AS textes FROM information_schema.views"
            " WHERE table_schema = DATABASE() AND table_name IN (?, 'view_essai')",
            {nom});
        if (vues.entier("vues") != 2 || vues.entier("textes") != 1) tenter(vue);
    }

    void remplacer_programme_mysql(const std::string& programme) {
        const Creation creation = lire_creation(programme);
        const auto corps = programme.find("BEGIN");
        if (creation.genre == Creation::PROCEDURE) {
            // Other accounts than the one that made it may not read its text, but its comment.
            const std::string empreinte = std::to_string(hacher(programme));
            if (db_.fetch_scalar("SELECT routine_comment FROM information_schema.routines"
                                 " WHERE routine_schema = DATABASE() AND routine_name = ?",
                                 {creation.nom})
                    .vue() == empreinte)
                return;
            tenter("DROP PROCEDURE IF EXISTS " + creation.nom);
            tenter(std::string(programme).insert(corps, "SQL SECURITY INVOKER COMMENT '" + empreinte + "' "));
            return;
        }
        const Value present = db_.fetch_scalar(
            "SELECT action_statement FROM information_schema.triggers"
            " WHERE trigger_schema = DATABASE() AND trigger_name = ?",
            {creation.nom});
        const bool voulu = present.vue() == std::string_view(programme).substr(corps);
        const std::string garde = std::string(GARDE) + creation.nom;
        if (voulu) return;
        // No line may be written while its trigger is missing: the next start replaces what is in use now.
        if (!tenter("LOCK TABLES " + creation.table + " WRITE") && !present.est_null()) return;
        tenter("DROP TRIGGER IF EXISTS " + garde);
        // Who may not create triggers loses none.
        if (tenter(garder(programme, creation.nom, garde))) {
            tenter("DROP TRIGGER IF EXISTS " + creation.nom);
            if (tenter(programme)) tenter("DROP TRIGGER " + garde);
        }
        tenter("UNLOCK TABLES");
    }

    /// Those of a replacement that was cut right before its end.
    void lever_gardes() {
        for (const auto& garde : db_.fetch_all("SELECT trigger_name AS nom FROM information_schema.triggers"
                                               " WHERE trigger_schema = DATABASE() AND trigger_name LIKE ?",
                                               {std::string(GARDE) + "%"}))
            tenter("DROP TRIGGER IF EXISTS " + garde.texte("nom"));
    }

    /// "CREATE TRIGGER x AFTER INSERT ON t FOR EACH ROW …" gives what refuses the same event.
    static std::string garder(const std::string& trigger, const std::string& nom, const std::string& garde) {
        std::string entete = trigger.substr(0, trigger.find("BEGIN"));
        return remplacer(remplacer(entete, nom, garde), " AFTER ", " BEFORE ") +
               "SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'La mise à jour de la base n''est pas terminée : rouvrez le "
               "logiciel.'";
    }

    /// First rows: those that the company deleted stay deleted, those that the program needs come back.
    void semer() {
        if (db_.est_sqlite()) return db_.executescript(seed_);
        for (const auto& instruction : script_sql::decouper(seed_)) tenter(traduire(instruction));
    }

    void creer_index() {
        const Catalogue catalogue(db_);
        const auto colonnes = colonnes_des_index();
        std::vector<std::string> instructions = index_des_tables();
        for (auto& instruction : instructions) instruction = traduire_table(instruction);
        for (auto& instruction : script_sql::decouper(index_)) instructions.push_back(std::move(instruction));
        for (const auto& instruction : instructions) {
            const Creation creation = lire_creation(instruction);
            if (creation.genre == Creation::TEXTE && !db_.est_sqlite()) {
                creer_textes_reunis(catalogue, creation, instruction);
            } else if (creation.genre == Creation::TEXTE) {
                creer_index_de_textes(creation, instruction);
                // In one piece: each search reads all pieces, and each document saved would go on joining them.
                tenter("INSERT INTO " + creation.nom + " (" + creation.nom + ") VALUES ('optimize')");
            } else if (!catalogue.contient(creation))
                tenter(instruction);
            else if (creation.genre == Creation::INDEX && db_.est_sqlite())
                refaire_index_change(creation.nom, instruction);
            else if (const auto present = colonnes.find(creation.nom); creation.genre == Creation::INDEX &&
                                                                       present != colonnes.end() &&
                                                                       present->second != colonnes_de(instruction))
                refaire_index_du_serveur(creation, instruction);
        }
    }

    void refaire_index_du_serveur(const Creation& index, const std::string& instruction) {
        if (db_.est_mysql())  // in one statement: a reference may need it
            tenter("ALTER TABLE " + index.table + " DROP INDEX " + index.nom + ", ADD INDEX " + index.nom + " (" +
                   colonnes_de(instruction) + ")");
        else if (tenter("DROP INDEX " + index.nom))
            tenter(instruction);
    }

    /// Of the indexes that a server has, "a,b" by name; without those of expressions.
    std::map<std::string, std::string> colonnes_des_index() {
        std::map<std::string, std::string> index;
        if (db_.est_sqlite()) return index;
        for (const Row& c : db_.fetch_all(
                 db_.est_firebird()
                     ? "SELECT TRIM(s.RDB$INDEX_NAME) AS nom, CASE WHEN s.RDB$FIELD_POSITION = 0 AND i.RDB$INDEX_TYPE = 1 THEN"
                       " 'descending ' ELSE '' END || TRIM(s.RDB$FIELD_NAME) AS colonne FROM RDB$INDEX_SEGMENTS s"
                       " JOIN RDB$INDICES i ON i.RDB$INDEX_NAME = s.RDB$INDEX_NAME"
                       " ORDER BY s.RDB$INDEX_NAME, s.RDB$FIELD_POSITION"
                     : "SELECT index_name AS nom, column_name AS colonne FROM information_schema.statistics"
                       " WHERE table_schema = DATABASE() ORDER BY table_name, index_name, seq_in_index")) {
            std::string& colonnes = index[minuscules(c.texte("nom"))];
            colonnes += (colonnes.empty() ? "" : ",") + minuscules(c.texte("colonne"));
        }
        return index;
    }
    /// "CREATE INDEX x ON t (a, b)" gives "a,b", and "descending a,b" when it is one.
    static std::string colonnes_de(const std::string& index) {
        const auto debut = index.find('(') + 1;
        return (index.starts_with("CREATE DESCENDING") ? "descending " : "") +
               remplacer(minuscules(index.substr(debut, index.rfind(')') - debut)), " ", "");
    }

    void refaire_index_change(const std::string& nom, const std::string& instruction) {
        const std::string voulu = remplacer(instruction, "IF NOT EXISTS ", "");
        if (db_.fetch_scalar("SELECT sql FROM sqlite_master WHERE type = 'index' AND name = ?", {nom}).vue() == voulu) return;
        db_.bloc([&] {
            db_.execute("DROP INDEX " + nom);
            db_.execute(voulu);
        });
    }

    /// An index of the columns that it names in a table, kept by triggers.
    void creer_index_de_textes(const Creation& index, const std::string& instruction) {
        const auto presents =
            db_.fetch_all("SELECT sql FROM sqlite_master WHERE name = ? OR (type = 'trigger' AND name LIKE ?) ORDER BY type",
                          {index.nom, index.nom + "_%"});
        if (presents.size() == 4 && presents.front().texte("sql") == instruction) return;

        std::vector<std::string> colonnes, avant, apres, changees;
        db_.bloc([&] {
            db_.execute("DROP TABLE IF EXISTS " + index.nom);
            db_.execute(instruction);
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
            db_.execute("INSERT INTO " + index.nom + " (" + index.nom +
                        ", rank) VALUES ('automerge', 8)");  // fewer, longer merges
            db_.execute("INSERT INTO " + index.nom + " (" + index.nom + ") VALUES ('rebuild')");
        });
    }

    /// What a server has instead: a table with the texts of each row in one, so narrow that all are soon read. Triggers keep it.
    void creer_textes_reunis(const Catalogue& present, const Creation& textes, const std::string& instruction) {
        const auto debut = instruction.find('(') + 1;
        const auto colonnes = decouper(instruction.substr(debut, instruction.rfind(')') - debut), ", ");
        const auto reunis = [&](const std::string& ligne) {
            std::vector<std::string> lus;
            for (const auto& colonne : colonnes) lus.push_back("COALESCE(" + ligne + "." + colonne + ", '')");
            return joindre(lus, " || ' ' || ");
        };
        const auto trigger = [&](const std::string& quand) {
            const std::string nom = textes.nom + "_" + minuscules(quand.substr(0, 3));
            return "CREATE TRIGGER " + nom +
                   (db_.est_mysql() ? " AFTER " + quand + " ON " + textes.table + " FOR EACH ROW BEGIN "
                                    : " FOR " + textes.table + " ACTIVE AFTER " + quand + " AS BEGIN ");
        };
        std::vector<std::string> changees;
        for (const auto& c : colonnes)
            changees.push_back(db_.est_mysql() ? "NOT OLD." + c + " <=> NEW." + c : "OLD." + c + " IS DISTINCT FROM NEW." + c);
        const std::vector<std::string> instructions = {
            "CREATE TABLE " + textes.nom + " (id BIGINT NOT NULL PRIMARY KEY, textes VARCHAR(820) NOT NULL)",
            trigger("INSERT") + "INSERT INTO " + textes.nom + " (id, textes) VALUES (NEW.id, " + reunis("NEW") + "); END",
            trigger("UPDATE") + "IF (" + joindre(changees, " OR ") + ") THEN UPDATE " + textes.nom +
                " SET textes = " + reunis("NEW") + " WHERE id = NEW.id; " + (db_.est_mysql() ? "END IF; " : "") + "END",
            trigger("DELETE") + "DELETE FROM " + textes.nom + " WHERE id = OLD.id; END"};
        for (const auto& creer : instructions)
            if (!present.contient(lire_creation(creer)) && !tenter(creer)) return;
        // Rows from before, and what a station wrote that did not know these triggers yet.
        tenter("INSERT INTO " + textes.nom + " (id, textes) SELECT t.id, " + reunis("t") + " FROM " + textes.table +
               " t LEFT JOIN " + textes.nom + " x ON x.id = t.id WHERE x.id IS NULL");
    }

    void signer(const Value& empreinte) {
        try {
            db_.insert_or_replace(
                "schema_version",
                {{"id", 1}, {"version", SCHEMA_VERSION}, {"applique_le", maintenant()}, {"empreinte", empreinte}});
        } catch (const ErreurBase& e) {
            if (e.genre != ErreurBase::DOUBLON) throw;  // another station signed meanwhile
        }
    }

    DatabaseWorker& db_;
    const std::string tables_, vues_, triggers_, seed_, index_;
    bool sans_faute_ = true, ajout_ = false;
    std::optional<ErreurBase> refus_;  // the last one that no other station explains
};

}  // namespace

FichiersSchema chemins_schema(Moteur moteur) {
    const auto sqlite = resource_path("data/sqlite");
    // What a server can't read from the files of SQLite, it has in a folder of its own.
    const auto firebird = moteur == Moteur::FIREBIRD ? resource_path("data/firebird") : sqlite;
    const auto propres = moteur == Moteur::MYSQL ? resource_path("data/mysql") : firebird;
    return {sqlite / "1tables.sql", firebird / "2vues.sql", propres / "3triggers.sql", firebird / "4seed.sql",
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
    Application(db, fichiers).executer();
}

void rendre_schema(DatabaseWorker& db, const std::string& version) {
    if (version_avant(version, SCHEMA_RENDABLE))
        throw ErreurMetier(tr("La version précédente ne sait plus travailler sur cette base."));
    const ActeLibre acte;
    db.execute("UPDATE schema_version SET version = ?, empreinte = NULL WHERE id = 1", {version});
}

std::optional<std::string> version_base(DatabaseWorker& db) {
    return sans_echec("migrations.schema", std::optional<std::string>(), [&]() -> std::optional<std::string> {
        const Value version = db.fetch_scalar("SELECT version FROM schema_version WHERE id = 1");
        return version.est_null() ? std::nullopt : std::optional(version.texte());
    });
}

bool version_avant(const std::string& a, const std::string& b) {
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

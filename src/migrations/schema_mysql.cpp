// The schema on MySQL and MariaDB, by the rules of `data/mysql/traduction.md`. They can't take back a trigger that they dropped
// and then fail to create, and make the replacement of a view or a trigger wait for every station that has read its tables in an
// open transaction: each is replaced only when its text changed.

#include "base/textes.h"
#include "db/script_sql.h"
#include "migrations/application_schema.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

/// What refuses every write that a trigger waits for while that one is replaced. A cut between the two leaves it there: nobody
/// goes on writing with a stock that stands still.
constexpr std::string_view GARDE = "garde_";

/// "CREATE TRIGGER x AFTER INSERT ON t FOR EACH ROW …" gives what refuses the same event.
std::string garder(const std::string& trigger, const std::string& nom, const std::string& garde) {
    const std::string entete = trigger.substr(0, trigger.find("BEGIN"));
    return remplacer(remplacer(entete, nom, garde), " AFTER ", " BEFORE ") +
           "SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'La mise à jour de la base n''est pas terminée : rouvrez le logiciel.'";
}

class ApplicationMysql : public ApplicationServeur {
public:
    using ApplicationServeur::ApplicationServeur;

private:
    const char* sql_catalogue() const override {
        return R"(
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
    }
    std::string traduire(const std::string& instruction) const override { return en_mysql(instruction); }

    std::string remede(const ErreurBase& refus) const override {
        const auto dit = [&](std::initializer_list<long> codes) {
            return std::ranges::any_of(refus.codes, [&](long code) { return std::ranges::count(codes, code) > 0; });
        };
        if (dit({1419}))
            return tr(
                "Le serveur tient un journal binaire et n'accepte de déclencheurs que de son administrateur. Demandez-lui "
                "d'exécuter :\n\nSET GLOBAL log_bin_trust_function_creators = 1;\n\net d'écrire la même option dans la "
                "configuration du serveur, sous [mysqld] :\n\nlog_bin_trust_function_creators = 1");
        if (dit({1044, 1142, 1227, 1370}))
            return tr(
                "L'utilisateur « {utilisateur} » n'a pas tous les droits sur sa base. Demandez à l'administrateur du serveur "
                "d'exécuter :\n\nGRANT ALL PRIVILEGES ON `{base}`.* TO '{utilisateur}'@'%';",
                {{"utilisateur", db_.conn_params()["user"]}, {"base", db_.conn_params()["database"]}});
        return {};
    }

    void creer_tables(Catalogue present) override {
        if (!present.objets.contains("table schema_version"))
            db_.execute("ALTER DATABASE CHARACTER SET utf8mb4 COLLATE utf8mb4_bin");
        db_.execute("SET SESSION foreign_key_checks = 0");  // tables name one another in circles
        ApplicationServeur::creer_tables(std::move(present));
        db_.execute("SET SESSION foreign_key_checks = 1");
    }

    void remplacer_vues_et_triggers(bool complet) override {
        if (!complet) return;
        for (const auto& instruction : script_sql::decouper(vues_)) remplacer_vue(traduire(instruction));
        tenter("DROP VIEW IF EXISTS view_essai");
        for (const auto& instruction : script_sql::decouper(triggers_)) remplacer_programme(instruction);
        retirer_anciens_triggers(
            "SELECT trigger_name AS nom FROM information_schema.triggers WHERE trigger_schema = DATABASE() AND action_timing = "
            "'AFTER'"
            " AND event_object_table IN ('lignes_documents', 'entetes_documents', 'mouvements_stock')"
            " AND trigger_name NOT LIKE 'texte_%'");
        // Those of a replacement that was cut right before its end.
        for (const auto& garde : db_.fetch_all("SELECT trigger_name AS nom FROM information_schema.triggers"
                                               " WHERE trigger_schema = DATABASE() AND trigger_name LIKE ?",
                                               {std::string(GARDE) + "%"}))
            tenter("DROP TRIGGER IF EXISTS " + garde.texte("nom"));
    }

    void remplacer_vue(const std::string& vue) {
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

    void remplacer_programme(const std::string& programme) {
        const Creation creation = lire_creation(programme);
        if (creation.genre == Creation::TRIGGER) {
            remplacer_trigger(creation, programme);
            return;
        }
        // Other accounts than the one that made it may not read its text, but its comment.
        const std::string empreinte = std::to_string(hacher(programme));
        if (db_.fetch_scalar("SELECT routine_comment FROM information_schema.routines"
                             " WHERE routine_schema = DATABASE() AND routine_name = ?",
                             {creation.nom})
                .vue() == empreinte)
            return;
        tenter("DROP PROCEDURE IF EXISTS " + creation.nom);
        tenter(std::string(programme).insert(programme.find("BEGIN"), "SQL SECURITY INVOKER COMMENT '" + empreinte + "' "));
    }

    bool remplacer_trigger(const Creation& creation, const std::string& programme) {
        const std::string present = corps_present(creation.nom), garde = std::string(GARDE) + creation.nom;
        if (present == std::string_view(programme).substr(programme.find("BEGIN"))) return true;
        // No line may be written while its trigger is missing: the next start replaces what is in use now.
        if (!tenter("LOCK TABLES " + creation.table + " WRITE") && !present.empty()) return false;
        tenter("DROP TRIGGER IF EXISTS " + garde);
        // Who may not create triggers loses none.
        bool remplace = tenter(garder(programme, creation.nom, garde));
        if (remplace) {
            tenter("DROP TRIGGER IF EXISTS " + creation.nom);
            remplace = tenter(programme);
            if (remplace) tenter("DROP TRIGGER " + garde);
        }
        tenter("UNLOCK TABLES");
        return remplace;
    }

    std::map<std::string, std::string> index_presents() override {
        std::map<std::string, std::string> index;
        for (const Row& c : db_.fetch_all("SELECT index_name AS nom, column_name AS colonne FROM information_schema.statistics"
                                          " WHERE table_schema = DATABASE() ORDER BY table_name, index_name, seq_in_index")) {
            std::string& colonnes = index[minuscules(c.texte("nom"))];
            colonnes += (colonnes.empty() ? "" : ",") + minuscules(c.texte("colonne"));
        }
        return index;
    }
    void refaire_index(const Creation& index, const std::string& instruction) override {
        // In one statement: a reference may need it.
        tenter("ALTER TABLE " + index.table + " DROP INDEX " + index.nom + ", ADD INDEX " + index.nom + " (" +
               decrire_index(instruction) + ")");
    }

    std::string corps_present(const std::string& trigger) override {
        return db_
            .fetch_scalar(
                "SELECT action_statement FROM information_schema.triggers"
                " WHERE trigger_schema = DATABASE() AND trigger_name = ?",
                {trigger})
            .texte();
    }
    bool poser(const Trigger& t) override {
        return remplacer_trigger({Creation::TRIGGER, t.nom, t.table}, "CREATE TRIGGER " + t.nom + " AFTER " + t.evenement +
                                                                          " ON " + t.table + " FOR EACH ROW " + t.corps);
    }
    bool elargir(const std::string& table, std::size_t largeur) override {
        const auto presente = db_.fetch_scalar(
            "SELECT character_maximum_length FROM information_schema.columns"
            " WHERE table_schema = DATABASE() AND table_name = ? AND column_name = 'textes'",
            {table});
        return presente.entier() >= static_cast<std::int64_t>(largeur) ||
               tenter("ALTER TABLE " + table + " MODIFY COLUMN textes VARCHAR(" + std::to_string(largeur) + ") NOT NULL");
    }
    std::string a_change(const std::string& colonne) const override { return "NOT OLD." + colonne + " <=> NEW." + colonne; }
    const char* fin_de_si() const override { return "END IF; "; }
};

}  // namespace

std::unique_ptr<ApplicationSchema> application_mysql(DatabaseWorker& db, const FichiersSchema& fichiers) {
    return std::make_unique<ApplicationMysql>(db, fichiers);
}

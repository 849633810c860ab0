// The schema on Firebird.

#include "base/textes.h"
#include "db/script_sql.h"
#include "migrations/application_schema.h"
#include "utils/langues.h"

#include <algorithm>

namespace {

// What Firebird does in its own way among the steps that ApplicationServeur leads. Most changes go
// through `tenter`, whose answer tells whether the next one makes sense.
class ApplicationFirebird : public ApplicationServeur {
public:
    using ApplicationServeur::ApplicationServeur;

private:
    const char* sql_catalogue() const override {
        // Each row names an object by its kind and name, with a value that changes when its source
        // does, or 0 where being there is enough. An inactive trigger adds 1 to its hash, and so
        // differs from the same one active.
        return R"(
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
    }
    std::string traduire(const std::string& instruction) const override { return en_firebird(instruction); }
    std::vector<std::string> references(const std::string& table) const override { return references_firebird(table); }

    std::string remede(const ErreurBase& refus) const override {
        constexpr long SUR_LA_BASE = 335544352, POUR_LE_SCHEMA = 335545030;  // no permission
        // One refusal may carry several codes, and either of these among them is enough. An empty
        // answer means that there is no advice to give.
        if (!std::ranges::count(refus.codes, SUR_LA_BASE) && !std::ranges::count(refus.codes, POUR_LE_SCHEMA)) return {};
        return tr(
            "L'utilisateur « {utilisateur} » n'a pas le droit de modifier la base. Ouvrez-la une fois avec le compte qui l'a "
            "créée, ou avec SYSDBA.",
            {{"utilisateur", db_.conn_params()["user"]}});
    }

    /// It leaves a new column that may be null empty in the rows that exist. They take its default before it has one: a column
    /// without its default was cut in between.
    static bool remplit_apres_coup(const Colonne& c) {
        // A default in parentheses is computed, like "(datetime('now','localtime'))", and is not
        // for old rows. "TEXT DEFAULT 'MOIS'" is filled afterwards; "INTEGER NOT NULL DEFAULT 0"
        // is not.
        return !c.obligatoire && !c.defaut.empty() && !c.defaut.starts_with('(') && c.reference.empty();
    }
    // A column that exists without its default counts as unfinished, so that ajouter_colonne takes
    // it up again.
    bool est_entiere(const Catalogue& present, const std::string& table, const Colonne& c) const override {
        return ApplicationServeur::est_entiere(present, table, c) &&
               (!remplit_apres_coup(c) || present.objets.contains("defaut " + table + "." + c.nom));
    }
    void ajouter_colonne(const Catalogue& present, const std::string& table, Colonne c) override {
        if (!remplit_apres_coup(c)) return ApplicationServeur::ajouter_colonne(present, table, c);
        const std::string modifier = "ALTER TABLE " + table + " ";
        // The column may be there from an attempt that was cut: then only the filling and the
        // default remain. If it can't be added, neither of them has anything to work on.
        if (!present.objets.contains("colonne " + table + "." + c.nom) &&
            !tenter(traduire(modifier + "ADD COLUMN " + c.nom + " " + c.type)))
            return;
        // Only empty rows are touched, so doing it again after a cut overwrites no value written
        // since.
        tenter("UPDATE " + table + " SET " + c.nom + " = " + c.defaut + " WHERE " + c.nom + " IS NULL");
        // Comes last because est_entiere reads this default as the sign that all is done.
        tenter(modifier + "ALTER " + c.nom + " SET DEFAULT " + c.defaut);
    }

    // Views and triggers are put in place whatever `complet` says; only the removal of old
    // triggers depends on it. The triggers come from a file of Firebird's own and are not
    // translated, while a view whose translation is empty is passed over.
    void remplacer_vues_et_triggers(bool complet) override {
        db_.bloc([&] {
            for (const auto& instruction : script_sql::decouper(vues_))
                if (const std::string vue = traduire(instruction); !vue.empty()) tenter(vue);
            for (const auto& instruction : script_sql::decouper(triggers_)) tenter(instruction);
            // Even types are the AFTER triggers: 1 is BEFORE INSERT, 2 is AFTER INSERT.
            if (complet)
                retirer_anciens_triggers(
                    "SELECT TRIM(RDB$TRIGGER_NAME) AS nom FROM RDB$TRIGGERS WHERE RDB$SYSTEM_FLAG = 0 AND MOD(RDB$TRIGGER_TYPE, "
                    "2) = 0"
                    " AND RDB$RELATION_NAME IN ('LIGNES_DOCUMENTS', 'ENTETES_DOCUMENTS', 'MOUVEMENTS_STOCK')"
                    " AND RDB$TRIGGER_NAME NOT LIKE 'TEXTE_%'");
        });
    }

    std::map<std::string, std::string> index_presents() override {
        std::map<std::string, std::string> index;
        // Whatever this engine puts together is padded with blanks, and no index would be what it should.
        for (const Row& c :
             db_.fetch_all("SELECT TRIM(i.RDB$INDEX_NAME) AS nom, i.RDB$INDEX_TYPE AS descend, TRIM(s.RDB$FIELD_NAME) AS colonne,"
                           " i.RDB$EXPRESSION_SOURCE AS calcul FROM RDB$INDICES i LEFT JOIN RDB$INDEX_SEGMENTS s"
                           " ON s.RDB$INDEX_NAME = i.RDB$INDEX_NAME ORDER BY i.RDB$INDEX_NAME, s.RDB$FIELD_POSITION")) {
            std::string& decrit = index[minuscules(c.texte("nom"))];
            // The first column of an index opens its description, and the others follow a comma:
            // "descending date,id". The order of the query keeps the columns in place.
            decrit += !decrit.empty() ? "," : c.vrai("descend") ? "descending " : "";
            // An index on an expression has no columns; its source goes through the same function
            // as the statement it is compared with.
            decrit +=
                c.est_vide("calcul") ? minuscules(c.texte("colonne")) : ApplicationServeur::decrire_index(c.texte("calcul"));
        }
        return index;
    }
    std::string decrire_index(const std::string& instruction) const override {
        // Must be the same prefix as in index_presents, or a descending index would never match
        // its statement.
        return (instruction.starts_with("CREATE DESCENDING") ? "descending " : "") +
               ApplicationServeur::decrire_index(instruction);
    }
    void refaire_index(const Creation& index, const std::string& instruction) override {
        // If the old index can't be dropped, its name is still taken, and creating the new one
        // would fail.
        if (tenter("DROP INDEX " + index.nom)) tenter(instruction);
    }

    std::string corps_present(const std::string& trigger) override {
        // Firebird keeps names written without quotes in capitals.
        const std::string source =
            db_.fetch_scalar("SELECT RDB$TRIGGER_SOURCE FROM RDB$TRIGGERS WHERE RDB$TRIGGER_NAME = ?", {majuscules(trigger)})
                .texte();
        // The source starts before BEGIN, while a body is compared from there on. Without BEGIN
        // the minimum gives an empty text, where `substr` would throw.
        return source.substr(std::min(source.find("BEGIN"), source.size()));
    }
    bool poser(const Trigger& t) override {
        // One statement replaces the trigger, so there is no moment without it, and a refusal
        // leaves the old one in place.
        return tenter("CREATE OR ALTER TRIGGER " + t.nom + " FOR " + t.table + " ACTIVE AFTER " + t.evenement + " AS " + t.corps);
    }
    bool elargir(const std::string& table, std::size_t largeur) override {
        const auto presente = db_.fetch_scalar(
            "SELECT d.RDB$CHARACTER_LENGTH FROM RDB$RELATION_FIELDS f JOIN RDB$FIELDS d"
            " ON d.RDB$FIELD_NAME = f.RDB$FIELD_SOURCE WHERE f.RDB$RELATION_NAME = ?"
            " AND f.RDB$FIELD_NAME = 'TEXTES'",
            {majuscules(table)});
        // Only ever widens: a column that is already large enough counts as a success and is not
        // altered.
        return presente.entier() >= static_cast<std::int64_t>(largeur) ||
               tenter("ALTER TABLE " + table + " ALTER textes TYPE VARCHAR(" + std::to_string(largeur) + ")");
    }
    std::string a_change(const std::string& colonne) const override {
        // Also true when just one side is null, where `<>` would give null and miss the change.
        return "OLD." + colonne + " IS DISTINCT FROM NEW." + colonne;
    }
    // An IF of Firebird ends with its statement or block and has no END IF.
    const char* fin_de_si() const override { return ""; }
};

}  // namespace

std::unique_ptr<ApplicationSchema> application_firebird(DatabaseWorker& db, const FichiersSchema& fichiers) {
    return std::make_unique<ApplicationFirebird>(db, fichiers);
}

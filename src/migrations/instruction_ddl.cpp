/*
 * Reads SQL statements that create or alter something, and turns those written for SQLite into the
 * words of MySQL or Firebird. Nothing here knows the whole grammar: lire_creation looks at the
 * first words, elements cuts what a CREATE TABLE has in its parentheses, and traduire_mots
 * replaces whole words in the text. The two translators combine them, choosing their rules by what
 * the statement creates, and give an empty text for one to leave out. No state is kept between
 * calls.
 */
#include "migrations/instruction_ddl.h"

#include "base/textes.h"
#include "db/script_sql.h"

#include <algorithm>

namespace {

// What may go on a name. Digits, `_` and `$` count, so that a rule never cuts a longer name in
// two.
bool est_lettre(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$';
}

/// The first `n` words, in lower case, whatever stands between them.
std::vector<std::string> premiers_mots(std::string_view sql, std::size_t n) {
    std::vector<std::string> noms;
    // Twice `n` are asked for because those that are not names, such as parentheses, are dropped
    // afterwards.
    for (const auto& mot : script_sql::mots(sql, 2 * n))
        if (mot.est_nom() && noms.size() < n) noms.push_back(minuscules(mot.texte));
    return noms;
}

void remplacer_mot(std::string& texte, std::string_view mot, std::string_view par) {
    for (std::size_t i = 0; (i = texte.find(mot, i)) != std::string::npos;) {
        const std::size_t fin = i + mot.size();
        // Both neighbours are looked at: TEXT is replaced in "nom TEXT," but not in "LONGTEXT".
        const bool entier = (i == 0 || !est_lettre(texte[i - 1])) && (fin == texte.size() || !est_lettre(texte[fin]));
        if (entier) texte.replace(i, mot.size(), par);
        // Goes on after what was just written. BLOB becomes "BLOB SUB_TYPE BINARY", which holds
        // BLOB again: starting over from `i` would never end.
        i += entier ? par.size() : mot.size();
    }
}

// Each pair runs over the whole text before the next one, and so sees what the earlier ones wrote:
// their order matters.
void traduire_mots(std::string& sql, std::initializer_list<std::pair<std::string_view, std::string_view>> mots) {
    for (const auto& [sqlite, ici] : mots) remplacer_mot(sql, sqlite, ici);
}

/// What stands in the outer parentheses of a CREATE TABLE: its columns, then its constraints.
std::vector<std::string> elements(std::string_view table) {
    std::vector<std::string> liste(1);
    int profondeur = 0;
    // The last parenthesis closes the list; whatever follows it is left out. The text must have
    // both parentheses.
    const std::size_t fin = table.rfind(')');
    for (std::size_t i = table.find('(') + 1, suite; i < fin; i = suite) {
        // A protected stretch is copied in one piece, so a comma or a parenthesis within it counts
        // for nothing. The maximum moves on by one character at least.
        suite = std::max(script_sql::fin_protegee(table, i), i + 1);
        // Only a comma outside inner parentheses separates: "prix DECIMAL(18,6), nom TEXT" gives
        // two elements, not three.
        if (table[i] == ',' && profondeur == 0) {
            liste.emplace_back();
            continue;
        }
        profondeur += (table[i] == '(') - (table[i] == ')');
        liste.back() += table.substr(i, suite - i);
    }
    for (auto& element : liste) element = rogner(element);
    return liste;
}

constexpr std::string_view CLE = "FOREIGN KEY (";

/// The column of "CONSTRAINT fk_… FOREIGN KEY (article_code) REFERENCES …"; empty for anything else.
std::string_view colonne_de_reference(std::string_view element) {
    const std::size_t i = element.find(CLE);
    if (i == element.npos) return {};
    const auto reste = element.substr(i + CLE.size());
    return reste.substr(0, reste.find(')'));
}

}  // namespace

// Firebird wants DEFAULT before NOT NULL, whatever the order of the original: "REAL NOT NULL
// DEFAULT 0" comes out as "REAL DEFAULT 0 NOT NULL".
std::string Colonne::definition() const {
    return type + (defaut.empty() ? "" : " DEFAULT " + defaut) + (obligatoire ? " NOT NULL" : "") +
           (reference.empty() ? "" : " " + reference);
}

// Relies on columns coming before constraints: a reference is attached to a column already in the
// list, and one that finds no column is passed over.
std::vector<Colonne> lire_colonnes(std::string_view table) {
    std::vector<Colonne> colonnes;
    for (const std::string& element : elements(table)) {
        if (!element.starts_with("CONSTRAINT ")) {
            const std::size_t espace = element.find(' ');
            std::string reste(rogner(std::string_view(element).substr(espace)));
            Colonne c{.nom = element.substr(0, espace), .type = {}};
            // Taken out first, since it may stand before or after the default. "REAL NOT NULL
            // DEFAULT 0" becomes "REAL DEFAULT 0", which then splits into the type "REAL" and the
            // default "0".
            if (const auto i = reste.find(" NOT NULL"); i != reste.npos) c.obligatoire = true, reste.erase(i, 9);
            const auto i = reste.find("DEFAULT ");
            if (i != reste.npos) c.defaut = rogner(std::string_view(reste).substr(i + 8));
            c.type = rogner(std::string_view(reste).substr(0, i));
            colonnes.push_back(std::move(c));
        } else if (const auto c = std::ranges::find(colonnes, colonne_de_reference(element), &Colonne::nom);
                   c != colonnes.end()) {
            // Without its FOREIGN KEY part, the constraint of the table can be written behind a
            // single column.
            c->reference = remplacer(element, std::string(CLE) + c->nom + ") ", "");
        }
    }
    return colonnes;
}

Creation lire_creation(std::string_view instruction) {
    auto mots = premiers_mots(instruction, 16);
    mots.resize(20);  // a short statement reads as one that ends in empty words
    std::size_t i = 0;
    // Moves on only when the word is the one expected, so a test for an optional word costs
    // nothing when it is absent.
    const auto suit = [&](std::string_view mot) { return mots[i] == mot && ++i; };

    if (suit("alter") && suit("table")) {
        const std::string table = mots[i++];
        if (suit("modify") && suit("column")) return {Creation::ORDRE, table + "." + mots[i], table};
        if (!suit("add")) return {};
        if (suit("constraint")) {
            // Steps over the name of the constraint. What follows FOREIGN KEY is the column, as
            // parentheses were dropped with the other non-names.
            ++i;
            return suit("foreign") && suit("key") ? Creation{Creation::REFERENCE, table + "." + mots[i], table} : Creation{};
        }
        suit("column");
        return {Creation::COLONNE, table + "." + mots[i], table};
    }
    // An ALTER of something other than a table has already moved `i` past its first word.
    i = 0;
    if (!suit("create")) return {};
    if (suit("or")) ++i;
    if (suit("sql")) i += 2;  // SECURITY INVOKER
    while (suit("unique") || suit("descending")) {
    }
    const std::string genre = mots[i++];
    if (suit("if")) i += 2;  // NOT EXISTS
    const std::string nom = mots[i++];
    // VIRTUAL was read as the kind and TABLE as the name, so the real name is the next word. Its
    // table is what follows the first underscore: "articles".
    if (genre == "virtual")
        return {Creation::TEXTE, mots[i], mots[i].substr(mots[i].find('_') + 1)};  // "virtual table texte_articles"
    if (genre == "table") return {Creation::TABLE, nom};
    if (genre == "view") return {Creation::VUE, nom};
    // `i` stands on ON here, and the table comes right after it.
    if (genre == "index") return {Creation::INDEX, nom, mots[i + 1]};
    if (genre == "procedure") return {Creation::PROCEDURE, nom};
    // The events between the name and the table vary in length, so the table is sought after ON,
    // or after FOR as Firebird writes it. The search ends at 16 at the latest, and `i + 1` stays
    // within the 20 words.
    if (genre == "trigger") {
        while (i < 16 && mots[i] != "on" && mots[i] != "for") ++i;
        return {Creation::TRIGGER, nom, mots[i + 1]};
    }
    return {};
}

std::string en_mysql(std::string_view instruction) {
    if (instruction.starts_with("DROP VIEW")) return {};
    std::string sql(instruction);
    // "AS INTEGER" goes before "INTEGER": a CAST in MySQL takes SIGNED, not BIGINT.
    traduire_mots(sql, {{"AS INTEGER", "AS SIGNED"},
                        {"AS VARCHAR", "AS CHAR"},
                        {"INTEGER", "BIGINT"},
                        {"REAL", "DECIMAL(18,6)"},
                        {"TEXT", "LONGTEXT"},
                        {"BLOB", "LONGBLOB"},
                        {"AUTOINCREMENT", "AUTO_INCREMENT"},
                        {"datetime('now','localtime')", "CAST(NOW() AS CHAR)"},
                        {"date('now','localtime')", "CAST(CURDATE() AS CHAR)"},
                        {"julianday", "TO_DAYS"},
                        {"INDEX IF NOT EXISTS", "INDEX"},
                        {"CREATE VIEW", "CREATE OR REPLACE SQL SECURITY INVOKER VIEW"}});
    // A reference inside ADD COLUMN is read and ignored here: it must be a constraint of its own.
    const Creation creation = lire_creation(sql);
    if (const std::size_t i = sql.find(" CONSTRAINT "), j = sql.find(" REFERENCES ");
        creation.genre == Creation::COLONNE && i != sql.npos && j != sql.npos) {
        const std::string colonne = creation.nom.substr(creation.table.size() + 1);
        // The later place is filled first, so that `i` still holds. "ADD COLUMN x BIGINT
        // CONSTRAINT fk REFERENCES b (code)" becomes "ADD COLUMN x BIGINT, ADD CONSTRAINT fk
        // FOREIGN KEY (x) REFERENCES b (code)".
        sql.insert(j, " FOREIGN KEY (" + colonne + ")");
        sql.insert(i, ", ADD");
    }
    return sql;
}

/// "SELECT 'a', 1" without a table: Firebird wants one, and pads the texts of a list to the longest unless they are computed.
static std::string avec_une_table(std::string_view instruction) {
    const auto mots = script_sql::mots(instruction);
    std::string sql;
    std::size_t ecrit = 0;
    for (std::size_t i = 0; i < mots.size(); ++i) {
        if (!mots[i].est("SELECT")) continue;
        const int profondeur = mots[i].profondeur;
        std::vector<std::size_t> textes;
        std::size_t fin = i + 1;
        // The list of this SELECT ends at its own FROM or UNION, or where its parentheses close;
        // words nested deeper are passed over.
        for (; fin < mots.size() && mots[fin].profondeur >= profondeur; ++fin) {
            if (mots[fin].profondeur == profondeur && (mots[fin].est("FROM") || mots[fin].est("UNION"))) break;
            if (mots[fin].texte.front() == '\'') textes.push_back(mots[fin].place + mots[fin].texte.size());
        }
        if (fin < mots.size() && mots[fin].est("FROM")) continue;
        const auto copier = [&](std::size_t jusque, std::string_view puis) {
            sql.append(instruction.substr(ecrit, jusque - ecrit)).append(puis);
            ecrit = jusque;
        };
        for (const std::size_t place : textes) copier(place, " || ''");
        // "SELECT 'a', 1" ends as "SELECT 'a' || '', 1 FROM RDB$DATABASE", the system table of
        // Firebird that has one row.
        copier(mots[fin - 1].place + mots[fin - 1].texte.size(), " FROM RDB$DATABASE");
    }
    return sql.append(instruction.substr(ecrit));
}

/// julianday(x) as the days since some day.
static void compter_les_jours(std::string& sql) {
    constexpr std::string_view FONCTION = "julianday(";
    for (std::size_t i; (i = sql.find(FONCTION)) != sql.npos;) {
        std::size_t fin = i + FONCTION.size();
        for (int ouvertes = 1; ouvertes > 0; ++fin) ouvertes += (sql[fin] == '(') - (sql[fin] == ')');
        // The end is written before the beginning, which would shift it. The old closing
        // parenthesis now closes DATEDIFF. An empty text becomes null instead of a failed CAST,
        // and ten characters keep the day without the time.
        sql.insert(fin - 1, ", ''), 10) AS DATE)");
        sql.replace(i, FONCTION.size(), "DATEDIFF(DAY, DATE '2000-01-01', CAST(LEFT(NULLIF(");
    }
}

std::string en_firebird(std::string_view instruction) {
    if (instruction.starts_with("DROP VIEW")) return {};
    if (instruction.starts_with("INSERT")) return avec_une_table(instruction);
    std::string sql(instruction);
    if (lire_creation(sql).genre == Creation::VUE) {
        traduire_mots(sql, {{"CREATE VIEW", "CREATE OR ALTER VIEW"},
                            {"INTEGER", "BIGINT"},
                            {"date('now','localtime')", "CAST(CURRENT_DATE AS VARCHAR(10))"}});
        compter_les_jours(sql);
        return sql;
    }
    if (lire_creation(sql).genre == Creation::TABLE) {
        auto liste = elements(sql);
        // These come back through references_firebird, which picks them by the same test: none is
        // lost or added twice.
        std::erase_if(liste, [](const std::string& element) { return !colonne_de_reference(element).empty(); });
        sql = sql.substr(0, sql.find('(') + 1) + joindre(liste, ", ") + ")";
    }
    // BLOB goes before TEXT, whose replacement holds the word BLOB and would be translated a
    // second time. The dates are matched with their parentheses, which a default of Firebird
    // doesn't take.
    traduire_mots(sql, {{"PRIMARY KEY AUTOINCREMENT", "GENERATED BY DEFAULT AS IDENTITY PRIMARY KEY"},
                        {"INTEGER", "BIGINT"},
                        {"REAL", "DECIMAL(18,6)"},
                        {"BLOB", "BLOB SUB_TYPE BINARY"},
                        {"TEXT", "BLOB SUB_TYPE TEXT"},
                        {"(datetime('now','localtime'))", "LOCALTIMESTAMP(0)"},
                        {"(date('now','localtime'))", "CURRENT_DATE"},
                        {"TABLE IF NOT EXISTS", "TABLE"},
                        {"INDEX IF NOT EXISTS", "INDEX"},
                        {"ADD COLUMN", "ADD"}});
    return sql;
}

std::vector<std::string> references_firebird(std::string_view table) {
    std::vector<std::string> references;
    for (const std::string& element : elements(table))
        if (!colonne_de_reference(element).empty())
            references.push_back("ALTER TABLE " + lire_creation(table).nom + " ADD " + element);
    return references;
}

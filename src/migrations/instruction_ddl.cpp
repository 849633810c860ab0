#include "migrations/instruction_ddl.h"

#include "base/textes.h"

#include <vector>

namespace {

bool est_lettre(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '$';
}

/// The first `n` words, in lower case, whatever stands between them.
std::vector<std::string> premiers_mots(std::string_view sql, std::size_t n) {
    std::vector<std::string> mots;
    for (std::size_t i = 0; i < sql.size() && mots.size() < n;) {
        const std::size_t debut = i;
        while (i < sql.size() && est_lettre(sql[i])) ++i;
        if (i > debut)
            mots.push_back(minuscules(sql.substr(debut, i - debut)));
        else
            ++i;
    }
    return mots;
}

void remplacer_mot(std::string& texte, std::string_view mot, std::string_view par) {
    for (std::size_t i = 0; (i = texte.find(mot, i)) != std::string::npos;) {
        const std::size_t fin = i + mot.size();
        const bool entier = (i == 0 || !est_lettre(texte[i - 1])) && (fin == texte.size() || !est_lettre(texte[fin]));
        if (entier) texte.replace(i, mot.size(), par);
        i += entier ? par.size() : mot.size();
    }
}

}  // namespace

Creation lire_creation(std::string_view instruction) {
    auto mots = premiers_mots(instruction, 16);
    mots.resize(20);  // a short statement reads as one that ends in empty words
    std::size_t i = 0;
    const auto suit = [&](std::string_view mot) { return mots[i] == mot && ++i; };

    if (suit("alter") && suit("table")) {
        const std::string table = mots[i++];
        if (suit("modify") && suit("column")) return {Creation::ORDRE, table + "." + mots[i], table};
        if (!suit("add")) return {};
        if (suit("constraint")) {
            ++i;
            return suit("foreign") && suit("key") ? Creation{Creation::REFERENCE, table + "." + mots[i], table} : Creation{};
        }
        suit("column");
        return {Creation::COLONNE, table + "." + mots[i], table};
    }
    i = 0;
    if (!suit("create")) return {};
    if (suit("or")) ++i;
    if (suit("sql")) i += 2;  // SECURITY INVOKER
    while (suit("unique") || suit("descending")) {
    }
    const std::string genre = mots[i++];
    if (suit("if")) i += 2;  // NOT EXISTS
    const std::string nom = mots[i++];
    if (genre == "virtual")
        return {Creation::TEXTE, mots[i], mots[i].substr(mots[i].find('_') + 1)};  // "virtual table texte_articles"
    if (genre == "table") return {Creation::TABLE, nom};
    if (genre == "view") return {Creation::VUE, nom};
    if (genre == "index") return {Creation::INDEX, nom, mots[i + 1]};
    if (genre == "procedure") return {Creation::PROCEDURE, nom};
    if (genre == "trigger") {
        while (i < 16 && mots[i] != "on" && mots[i] != "for") ++i;
        return {Creation::TRIGGER, nom, mots[i + 1]};
    }
    return {};
}

std::string en_mysql(std::string_view instruction) {
    if (instruction.starts_with("DROP VIEW")) return {};
    std::string sql(instruction);
    for (const auto& [sqlite, ici] : {std::pair{"AS INTEGER", "AS SIGNED"},
                                      {"INTEGER", "BIGINT"},
                                      {"REAL", "DECIMAL(18,6)"},
                                      {"TEXT", "LONGTEXT"},
                                      {"BLOB", "LONGBLOB"},
                                      {"AUTOINCREMENT", "AUTO_INCREMENT"},
                                      {"datetime('now','localtime')", "CAST(NOW() AS CHAR)"},
                                      {"date('now','localtime')", "CAST(CURDATE() AS CHAR)"},
                                      {"julianday", "TO_DAYS"},
                                      {"INDEX IF NOT EXISTS", "INDEX"},
                                      {"CREATE VIEW", "CREATE OR REPLACE SQL SECURITY INVOKER VIEW"}})
        remplacer_mot(sql, sqlite, ici);
    // A reference inside ADD COLUMN is read and ignored here: it must be a constraint of its own.
    const Creation creation = lire_creation(sql);
    if (const std::size_t i = sql.find(" CONSTRAINT "), j = sql.find(" REFERENCES ");
        creation.genre == Creation::COLONNE && i != sql.npos && j != sql.npos) {
        const std::string colonne = creation.nom.substr(creation.table.size() + 1);
        sql.insert(j, " FOREIGN KEY (" + colonne + ")");
        sql.insert(i, ", ADD");
    }
    return sql;
}

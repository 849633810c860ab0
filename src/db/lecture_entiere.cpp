#include "db/lecture_entiere.h"

#include "base/erreurs.h"
#include "db/model_def.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace lecture_entiere {

static thread_local bool surveillee = false;

void surveiller() {
    surveillee = true;
}

Permise::Permise() : avant_(std::exchange(surveillee, false)) {}

Permise::~Permise() {
    surveillee = avant_;
}

#ifndef NDEBUG
/// The table or view that `SELECT … FROM table` reads whole: nothing counts or groups its rows, nor chooses among them. What
/// chooses a few is a parameter: "WHERE deleted = 0" leaves nearly all.
static std::string lue_entiere(std::string_view sql) {
    std::string texte;
    for (const char c : sql) texte += std::isspace(static_cast<unsigned char>(c)) ? ' ' : static_cast<char>(std::toupper(c));
    const auto depuis = texte.find(" FROM ");
    if (!texte.starts_with("SELECT ") || depuis == texte.npos) return {};
    for (const char* choisit : {"?", " GROUP BY ", " LIMIT ", " ROWS ", " FETCH ", "COUNT(", "SUM(", "MAX(", "MIN(", "DISTINCT "})
        if (texte.find(choisit) != texte.npos) return {};
    const auto debut = depuis + 6;
    std::string table = texte.substr(debut, texte.find_first_of(" ,)", debut) - debut);
    std::ranges::transform(table, table.begin(), [](unsigned char c) { return std::tolower(c); });
    return table;
}
#endif

void refuser([[maybe_unused]] std::string_view sql) {
#ifndef NDEBUG
    if (!surveillee || !tables_du_programme) return;
    const std::string table = lue_entiere(sql);
    const auto& tables = tables_du_programme();
    if (!table.empty() &&
        std::ranges::any_of(tables, [&](const ModelDef* t) { return t->grande && (t->table == table || t->vue == table); }))
        throw std::logic_error("A screen reads the whole of " + table +
                               ", which grows for years; lists page by modeles::search: " + std::string(sql));
#endif
}

}  // namespace lecture_entiere

#include "db/lecture_entiere.h"

#include "base/erreurs.h"
#include "base/textes.h"
#include "db/model_def.h"
#include "db/script_sql.h"

#include <algorithm>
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
/// Columns that share a large table out in a few parts: who names one of them still reads a good part of it.
static bool partage(const script_sql::Mot& colonne) {
    const auto nom = colonne.texte.substr(colonne.texte.rfind('.') + 1);
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"type_document", "sens", "tiers_type", "statut", "deleted", "archive"},
        [&](std::string_view autre) { return egal_sans_casse(nom, autre); });
}

/// The table or view that `SELECT … FROM table` reads whole: nothing counts or groups its rows, nor chooses among them. What
/// chooses a few is a parameter that a column is equal to: "WHERE deleted = 0" leaves nearly all, and so does "date > ?".
static std::string lue_entiere(std::string_view sql) {
    const auto mots = script_sql::mots(sql);
    if (mots.empty() || !mots.front().est("SELECT")) return {};
    std::string table;
    for (std::size_t i = 1; i < mots.size(); ++i) {
        const auto& mot = mots[i];
        if (table.empty() && mot.est("FROM")) {
            if (i + 1 == mots.size()) return {};
            table = minuscules(mots[i + 1].texte);
        }
        for (const char* choisit : {"GROUP", "LIMIT", "ROWS", "FETCH", "COUNT", "SUM", "MAX", "MIN", "DISTINCT"})
            if (mot.est(choisit)) return {};
        if (table.empty() || mot.texte != "?") continue;
        const auto& avant = mots[i - 1];
        const bool compare = avant.texte == "<" || avant.texte == ">" || mots[i - 2].texte == "<" || mots[i - 2].texte == ">" ||
                             avant.est("BETWEEN") || (i > 2 && mots[i - 3].est("BETWEEN"));
        if (!compare && !(avant.texte == "=" && partage(mots[i - 2]))) return {};
    }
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

#include "db/lecture_entiere.h"

#include "base/erreurs.h"
#include "base/textes.h"
#include "db/model_def.h"
#include "db/script_sql.h"

#include <algorithm>
#include <span>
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
using script_sql::Mot;
using Mots = std::span<const Mot>;

static bool est_parmi(const Mot& mot, std::initializer_list<std::string_view> autres) {
    return std::ranges::any_of(autres, [&](std::string_view autre) { return mot.est(autre); });
}

/// Columns that share a large table out in a few parts: who names one of them still reads a good part of it.
static bool partage(Mot colonne) {
    colonne.texte.remove_prefix(colonne.texte.rfind('.') + 1);
    return est_parmi(colonne, {"type_document", "sens", "tiers_type", "statut", "deleted", "archive"});
}

/// Whether the condition around a parameter chooses a few rows: "numero = ?" and "numero IN (?, ?)" do; "date >= CAST(? AS
/// DATE)", "date LIKE ?", "numero <> ?" and "statut = ?" leave a good part of them.
static bool choisit(Mots mots, Mots::iterator parametre) {
    const auto relie = [](const Mot& mot) { return est_parmi(mot, {"WHERE", "AND", "OR", "ON", "ORDER"}); };
    auto mot = parametre;
    while (mot != mots.begin() && !relie(*mot)) --mot;
    bool choisit = false, date = false;
    for (++mot; mot != mots.end() && !relie(*mot); ++mot) {
        date |= mot->texte.find("date_") != mot->texte.npos;
        if (est_parmi(*mot, {"<", ">", "!", "NOT", "BETWEEN"}) || (date && mot->est("LIKE"))) return false;
        const bool fonction = mot + 1 != mots.end() && (mot + 1)->est("(");
        choisit |= mot->est_nom() && !fonction && !partage(*mot);
    }
    return choisit;
}

static bool grandit(std::string_view table) {
    const auto& tables = tables_du_programme();
    return std::ranges::any_of(tables, [&](const ModelDef* t) { return t->grande && (t->table == table || t->vue == table); });
}

/// The large table or view that `SELECT … FROM table` reads whole: nothing counts or groups its rows, nor chooses a few among
/// them.
static std::string lue_entiere(Mots mots) {
    if (mots.empty() || !mots.front().est("SELECT")) return {};
    const int dehors = mots.front().profondeur;
    const auto au_dehors = [&](std::initializer_list<std::string_view> autres) {
        return std::ranges::find_if(mots, [&](const Mot& m) { return m.profondeur == dehors && est_parmi(m, autres); });
    };
    if (const auto suite = au_dehors({"UNION"}); suite != mots.end()) {
        if (au_dehors({"LIMIT", "ROWS", "FETCH"}) != mots.end()) return {};
        const std::string table = lue_entiere({mots.begin(), suite});
        return table.empty()
                   ? lue_entiere({std::find_if(suite, mots.end(), [](const Mot& m) { return m.est("SELECT"); }), mots.end()})
                   : table;
    }
    std::string table;
    int sous_requete = 0;  // among the columns: what it counts or chooses is its own
    for (auto mot = mots.begin() + 1; mot != mots.end(); ++mot) {
        if (sous_requete && mot->profondeur >= sous_requete) continue;
        sous_requete = table.empty() && mot->est("SELECT") ? mot->profondeur : 0;
        if (table.empty() && mot->est("FROM") && mot->profondeur == dehors) {
            if (++mot == mots.end()) return {};
            table = minuscules(mot->texte);
            if (mot->est("(")) {  // FROM (SELECT …)
                const auto debut = mot + 1;
                mot = std::find_if(debut, mots.end(), [&](const Mot& m) { return m.profondeur == dehors; });
                table = lue_entiere({debut, mot});
                if (table.empty() || mot == mots.end()) return table;
            }
        }
        if (est_parmi(*mot, {"GROUP", "LIMIT", "ROWS", "FETCH", "COUNT", "SUM", "AVG", "MAX", "MIN", "DISTINCT"})) return {};
        if (!table.empty() && mot->est("?") && choisit(mots, mot)) return {};
    }
    return grandit(table) ? table : std::string();
}
#endif

void refuser([[maybe_unused]] std::string_view sql) {
#ifndef NDEBUG
    if (!surveillee || !tables_du_programme) return;
    const std::string table = lue_entiere(script_sql::mots(sql));
    if (!table.empty())
        throw std::logic_error("A screen reads the whole of " + table +
                               ", which grows for years; lists page by modeles::search: " + std::string(sql));
#endif
}

}  // namespace lecture_entiere

// How `DatabaseWorker` finds rows by the words that they hold.

#include "base/textes.h"
#include "db/database_worker.h"
#include "db/pilote.h"

/// No column that is searched holds so much, and to look for it takes minutes; nor a byte of 0, which ends a question to the
/// index.
static bool peut_se_trouver(std::string_view mot) {
    constexpr std::size_t OCTETS_MAX = 2000;
    return mot.size() <= OCTETS_MAX && mot.find('\0') == mot.npos;
}

std::string DatabaseWorker::mot_expr(std::string_view colonne, std::string_view mot, Params& params, Jokers jokers) const {
    // Phones are stored in groups, "074 12 34 56", and looked for in one go.
    const auto nom = colonne.substr(colonne.rfind('.') + 1);
    const bool compose = mot.size() >= 6 && mot.find_first_not_of("0123456789") == mot.npos;
    if (compose && (nom == "mobile" || nom.find("telephone") != nom.npos))
        return pilote_ouvert().mot_expr("REPLACE(" + std::string(colonne) + ", ' ', '')", mot, params, jokers);
    return pilote_ouvert().mot_expr(colonne, mot, params, jokers);
}

/// What the index of texts is asked for: the words of `mots` that it can find, which leave the list.
std::string DatabaseWorker::cherche_par_index(std::string_view table, const std::vector<std::string>& colonnes, Jokers jokers,
                                              std::vector<std::string>& mots) {
    if (!est_sqlite() || !std::ranges::all_of(mots, peut_se_trouver)) return {};
    const std::lock_guard verrou(verrou_);
    const Table& indexees = decrire("texte_" + std::string(table));
    if (!std::all_of(colonnes.begin(), colonnes.end(), [&](const auto& c) { return indexees.contains(c); })) return {};
    std::vector<std::string> cherches;
    std::erase_if(mots, [&](const std::string& mot) {
        // It knows groups of three letters, each for itself; fewer begin one.
        const auto lettres = nb_caracteres(plier(mot));
        if (!lettres || (jokers == Jokers::ACTIFS && mot.find_first_of("%_") != mot.npos)) return false;
        cherches.push_back('"' + remplacer(mot, "\"", "\"\"") + (lettres < 3 ? "\"*" : "\""));
        return true;
    });
    if (cherches.empty()) return {};
    // To name them all costs it a fifth more.
    const std::string ou = colonnes.size() == indexees.size() ? "" : "{" + joindre(colonnes, " ") + "} : ";
    return ou + "(" + joindre(cherches, " AND ") + ")";
}

static constexpr std::string_view DEMANDE_A_L_INDEX = " MATCH ?";

std::string DatabaseWorker::cles_par_index(std::string_view table) {
    const std::string index = "texte_" + std::string(table);
    return "SELECT rowid FROM " + index + " WHERE " + index + std::string(DEMANDE_A_L_INDEX);
}

bool DatabaseWorker::passe_par_un_index(std::string_view sql) {
    return sql.find(DEMANDE_A_L_INDEX) != sql.npos;
}

std::string DatabaseWorker::contient_expr(std::string_view table, const std::vector<std::string>& colonnes,
                                          std::vector<std::string> mots, Params& params, std::string_view alias, Jokers jokers) {
    if (!std::ranges::all_of(mots, peut_se_trouver)) return "1 = 0";
    const std::string prefixe = alias.empty() ? "" : std::string(alias) + ".";
    std::vector<std::string> et;
    if (auto cherche = cherche_par_index(table, colonnes, jokers, mots); !cherche.empty()) {
        params.emplace_back(std::move(cherche));
        et.push_back(prefixe + "id IN (" + cles_par_index(table) + ")");
    }
    for (const auto& mot : mots) {
        std::vector<std::string> ou;
        for (const auto& colonne : colonnes) ou.push_back(mot_expr(prefixe + colonne, mot, params, jokers));
        // Firebird looks for the next word too where the answer is neither yes nor no, in empty columns.
        et.push_back("(" + joindre(ou, " OR ") + (est_firebird() ? ") IS TRUE" : ")"));
    }
    return joindre(et, " AND ");
}

bool DatabaseWorker::est_courant(std::string_view table, const std::vector<std::string>& colonnes, std::vector<std::string> mots,
                                 Jokers jokers) {
    const auto cherche = cherche_par_index(table, colonnes, jokers, mots);
    return !cherche.empty() && fetch_all(cles_par_index(table), {cherche}, {1, 5 * BEAUCOUP}).size() == 1;
}

std::string DatabaseWorker::textes_reunis(std::string_view table) {
    const std::lock_guard verrou(verrou_);
    const std::string textes = "texte_" + std::string(table);
    return est_sqlite() || decrire(textes).empty() ? "" : textes;
}

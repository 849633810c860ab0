#include "db/pilote.h"

#include "db/script_sql.h"
#include "utils/langues.h"

#include <mutex>
#include <unordered_map>

namespace {

constexpr std::size_t PRETES_MAX = 200;

}  // namespace

bool disque_plein::est_dit(std::string_view texte) {
    for (const char* mots : {"No space left on device", "not enough space on the disk", "disk is full"})
        if (texte.find(mots) != texte.npos) return true;
    return false;
}

ErreurBase disque_plein::erreur() {
    return {ErreurBase::REFUSEE,
            tr("Le disque de la base de données est plein : rien n'est enregistré.\n\nLibérez de la place, puis recommencez.")};
}

ErreurBase lecture_seule() {
    return {ErreurBase::REFUSEE,
            tr("La base de données est en lecture seule : rien n'est enregistré.\n\nRendez-la modifiable, puis ouvrez-la de "
               "nouveau.")};
}

std::string en_clair(ErreurBase::Genre genre, std::string_view texte) {
    if (genre == ErreurBase::OCCUPEE) return tr("Un autre poste travaille sur ces données. Réessayez dans un instant.");
    if (genre == ErreurBase::CONNEXION) return tr("La base de données ne répond plus. Vérifiez la connexion, puis réessayez.");
    return std::string(texte);
}

void Instruction::refuser_params(std::size_t donnes, std::size_t attendus) {
    throw ErreurBase(ErreurBase::AUTRE, std::to_string(donnes) + " valeurs pour " + std::to_string(attendus) + " marques");
}

std::string Pilote::mot_expr(std::string_view colonne, std::string_view mot, Params& params, Jokers jokers) const {
    std::string motif = "%";
    for (const char c : mot) {
        if (jokers == Jokers::ECHAPPES && (c == '!' || c == '%' || c == '_')) motif += '!';
        motif += c;
    }
    params.emplace_back(motif + '%');
    return like_expr(colonne, jokers);
}

#if !defined(NDEBUG) && defined(__linux__)
extern "C" const char __executable_start, _end;  // where the program lies, as its linker says

/// A value that was put into a text, where a parameter belongs, shows as soon as it changes: two texts of one form then differ
/// between their quotes. One that stands whole in the program holds nobody's words.
static void exiger_parametres(std::string_view sql) {
    const bool entier = sql.data() >= &__executable_start && sql.data() < &_end;
    if (entier || sql.starts_with("INSERT INTO texte_")) return;  // the commands of an index of texts
    static std::mutex verrou;
    static std::unordered_map<std::string, std::string> mots_par_forme;
    std::string forme, mots;
    for (std::size_t i = 0; i < sql.size();) {
        const std::size_t fin = sql[i] == '\'' ? std::min(sql.find('\'', i + 1), sql.size() - 1) + 1 : i + 1;
        (sql[i] == '\'' ? mots : forme) += sql.substr(i, fin - i);
        if (sql[i] == '\'') forme += '\'';
        i = fin;
    }
    const std::lock_guard tenu(verrou);
    const auto [connue, nouvelle] = mots_par_forme.try_emplace(std::move(forme), mots);
    affirmer(nouvelle || connue->second == mots,
             ("A value stands in an SQL text instead of its parameters: " + std::string(sql)).c_str());
}
#else
static void exiger_parametres(std::string_view) {}
#endif

std::unique_ptr<Instruction> Pilote::prendre(std::string_view sql) {
    const auto trouvee = pretes_.find(sql);
    if (trouvee != pretes_.end() && trouvee->second.instruction) {
        trouvee->second.usage = ++usages_;
        return std::move(trouvee->second.instruction);
    }
    exiger_parametres(sql);
    return preparer(script_sql::normaliser_marques(sql));
}

void Pilote::rendre(std::string_view sql, std::unique_ptr<Instruction> instruction) {
    if (const auto place = pretes_.find(sql); place != pretes_.end()) {
        place->second.instruction = std::move(instruction);
        return;
    }
    if (pretes_.size() >= PRETES_MAX)
        pretes_.erase(std::min_element(pretes_.begin(), pretes_.end(),
                                       [](const auto& a, const auto& b) { return a.second.usage < b.second.usage; }));
    pretes_.emplace(sql, Prete{std::move(instruction), ++usages_});
}

std::string Pilote::avec_page(std::string_view sql, const Page& page) const {
    std::string resultat(sql);
    if (page.limit || page.offset) resultat += " LIMIT " + std::to_string(page.limit.value_or(INT64_MAX));
    if (page.offset) resultat += " OFFSET " + std::to_string(*page.offset);
    return resultat;
}

std::string Pilote::sql_insert(std::string_view table, const Row& data, std::string_view, bool) const {
    return insertion(table, data);
}

std::string Pilote::insertion(std::string_view table, const Row& data) {
    std::string sql, marques;
    sql.reserve(64 + data.size() * 24);
    sql.append("INSERT INTO ").append(table).append(" (");
    for (std::size_t i = 0; i < data.size(); ++i) {
        sql.append(i ? ", " : "").append(data.nom(i));
        marques.append(i ? ", ?" : "?");
    }
    return sql.append(") VALUES (").append(marques).append(")");
}

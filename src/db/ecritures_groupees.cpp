#include "db/ecritures_groupees.h"

#include "base/textes.h"
#include "db/script_sql.h"

#include <charconv>
#include <cmath>
#include <unordered_map>

namespace ecritures_groupees {

namespace {

constexpr std::size_t TEXTE_MAX = 16000;  // bytes; Firebird takes four times that, quotes included

bool convient(const Value& valeur) {
    if (valeur.attendue()) return true;
    if (valeur.est_reel()) return std::isfinite(valeur.reel());
    if (valeur.est_octets()) return false;
    return !valeur.est_texte() || (valeur.vue().size() <= TEXTE_MAX && valeur.vue().find('\0') == std::string_view::npos);
}

std::string en_texte(const Value& valeur) {
    if (valeur.est_null()) return "NULL";
    if (valeur.est_texte()) return "'" + remplacer(valeur.texte(), "'", "''") + "'";
    std::string nombre = valeur.texte();
    if (valeur.est_reel()) {  // with its exponent: without, it is a decimal, which adds up otherwise
        char chiffres[40];
        nombre.assign(chiffres, std::to_chars(chiffres, std::end(chiffres), valeur.reel(), std::chars_format::scientific).ptr);
    }
    return nombre.front() == '-' ? "(" + nombre + ")" : nombre;  // two dashes begin a comment
}

/// The marks of a text that is one statement and says all that it does: nothing ends it outside its quotes, no comment hides a
/// part.
std::optional<std::size_t> marques(std::string_view sql) {
    std::size_t marques = 0;
    for (std::size_t i = 0; i < sql.size();) {
        const std::size_t fin = script_sql::fin_protegee(sql, i);
        if (sql[i] == ';' || sql[i] == '#' || (fin != i && (sql[i] == '-' || sql[i] == '/'))) return {};
        marques += fin == i && sql[i] == '?';
        i = std::max(fin, i + 1);
    }
    return marques;
}

std::size_t rang_de(std::span<const EcritureDifferee> toutes, std::size_t avant, const Value& valeur) {
    for (std::size_t i = avant; i-- > 0;)
        if (toutes[i].reponse.get() == valeur.attendue()) return i;
    return avant;
}

}  // namespace

bool s_ecrivent(std::string_view sql, const Params& params) {
    return std::ranges::all_of(params, convient) && marques(sql) == std::optional(params.size());
}

bool conviennent(std::string_view sql, const Params& params) {
    return (sql.starts_with("INSERT INTO ") || sql.starts_with("UPDATE ") || sql.starts_with("DELETE FROM ")) &&
           !sql.starts_with("UPDATE OR ") && s_ecrivent(sql, params);
}

std::string en_texte(std::span<const EcritureDifferee> toutes, std::size_t rang,
                     const std::function<std::string(std::size_t)>& variable) {
    const EcritureDifferee& e = toutes[rang];
    const std::string_view sql = e.sql;
    std::string texte;
    auto valeur = e.params.begin();
    for (std::size_t i = 0; i < sql.size();) {
        const std::size_t fin = script_sql::fin_protegee(sql, i);
        if (fin != i || sql[i] != '?') {
            texte.append(sql.substr(i, std::max<std::size_t>(fin - i, 1)));
            i = std::max(fin, i + 1);
            continue;
        }
        const std::size_t source = valeur->attendue() ? rang_de(toutes, rang, *valeur) : rang;
        texte += source < rang ? variable(source) : en_texte(*valeur);
        ++valeur;
        ++i;
    }
    return texte;
}

std::vector<bool> regardees(std::span<const EcritureDifferee> toutes) {
    std::unordered_map<const ValeurAttendue*, long> ici;  // how often these name it
    for (const EcritureDifferee& e : toutes)
        for (const Value& v : e.params)
            if (v.attendue()) ++ici[v.attendue()];
    std::vector<bool> regardees;
    for (const EcritureDifferee& e : toutes) regardees.push_back(e.reponse && e.reponse.use_count() > 1 + ici[e.reponse.get()]);
    return regardees;
}

}  // namespace ecritures_groupees

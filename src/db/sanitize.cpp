/*
 * Each column goes through the first kind that lists it, in the order key, amount, flag, then
 * date; a copy of the row is changed and returned, so the caller's stays as it was.
 */
#include "db/sanitize.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"

#include <algorithm>

namespace {

bool parmi(GenresDeColonnes::Noms noms, std::string_view nom) {
    return std::find(noms.begin(), noms.end(), nom) != noms.end();
}

bool est_instant_sql(const Value& valeur) {
    return valeur.est_texte() && parmi({"current_date", "current_time", "current_timestamp", "date('now')", "datetime('now')"},
                                       minuscules(rogner(valeur.vue())));
}

Value cle(const Value& valeur) {
    // Text that can't be read as a whole number counts as 0, and 0 becomes null: "12" gives 12,
    // "abc" and "0" give null.
    const std::int64_t id = valeur.est_texte() ? lire_entier(valeur.vue()).value_or(0) : valeur.entier();
    return id ? Value(id) : Value();
}

double reel(const Value& valeur) {
    return valeur.est_texte() ? lire_saisie(valeur.vue()).value_or(0) : valeur.reel();
}

Value date(const Value& valeur) {
    const std::string texte(rogner(valeur.texte()));
    return texte.empty() ? Value() : Value(texte);
}

}  // namespace

Row sanitize_row(const Row& data, const GenresDeColonnes& genres) {
    Row propre = data;
    for (std::size_t i = 0; i < propre.size(); ++i) {
        Value& valeur = propre.valeur(i);
        const std::string& nom = propre.nom(i);
        // The words for the present moment are tested before the dates, since date() would keep
        // "date('now')" as plain text.
        if (parmi(genres.cles, nom))
            valeur = cle(valeur);
        else if (parmi(genres.reels, nom))
            valeur = reel(valeur);
        else if (parmi(genres.entiers, nom))
            valeur = valeur.entier();
        else if (est_instant_sql(valeur))
            valeur = maintenant();
        else if (parmi(genres.dates, nom))
            valeur = date(valeur);
    }
    return propre;
}

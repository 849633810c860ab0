/*
 * Reads named arguments out of a JSON object and turns them into checked texts, numbers, dates,
 * lists and database values. The readers look a name up through lire(), where a missing argument
 * and a null are the same thing, then fall back on a default or refuse. A refusal is an
 * ErreurMetier that names the field, mostly built by refus(). Some readers are lenient instead:
 * entier() brings a number within its bounds, and quantite() takes what it can't read for 0.
 */
#include "passerelle/arguments.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "utils/langues.h"

#include <cmath>

namespace arguments {
namespace {

const Json& lire(const Json& args, const char* nom) {
    // Static, because a reference to it is returned and must outlive the call.
    static const Json ABSENT;
    const auto trouve = args.find(nom);
    return trouve == args.end() ? ABSENT : *trouve;
}

// 0, false and an empty list are values, not absences.
bool est_vide(const Json& valeur) {
    return valeur.is_null() || (valeur.is_string() && valeur.get_ref<const std::string&>().empty());
}

// A string comes without its quotes, anything else as JSON writes it: 12 gives "12".
std::string en_texte(const Json& valeur) {
    return valeur.is_string() ? valeur.get<std::string>() : json::texte(valeur);
}

ErreurMetier refus(const char* nom, const std::string& message, const char* raison) {
    return ErreurMetier::saisie(tr_valeur(nom, message), nom, raison);
}

}  // namespace

// The default replaces a missing or null value, not an empty string, which stays empty. `requis`
// looks at the result, so a default that isn't empty satisfies it. A `max` of 0 sets no limit.
std::string texte(const Json& args, const char* nom, const Texte& regles) {
    const Json& valeur = lire(args, nom);
    const std::string texte(valeur.is_null() ? regles.defaut : rogner(en_texte(valeur)));
    if (regles.requis && texte.empty()) throw refus(nom, tr("valeur attendue."), "requis");
    if (regles.max && nb_caracteres(texte) > regles.max) throw refus(nom, tr("trop long."), "trop long");
    return texte;
}

std::optional<double> nombre(const Json& args, const char* nom, bool requis) {
    const Json& valeur = lire(args, nom);
    if (est_vide(valeur)) {
        if (requis) throw refus(nom, tr("nombre attendu."), "requis");
        return {};
    }
    const auto lu = valeur.is_number() ? std::optional(valeur.get<double>())
                                       : lire_reel(valeur.is_string() ? valeur.get<std::string>() : "?");
    if (!lu) throw refus(nom, tr("nombre attendu."), "nombre");
    // Written as a negation so that NaN, for which any comparison is false, is refused too.
    if (!(std::abs(*lu) <= MAXIMUM)) throw refus(nom, tr("nombre trop grand."), "trop grand");
    return lu;
}

// A number beyond MAXIMUM is readable, so nombre() still refuses it.
double quantite(const Json& ligne) {
    const Json& valeur = lire(ligne, "quantite");
    const bool lisible = valeur.is_number() || (valeur.is_string() && lire_reel(valeur.get<std::string>()));
    return lisible ? nombre(ligne, "quantite").value_or(0) : 0;
}

std::int64_t entier(const Json& args, const char* nom, std::int64_t defaut, std::optional<std::int64_t> min,
                    std::optional<std::int64_t> max) {
    const Json& valeur = lire(args, nom);
    if (est_vide(valeur)) return defaut;
    std::int64_t n = 0;
    if (valeur.is_number()) {
        // Clamped before the cast, which is undefined for a double that doesn't fit. Decimals are
        // cut off: 3.9 gives 3, and -3.9 gives -3.
        n = static_cast<std::int64_t>(std::clamp(valeur.get<double>(), -MAXIMUM, MAXIMUM));
    } else {
        const auto lu = valeur.is_string() ? lire_entier(valeur.get<std::string>()) : std::nullopt;
        if (!lu) throw refus(nom, tr("entier attendu."), "entier");
        n = *lu;
    }
    // Out of bounds is corrected, not refused. The default has already been returned above and
    // isn't held to the bounds.
    if (min) n = std::max(n, *min);
    if (max) n = std::min(n, *max);
    return n;
}

bool booleen(const Json& args, const char* nom, bool defaut) {
    const Json& valeur = lire(args, nom);
    if (valeur.is_null()) return defaut;
    if (valeur.is_string()) {
        const std::string mot = minuscules(rogner(valeur.get<std::string>()));
        // Any other word is false, and so is an empty string: the default is for null alone.
        return mot == "1" || mot == "true" || mot == "vrai" || mot == "oui";
    }
    if (valeur.is_boolean()) return valeur.get<bool>();
    return valeur.is_number() ? valeur.get<double>() != 0 : !valeur.empty();
}

std::string jour(const Json& args, const char* nom, const std::string& defaut) {
    const Json& valeur = lire(args, nom);
    if (est_vide(valeur)) return defaut;
    const auto lu = Date::lire(en_texte(valeur));
    if (!lu) throw refus(nom, tr("date AAAA-MM-JJ attendue."), "date");
    // Written anew from the date that was read, not copied from the input.
    return lu->texte();
}

void exiger_lignes(const Json& lignes, const char* nom) {
    if (lignes.size() > LIGNES_MAX)
        throw ErreurMetier::saisie(tr("Au plus {n} lignes à la fois.", {{"n", LIGNES_MAX}}), nom, "trop");
}

Json liste(const Json& args, const char* nom, bool requise) {
    const Json& valeur = lire(args, nom);
    if (!valeur.is_null() && !valeur.is_array()) throw refus(nom, tr("liste attendue."), "liste");
    // A null counts as empty here, so a missing list is refused as well.
    if (requise && valeur.empty()) throw ErreurMetier::saisie(tr("Ajoutez au moins un article."), nom, "vide");
    if (requise) exiger_lignes(valeur, nom);
    // Callers get an array in each case and can loop over it without a test.
    return valeur.is_null() ? Json::array() : valeur;
}

// How many rows must be read to fill the page: a limit of 50 after an offset of 100 needs 150.
std::int64_t profondeur(const Json& args, std::int64_t defaut, std::int64_t max) {
    return entier(args, "limite", defaut, 1, max) + entier(args, "decalage", 0, 0, 100'000);
}

Value valeur(const Json& valeur, const char* nom) {
    if (valeur.is_null()) return {};
    if (valeur.is_string()) return valeur.get<std::string>();
    if (valeur.is_boolean()) return valeur.get<bool>() ? 1 : 0;
    if (!valeur.is_number()) throw refus(nom, tr("valeur simple attendue."), "valeur");
    if (!(std::abs(valeur.get<double>()) <= MAXIMUM)) throw refus(nom, tr("nombre trop grand."), "trop grand");
    // An integer stays one, instead of becoming a double on its way to the database.
    return valeur.is_number_integer() ? Value(valeur.get<std::int64_t>()) : Value(valeur.get<double>());
}

// The key tells which line and field to mark: rank 2 and "quantite" give "lignes.2.quantite".
ErreurMetier refus_ligne(std::size_t rang, const std::string& champ, const std::string& message) {
    return ErreurMetier(message, "REFUS_METIER", 422, {{"lignes." + std::to_string(rang) + "." + champ, message}});
}

}  // namespace arguments

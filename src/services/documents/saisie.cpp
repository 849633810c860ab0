/*
 * Turns what a form or a phone sent into a number, a date or a text, or refuses it with a
 * RefusDocument. The two readers of numbers share one parser and part only where it finds nothing:
 * `reel` falls back on its default, `nombre` throws with the name of the field.
 */
#include "services/documents/saisie.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "services/documents/refus_document.h"
#include "utils/langues.h"

#include <cmath>

namespace saisie {

namespace {

std::optional<double> lire(const Value& valeur) {
    if (valeur.est_texte()) return lire_saisie(valeur.vue());
    return valeur.est_nombre() && std::isfinite(valeur.reel()) ? std::optional(valeur.reel()) : std::nullopt;
}

}  // namespace

double reel(const Value& valeur, double defaut) {
    return lire(valeur).value_or(defaut);
}

double nombre(const Value& valeur, const std::string& champ) {
    if (const auto n = lire(valeur)) return *n;
    throw RefusDocument(RefusDocument::SAISIE, tr("{champ} : nombre attendu.", {{"champ", champ}}), {{champ, "nombre attendu"}});
}

std::string date(const Value& valeur, const std::string& champ) {
    // Nothing sent is no error here: it gives the empty text.
    if (valeur.est_vide()) return {};
    // A phone may leave out the zeros: 2026-3-5.
    auto morceaux = decouper(rogner(valeur.texte()).substr(0, 10), "-");
    // “2026-3-5T08:30” arrives cut to “2026-3-5T0”; its last piece “5T0” ends at the T and is
    // padded, which gives 2026-03-05.
    for (auto& morceau : morceaux) morceau = avec_zeros(rogner(morceau.substr(0, morceau.find_first_of(" T"))), 2);
    if (const auto jour = Date::lire(joindre(morceaux, "-"))) return jour->texte();
    throw RefusDocument(RefusDocument::SAISIE, tr("{champ} : date AAAA-MM-JJ attendue.", {{"champ", champ}}),
                        {{champ, "date AAAA-MM-JJ"}});
}

std::string texte(const Value& valeur, std::size_t longueur) {
    const std::string recu = valeur.texte();
    // Engines refuse such bytes in their own words, or keep them.
    if (recu.find('\0') != recu.npos || en_utf8(en_points(recu)) != recu)
        throw RefusDocument(RefusDocument::SAISIE, tr("Un texte envoyé contient des caractères illisibles."));
    // Blanks go before the cut, so they do not count towards `longueur`.
    return std::string(premiers_caracteres(rogner(recu), longueur));
}

}  // namespace saisie

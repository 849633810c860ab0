/*
 * Converts a stored value to the type asked for, and gives the caller's default where a value has
 * no such reading. The switches go by the index of the variant and depend on its order: 1 integer,
 * 2 double, 3 text, 4 bytes.
 */
#include "base/value.h"

#include "base/nombres.h"
#include "base/textes.h"

#include <cmath>

bool Value::est_vide() const {
    return est_null() || (est_texte() && rogner(vue()).empty());
}

std::string Value::texte(std::string_view defaut) const {
    const Contenu& v = this->v();
    switch (v.index()) {
        case 1: return std::to_string(std::get<std::int64_t>(v));
        case 2: return nombre_en_texte(std::get<double>(v));
        case 3: return std::get<std::string>(v);
        case 4: {
            const auto& octets = std::get<Octets>(v);
            return {octets.begin(), octets.end()};
        }
        default: return std::string(defaut);
    }
}

std::int64_t Value::entier(std::int64_t defaut) const {
    if (est_entier()) return std::get<std::int64_t>(v());
    if (est_texte())
        if (auto n = lire_entier(vue())) return *n;
    // NaN stands for "no number": it fails the comparison below, as infinity does, and so leads to
    // `defaut`. Decimals are cut toward zero: 3.9 gives 3.
    const double x = reel(std::nan(""));
    // 2^63 is the first double past the range.
    return std::abs(x) < 9223372036854775808.0 ? static_cast<std::int64_t>(x) : defaut;
}

double Value::reel(double defaut) const {
    const Contenu& v = this->v();
    switch (v.index()) {
        case 1: return static_cast<double>(std::get<std::int64_t>(v));
        case 2: return std::get<double>(v);
        case 3: return lire_reel(vue()).value_or(defaut);
        default: return defaut;
    }
}

// The view points into this value and lasts no longer than its text.
std::string_view Value::vue() const {
    const auto* texte = std::get_if<std::string>(&v());
    return texte ? std::string_view(*texte) : std::string_view();
}

Octets Value::octets() const {
    if (est_octets()) return std::get<Octets>(v());
    const auto texte = vue();
    // What is neither bytes nor text gives no bytes, as `vue` is then empty.
    return {texte.begin(), texte.end()};
}

bool operator==(const Value& a, const Value& b) {
    const auto &x = a.v(), &y = b.v();
    // An integer and a double are compared as numbers, so 3 equals 3.0. Other values of different
    // types are unequal.
    if (x.index() != y.index() && a.est_nombre() && b.est_nombre()) return a.reel() == b.reel();
    return x == y;
}

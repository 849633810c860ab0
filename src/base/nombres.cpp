/*
 * Both directions rest on two templates, one around std::from_chars and one around std::to_chars.
 * The readers of typed text first reduce it to signs, digits and points, then leave the verdict to
 * lire_reel, which also refuses infinities and NaN. Rounding takes a quick product where that is
 * sure, and otherwise writes the number and reads it back.
 */
#include "base/nombres.h"

#include "base/textes.h"

#include <array>
#include <charconv>
#include <cmath>

namespace {

template <typename T>
std::optional<T> lire(std::string_view texte) {
    texte = rogner(texte);
    // std::from_chars knows a minus but no plus. "+-5" keeps its plus, and so fails instead of
    // passing for -5.
    if (texte.starts_with('+') && !texte.starts_with("+-")) texte.remove_prefix(1);
    T x{};
    const auto [fin, erreur] = std::from_chars(texte.data(), texte.data() + texte.size(), x);
    if (erreur != std::errc{} || fin != texte.data() + texte.size()) return {};
    return x;
}

template <typename... Format>
std::string ecrire(double x, Format... format) {
    std::array<char, 400> tampon;  // the largest double has 309 digits before the point
    const auto r = std::to_chars(tampon.data(), tampon.data() + tampon.size(), x, std::chars_format::fixed, format...);
    std::string texte(tampon.data(), r.ptr);
    // -0.001 on two places comes out as "-0.00" and loses its sign here; "-0.01" keeps it.
    if (texte.starts_with('-') && texte.find_first_not_of("-0.") == std::string::npos) texte.erase(0, 1);
    return texte;
}

}  // namespace

double arrondi(double x, int decimales) {
    if (!std::isfinite(x) || decimales > 30) return x;
    if (decimales < 0) {
        const double pas = std::pow(10.0, -decimales);
        return std::nearbyint(x / pas) * pas;
    }
    if (std::abs(x) >= 4503599627370496.0) return x;  // 2^52: no fraction left
    // Away from a half the product tells which number is next, and its quotient is what reading that number gives.
    static constexpr std::array PUISSANCES = {1.0, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8};
    if (static_cast<std::size_t>(decimales) < PUISSANCES.size()) {
        const double unites = PUISSANCES[static_cast<std::size_t>(decimales)], y = x * unites, entier = std::nearbyint(y);
        // 2.675 on two places: the product is 267.5 although the number lies just below, so this
        // test fails and the text decides, with 2.67.
        if (std::abs(y - entier) < 0.5 - std::abs(y) * 1e-15) return entier / unites + 0.0;  // never -0
    }
    return *lire_reel(ecrire(x, decimales));
}

std::optional<std::int64_t> lire_entier(std::string_view texte) {
    return lire<std::int64_t>(texte);
}

std::optional<double> lire_reel(std::string_view texte) {
    const auto x = lire<double>(texte);
    return x && std::isfinite(*x) ? x : std::nullopt;
}

std::optional<double> lire_saisie(std::string_view texte) {
    std::string net;
    for (std::size_t i = 0; i < texte.size();) {
        if (const std::size_t n = longueur_blanc(texte.substr(i))) {
            i += n;
            continue;
        }
        net += texte[i] == ',' ? '.' : texte[i];
        ++i;
    }
    for (const std::string_view unite : {"%", "FCFA", "F", "XOF", "XAF"})
        if (net.size() > unite.size() && egal_sans_casse(std::string_view(net).substr(net.size() - unite.size()), unite)) {
            net.resize(net.size() - unite.size());
            break;
        }
    // Without this check lire_reel would also take "1e5".
    if (net.find_first_not_of("0123456789.-+") != std::string::npos) return {};
    return lire_reel(net);
}

double parse_num(std::string_view texte) {
    std::string net;
    for (const char c : texte) {
        if (c == ',')
            net += '.';
        else if ((c >= '0' && c <= '9') || c == '.' || c == '-')
            net += c;
    }
    // "1.500,50" becomes "1.500.50", which is no number, and gives 0.
    return lire_reel(net).value_or(0);
}

std::string nombre_en_texte(double x) {
    return ecrire(x);
}

std::string nombre_en_texte(double x, int decimales) {
    return ecrire(x, decimales);
}

std::string avec_zeros(std::string_view chiffres, std::size_t longueur) {
    return std::string(longueur - std::min(longueur, chiffres.size()), '0').append(chiffres);
}

std::string milliers(std::string_view nombre, std::string_view blanc) {
    const std::size_t debut = nombre.starts_with('-') ? 1 : 0;
    std::string texte(nombre);
    // From the right, so that no insertion moves a place still to come: in "-1234567.5" blanks go
    // in at 5, then at 2. The strict comparison keeps one from landing before the first digit.
    for (std::size_t i = std::min(nombre.find('.'), nombre.size()); i > debut + 3;) texte.insert(i -= 3, blanc);
    return texte;
}

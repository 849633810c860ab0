/*
 * Reads headers, session token and parameters out of a request, answering with an empty text or
 * the given default when one is missing, and decodes the text of URLs.
 */
#include "passerelle/requete.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "utils/crypto.h"

std::string Requete::entete(std::string_view nom) const {
    const auto trouve = entetes.find(minuscules(nom));
    return trouve == entetes.end() ? "" : trouve->second;
}

std::string Requete::jeton_session() const {
    const std::string valeur = entete("authorization");
    constexpr std::string_view PORTEUR = "bearer ";
    // A value shorter than the prefix is merely cut by the first substr and fails the comparison,
    // so the second never starts beyond its end.
    if (!egal_sans_casse(std::string_view(valeur).substr(0, PORTEUR.size()), PORTEUR)) return {};
    return std::string(rogner(std::string_view(valeur).substr(PORTEUR.size())));
}

std::string Requete::param(std::string_view nom, std::string_view defaut) const {
    const auto trouve = params.find(nom);
    return trouve == params.end() ? std::string(defaut) : trouve->second;
}

std::int64_t Requete::entier(std::string_view nom, std::int64_t defaut) const {
    return lire_entier(param(nom)).value_or(defaut);
}

Json corps_refus(std::string_view code, std::string_view message, Json champs) {
    return {{"code", code}, {"message", message}, {"champs", std::move(champs)}};
}

std::string decoder_url(std::string_view texte, bool plus_est_blanc) {
    std::string decode;
    for (std::size_t i = 0; i < texte.size(); ++i) {
        // Both digits must be there: "a%20b" gives "a b", while "a%2" and "%zz" stay as they are.
        // The loop itself steps over the third character.
        if (texte[i] == '%' && i + 2 < texte.size()) {
            if (const auto octet = crypto::lire_hexa(texte.substr(i + 1, 2))) {
                decode += static_cast<char>(octet->front());
                i += 2;
                continue;
            }
        }
        decode += plus_est_blanc && texte[i] == '+' ? ' ' : texte[i];
    }
    return decode;
}

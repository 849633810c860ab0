#include "passerelle/json.h"

#include <algorithm>
#include <cmath>

namespace json {

std::optional<Json> lire(std::string_view texte) {
    struct TropProfond {};
    try {
        Json lu = Json::parse(
            texte,
            [](int profondeur, Json::parse_event_t quoi, Json&) {
                using enum Json::parse_event_t;
                if (profondeur >= PROFONDEUR_MAX && (quoi == object_start || quoi == array_start)) throw TropProfond();
                return true;
            },
            false);
        return lu.is_discarded() ? std::nullopt : std::optional(std::move(lu));
    } catch (const TropProfond&) {
        return {};
    }
}

Json valeur(const Value& valeur) {
    if (valeur.est_entier()) return valeur.entier();
    if (valeur.est_reel()) return std::isfinite(valeur.reel()) ? Json(valeur.reel()) : Json();
    if (valeur.est_texte()) return valeur.texte();
    return nullptr;
}

Json ligne(const Row& ligne, const std::vector<std::string_view>& sans) {
    Json objet = Json::object();
    for (const auto& [nom, valeur] : ligne)
        if (std::ranges::find(sans, nom) == sans.end()) objet[nom] = json::valeur(valeur);
    return objet;
}

std::string texte(const Json& json) {
    return json.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace json

#include "passerelle/json.h"

#include <algorithm>
#include <cmath>

namespace json {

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

#include "passerelle/json.h"

#include <algorithm>
#include <cmath>

namespace json {

std::optional<Json> lire(std::string_view texte) {
    struct Demesure {};
    int valeurs = 0;
    try {
        Json lu = Json::parse(
            texte,
            [&](int profondeur, Json::parse_event_t quoi, Json&) {
                using enum Json::parse_event_t;
                const bool ouvre = quoi == object_start || quoi == array_start;
                if ((ouvre && profondeur >= PROFONDEUR_MAX) || ++valeurs > VALEURS_MAX) throw Demesure();
                return true;
            },
            false);
        return lu.is_discarded() ? std::nullopt : std::optional(std::move(lu));
    } catch (const Demesure&) {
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
        if (std::ranges::find(sans, nom) == sans.end()) ajouter(objet, nom, json::valeur(valeur));
    return objet;
}

void ajouter(Json& objet, std::string_view nom, Json valeur) {
    objet.get_ref<Json::object_t&>().emplace_back(std::string(nom), std::move(valeur));
}

std::string texte(const Json& json) {
    return json.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace json

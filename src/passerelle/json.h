#pragma once
// The JSON that phones send and receive. Keys keep the order in which they were written.

#include "base/row.h"

#include <nlohmann/json.hpp>
#include <optional>

using Json = nlohmann::ordered_json;

namespace json {

/// What somebody sends; nothing for what is no JSON, lies too deep, since the functions that walk through it call themselves once
/// a level, or is made of more values than any shop has: a large request is a photo. An object looks through all its members for
/// each new one, so that it may not have many.
std::optional<Json> lire(std::string_view texte);
inline constexpr int PROFONDEUR_MAX = 32, VALEURS_MAX = 1'000'000, MEMBRES_MAX = 1000;

/// Bytes, such as an image, become null: they travel as files.
Json valeur(const Value& valeur);
/// A row without these columns.
Json ligne(const Row& ligne, const std::vector<std::string_view>& sans = {});
/// A name that the object doesn't have yet. By its brackets it would first look through all that it has: a stock of 50,000
/// articles took seconds.
void ajouter(Json& objet, std::string_view nom, Json valeur);
/// Compact, with letters as they are; a damaged byte doesn't spoil the answer.
std::string texte(const Json& json);

}  // namespace json

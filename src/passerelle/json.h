#pragma once
// The JSON that phones send and receive. Keys keep the order in which they were written.

#include "base/row.h"

#include <nlohmann/json.hpp>

using Json = nlohmann::ordered_json;

namespace json {

/// Bytes, such as an image, become null: they travel as files.
Json valeur(const Value& valeur);
/// A row without these columns.
Json ligne(const Row& ligne, const std::vector<std::string_view>& sans = {});
/// Compact, with letters as they are; a damaged byte doesn't spoil the answer.
std::string texte(const Json& json);

}  // namespace json

#pragma once

#include <string_view>

/// The version of the software: one to four numbers joined by points.
inline constexpr const char* APP_VERSION = "1.0.0";
/// Who publishes it.
inline constexpr const char* APP_EDITEUR = "Brenwick";

/// No clock that is right shows an earlier day: one that does lost its battery.
inline constexpr std::string_view PREMIER_JOUR = "2026-06-01";

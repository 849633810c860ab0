#pragma once

/// The version of the software: one to four numbers joined by points.
inline constexpr const char* APP_VERSION = "1.0.0";

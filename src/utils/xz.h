#pragma once
// What was compressed as an `.xz` file, whole.

#include <filesystem>
#include <string>

namespace xz {

/// Throws std::runtime_error when the file is no such one, or damaged.
std::string lire(const std::filesystem::path& fichier);

}  // namespace xz

#pragma once
// A packaged build carries its resources inside the executable as a tar archive.

#include <filesystem>
#include <string_view>

namespace ressources {

/// Unpacks the resources of this build, once for each version, and returns their folder.
std::filesystem::path deballer();

/// Unpacks a tar archive of plain files into a folder. Names that would leave the folder are refused.
void extraire_tar(std::string_view archive, const std::filesystem::path& dossier);

}  // namespace ressources

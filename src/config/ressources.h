#pragma once
// A packaged build carries its resources inside the executable as a tar archive.

#include <filesystem>
#include <string_view>

namespace ressources {

/// The folder of this build's resources, whole: what is missing there is unpacked, at the first start and after somebody
/// emptied the cache. Folders of former versions go, unless one still runs.
std::filesystem::path deballer();

/// Brings a folder to hold all that a tar archive does: files, with their right to run, and links between them. What is there
/// already stays. Names and links that would leave the folder are refused.
void extraire_tar(std::string_view archive, const std::filesystem::path& dossier);

/// Deletes the other folders beside this one, but for those that a running program holds; and holds this one until the
/// program ends.
void garder_seul(const std::filesystem::path& dossier);

}  // namespace ressources

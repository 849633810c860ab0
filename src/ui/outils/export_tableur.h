#pragma once
// "Export Excel", as every list and report offers it.

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

class wxWindow;

/// Asks where, and lets `ecrire` write the file: it gives the number of rows, which the status bar tells. `nom` is
/// proposed, without extension. A `total` says that there were more. What the disk refuses is said in a box.
void exporter_tableur(wxWindow* parent, const std::string& nom,
                      const std::function<std::int64_t(const std::filesystem::path& chemin)>& ecrire, std::int64_t total = 0);

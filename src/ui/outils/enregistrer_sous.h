#pragma once
// Where a file that the user asked for goes.

#include <filesystem>
#include <optional>
#include <string>

class wxWindow;

/// Asks for a place, with the name `nom` proposed, and before it replaces a file. `filtre` names the format and its
/// extension: "PDF|*.pdf"; the extension is added when it was not typed. Nothing when the user gives up.
std::optional<std::filesystem::path> enregistrer_sous(wxWindow* parent, std::string_view titre, const std::string& nom,
                                                      const std::string& filtre);

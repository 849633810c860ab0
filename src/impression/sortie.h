#pragma once
// Files that the user gets: spreadsheets, PDFs.

#include <filesystem>
#include <string_view>

/// Replaces the file in one step. Throws ErreurMetier, with the system's reason, when it can't be written.
void ecrire_sortie(const std::filesystem::path& chemin, std::string_view contenu);
/// The same refusal, for a writer that fails before it has a content.
[[noreturn]] void refuser_sortie(std::string_view raison);

#pragma once
// The photos and documents of articles. Each has its column in `articles`, which holds the bare name of a file in the
// company's folder: what a column holds otherwise names no file.

#include "db/database_worker.h"

#include <filesystem>

namespace fichiers_articles {

/// Where the file of a column lies, whether or not it exists; nothing for what is no bare name. Nothing is created.
std::optional<std::filesystem::path> chemin(DatabaseWorker& db, std::string_view colonne, std::string_view nom);

/// Stores a file for an article and writes its name into this column alone; the one that it replaces goes last. Needs the
/// right to change articles. Throws an ErreurMetier or std::filesystem::filesystem_error, with everything left as it was.
std::string joindre(DatabaseWorker& db, std::string_view article_code, std::string_view colonne,
                    const std::filesystem::path& source);
/// Empties the column, then deletes the file.
void retirer(DatabaseWorker& db, std::string_view article_code, std::string_view colonne);

/// A name that no other station gives: article, column, moment and chance.
std::string nom_unique(std::string_view article_code, std::string_view colonne, std::string_view extension);

/// Drops the small JPEG of a photo that goes.
void oublier_miniature(const std::filesystem::path& photo);
/// The small JPEG of a photo, made once and kept beside it; the photo itself when none can be drawn and it is light.
std::optional<std::string> miniature(DatabaseWorker& db, std::string_view nom);
/// The same for the file itself, on any thread.
std::optional<std::string> miniature(const std::filesystem::path& photo);

}  // namespace fichiers_articles

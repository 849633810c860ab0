#pragma once
// The files that a company keeps beside its base: photos and documents. They lie in one folder a company, below a root
// that its stations may share over the network; the base holds bare names.

#include "db/database_worker.h"

#include <filesystem>

namespace fichiers_societe {

/// The name of the company's folder: made from hers the first time, then kept whatever she is called. Photos that were taken
/// before she had a name keep theirs.
std::string nom_dossier(DatabaseWorker& db);
/// Her folder, below the root of the settings, or below `repertoire`, a setting not saved yet. Nothing is created.
std::filesystem::path racine(DatabaseWorker& db, std::optional<std::string> repertoire = {});
/// Both make the folder when it is missing.
std::filesystem::path images(DatabaseWorker& db);
std::filesystem::path documents(DatabaseWorker& db);

/// What may be kept with a record, and opened by whoever sees it: a picture, a PDF or an office document, by the ending that the
/// system goes by. Anything else could be a program.
bool est_un_document(const std::filesystem::path& fichier);
/// Refuses what is none.
void exiger_document(const std::filesystem::path& fichier);

/// Her logo as this station reaches it: where the settings say, else the copy in her folder. It may be missing.
std::filesystem::path logo(DatabaseWorker& db, std::string_view chemin);
/// Puts that copy there: the logo was picked on one station, and all of them print it.
void partager_logo(DatabaseWorker& db, std::string_view chemin);

/// A folder picked on this station as the others reach it: that of a network drive by its server, \\serveur\partage.
std::string forme_reseau(std::string_view dossier);

}  // namespace fichiers_societe

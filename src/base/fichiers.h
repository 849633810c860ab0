#pragma once
// Reading files, and replacing them without ever leaving half of one.

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace fichiers {

/// The whole content; nothing when the file is missing. Throws std::filesystem::filesystem_error when it
/// exists and cannot be read.
std::optional<std::string> lire(const std::filesystem::path& chemin);

/// Writes beside the file, flushes to the disk, then moves into place: after a crash or on a full disk the
/// former content is whole. Creates the folder; keeps the permissions of a file it replaces, and `prive` gives
/// a new one to its owner alone. Throws std::filesystem::filesystem_error.
void ecrire(const std::filesystem::path& chemin, std::string_view contenu, bool prive = false);

/// Waits until the disk itself holds a file that was written: a power cut then finds it whole.
void mettre_a_l_abri(const std::filesystem::path& chemin);

/// A path as UTF-8 text, and back, on every system.
std::string en_texte(const std::filesystem::path& chemin);
std::filesystem::path en_chemin(std::string_view texte);
/// A text as part of a file name: every character but letters, digits, ".", "_" and "-" becomes "-".
std::string en_nom(std::string_view texte);

/// Whether this user may write a file, or into a folder.
bool modifiable(const std::filesystem::path& chemin);

/// The folders inside one, by name; none when it can't be read.
std::vector<std::filesystem::path> sous_dossiers(const std::filesystem::path& dossier);

/// A folder for this user alone, gone with the object and all that was put into it.
class DossierTemporaire {
public:
    explicit DossierTemporaire(std::string_view prefixe);
    ~DossierTemporaire();
    DossierTemporaire(const DossierTemporaire&) = delete;
    DossierTemporaire& operator=(const DossierTemporaire&) = delete;
    std::filesystem::path operator/(std::string_view nom) const { return chemin_ / en_chemin(nom); }

private:
    std::filesystem::path chemin_;
};

/// A path that a person wrote: a leading "~" is his home folder.
std::filesystem::path depuis_maison(std::string_view texte);

}  // namespace fichiers

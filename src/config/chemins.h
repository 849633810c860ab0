#pragma once
// Where files are: the resources that the program only reads, and the data that the station keeps.
// A development run uses the source tree for both. A packaged build is one executable: its resources are
// unpacked once for each version, its data lies beside it or, where its user may not write there, in his profile.
// The folder that VERNALIS_DONNEES names comes before all these.

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

struct Produit;

namespace chemins {

using Chemin = std::filesystem::path;

/// The first call of `main`: reads the path of the running executable, since an update renames the file.
void initialiser();
/// The executable as it was at the start, links followed.
const Chemin& executable();
/// True in a packaged build.
bool est_empaquete();

/// A library to load at run time: the one that lies beside the program, or inside it, else the name as it is, which the system
/// looks up.
Chemin bibliotheque(const char* nom);

/// True when the data lies in the user's profile: under Windows' program folders, and in any other folder of somebody else.
bool donnees_dans_profil();
/// Where the programs of this user keep what is his: a folder of each product.
Chemin profil();

/// Windows' own rule, written apart from Windows: whether `dossier` is one of the program folders or inside one.
bool sous_dossier_programmes(std::string_view dossier, const std::vector<std::string>& programmes);

}  // namespace chemins

/// A resource: resource_path("locales/en.json"). Nothing is created.
std::filesystem::path resource_path(std::string_view relatif = {});
/// A file of the station: user_data_path("config/user.ini"). An absolute path stays as it is. Nothing is created.
std::filesystem::path user_data_path(std::string_view relatif = {});
/// The same for another product of the suite, which this user may have on this computer.
std::filesystem::path user_data_path(const Produit& produit, std::string_view relatif);

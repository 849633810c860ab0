/*
 * Makes the desktop know the program, through registry values on Windows and through a launcher, a
 * type declaration and icons on Linux. The entry point installer picks the branch for the system
 * and runs it under sans_echec, so a step that throws skips those after it and leaves a log trace.
 * Every text is compared with what is already there before it is written, and only a real change
 * makes the desktop reload. Apart from that, nommer_les_bases touches nothing but the environment
 * of the running process.
 */
#include "utils/integration_bureau.h"

#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "utils/journal.h"

#include <cstdlib>

#ifdef _WIN32
#include <shlobj.h>
#include <windows.h>
#endif

namespace fs = std::filesystem;

namespace integration_bureau {
namespace {

// The same type stands in the declaration below and, with a dash for the slash, in the icon's file
// name in installer_lanceur: the three must change together.
constexpr const char* TYPE_MIME = "application/x-vernalis";
// The pattern alone tells the type: by their content these files are ordinary databases.
constexpr const char* DECLARATION_TYPE = R"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="application/x-vernalis">
    <comment>Vernalis file</comment>
    <comment xml:lang="fr">Fichier Vernalis</comment>
    <glob pattern="*.vnl" weight="80"/>
  </mime-type>
</mime-info>
)";

/// True when the file was written: it was missing, or another one.
bool ecrire_si_different(const fs::path& chemin, const std::string& contenu) {
    // A missing file gives an empty optional, which equals no text, not even an empty one, so it
    // gets written.
    if (fichiers::lire(chemin) == contenu) return false;
    fichiers::ecrire(chemin, contenu);
    return true;
}

/// Lets the desktop read a folder again. Without the tool it does so at its next session.
void regenerer(const std::string& outil, const fs::path& dossier) {
    if (processus::trouver(outil).empty()) return;
    if (processus::executer({outil, dossier.string()}, {.delai = std::chrono::seconds(30)}).expire)
        throw std::runtime_error(outil + " ne répond pas");
}

// Tries an image beside the executable, then a copy of the embedded one kept in the data folder,
// then the bare name, which the desktop looks up in its icon theme. An older copy still serves
// when the embedded image can't be read.
std::string choisir_icone(const fs::path& executable, const fs::path& embarquee, const fs::path& donnees) {
    if (const fs::path voisine = executable.parent_path() / "Vernalis.png"; fs::exists(voisine)) return voisine.string();
    const fs::path copie = donnees / "icons/Vernalis.png";
    if (const auto image = fichiers::lire(embarquee)) ecrire_si_different(copie, *image);
    return fs::exists(copie) ? copie.string() : "Vernalis";
}

#ifdef _WIN32

constexpr const char* DESINSTALLATION = "Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\Vernalis";

std::wstring large(const std::string& texte) {
    return fichiers::en_chemin(texte).wstring();
}

/// What the registry holds under this name, or by default for a key; empty without it.
std::string consulter(HKEY racine, const std::string& cle, const std::string& nom = {}) {
    // The size goes in as bytes, not characters. A value too long for the buffer makes the call
    // fail and reads as empty, like a missing one.
    wchar_t valeur[4096];
    DWORD taille = sizeof valeur;
    const bool lue =
        RegGetValueW(racine, large(cle).c_str(), large(nom).c_str(), RRF_RT_REG_SZ, nullptr, valeur, &taille) == ERROR_SUCCESS;
    return lue ? fichiers::en_texte(valeur) : std::string();
}

/// True when the value was written: it was missing, or another one.
bool inscrire(HKEY racine, const std::string& cle, const std::string& valeur, const std::string& nom = {}) {
    if (consulter(racine, cle, nom) == valeur) return false;
    const std::wstring texte = large(valeur);
    // REG_SZ data is counted in bytes with its closing zero: three characters give (3 + 1) * 2 =
    // 8.
    const auto octets = static_cast<DWORD>((texte.size() + 1) * sizeof(wchar_t));
    if (const LSTATUS erreur = RegSetKeyValueW(racine, large(cle).c_str(), large(nom).c_str(), REG_SZ, texte.c_str(), octets))
        throw std::system_error(erreur, std::system_category(), cle);
    return true;
}

#endif

}  // namespace

// The extension names a class, and the class carries the label, the icon and the command. The
// quotes keep a path with spaces in one piece: C:\A B\v.exe gives "C:\A B\v.exe" "%1", where %1 is
// the file that was double-clicked.
std::vector<std::pair<std::string, std::string>> cles_registre(const fs::path& executable) {
    const std::string chemin = "\"" + fichiers::en_texte(executable) + "\"", classe = "Vernalis.Fichier";
    return {{"Software\\Classes\\.vnl", classe},
            {"Software\\Classes\\" + classe, "Fichier Vernalis"},
            {"Software\\Classes\\" + classe + "\\DefaultIcon", chemin + ",0"},
            {"Software\\Classes\\" + classe + "\\shell\\open\\command", chemin + " \"%1\""}};
}

std::string contenu_lanceur(const fs::path& executable, const std::string& icone) {
    std::string commande;
    for (const char c : executable.string()) {
        // Inside the quotes of Exec these four signs need a backslash, and a percent is doubled
        // because it would open a field code such as %f: /opt/a$b 5% becomes /opt/a\$b 5%%.
        if (std::string_view("\\\"`$").find(c) != std::string_view::npos) commande += '\\';
        commande += c;
        if (c == '%') commande += c;
    }
    const std::string nom = executable.filename().string();
    return "[Desktop Entry]\nType=Application\nName=Vernalis\nComment=Gestion commerciale, stock, comptabilité et paie\nExec=\"" +
           commande + "\" %f\nPath=" + executable.parent_path().string() + "\nIcon=" + icone +
           "\nTerminal=false\nCategories=Office;Finance;\nMimeType=" + TYPE_MIME + ";\nStartupWMClass=" + nom +
           "\nStartupNotify=true\n";
}

fs::path installer_lanceur(const fs::path& executable, const fs::path& icone_embarquee) {
    const fs::path donnees = chemins::profil();
    // Chosen first, because the launcher's text holds the icon's path.
    const std::string icone = choisir_icone(executable, icone_embarquee, donnees);
    const fs::path lanceur = donnees / "applications" / (executable.filename().string() + ".desktop");
    if (ecrire_si_different(lanceur, contenu_lanceur(executable, icone)))
        regenerer("update-desktop-database", lanceur.parent_path());
    if (ecrire_si_different(donnees / "mime/packages/vernalis.xml", DECLARATION_TYPE))
        regenerer("update-mime-database", donnees / "mime");
    const fs::path icone_type = donnees / "icons/hicolor/512x512/mimetypes/application-x-vernalis.png";
    // The icon may be a bare name instead of a path, hence the first test. An icon already in
    // place is kept, even when the image has changed.
    if (fs::exists(icone) && !fs::exists(icone_type)) fichiers::ecrire(icone_type, fichiers::lire(icone).value());
    return lanceur;
}

void annoncer_version([[maybe_unused]] const fs::path& executable, [[maybe_unused]] const std::string& version) {
#ifdef _WIN32
    sans_echec("utils.integration_bureau", [&] {
        // The program may have been installed for one user or for the whole machine. Only an entry
        // whose folder is the executable's own is changed, so another copy keeps its version.
        for (const HKEY racine : {HKEY_CURRENT_USER, HKEY_LOCAL_MACHINE}) {
            const std::string dossier = consulter(racine, DESINSTALLATION, "InstallLocation");
            std::error_code absent;
            if (!dossier.empty() && fs::equivalent(fichiers::en_chemin(dossier), executable.parent_path(), absent))
                inscrire(racine, DESINSTALLATION, version, "DisplayVersion");
        }
    });
#endif
}

void nommer_les_bases() {
#ifdef __linux__
    const char* connus = std::getenv("XDG_DATA_DIRS");
    // Setting the variable replaces the standard folders that an unset or empty one stands for, so
    // they are written out here; otherwise the desktop's own types would be lost.
    const std::string autres = connus && *connus ? connus : "/usr/local/share:/usr/share";
    setenv("XDG_DATA_DIRS", (resource_path("assets/bureau").string() + ":" + autres).c_str(), 1);
#endif
}

void installer() {
    if (!chemins::est_empaquete()) return;
    sans_echec("utils.integration_bureau", [] {
#if defined(_WIN32)
        bool change = false;
        // The |= has no short circuit: each pair is written even after a first change.
        for (const auto& [cle, valeur] : cles_registre(chemins::executable())) change |= inscrire(HKEY_CURRENT_USER, cle, valeur);
        if (change) SHChangeNotify(SHCNE_ASSOCCHANGED, SHCNF_IDLIST, nullptr, nullptr);
#elif defined(__linux__)
        installer_lanceur(chemins::executable(), resource_path("assets/icones/Vernalis.png"));
#endif
    });
}

}  // namespace integration_bureau

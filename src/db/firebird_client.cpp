/*
 * Finds the Firebird client library, loads it once for the whole process, and turns connection
 * settings into a connection string and credentials. `preparer_connexion` drives the work:
 * `ensure_configured` loads what `localiser` finds, an embedded base then also needs an engine
 * beside that library, and `dsn` gives the result. The library, its path and the last loading
 * error live in one shared record with a mutex. Kit folders are tried in order of preference
 * before the system's own look-up.
 */
#include "db/firebird_client.h"

#include "base/bibliotheque.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "utils/langues.h"

#include <clocale>
#include <cstdlib>
#include <mutex>

#ifdef _WIN32
#include <windows.h>
#endif

namespace fs = std::filesystem;

namespace firebird_client {

namespace {

struct Plateforme {
    std::string_view nom;
    std::vector<std::string> clients;  // file names of the client library; messages name the first
    std::vector<std::string> moteurs;  // and of the embedded engine
    std::string_view suffixe;          // of executables
    std::vector<fs::path> racines;     // where kits are installed
};

// Built at the first call. Engines are listed newest first, so version 13 wins where one folder
// holds both.
const Plateforme& ici() {
#if defined(_WIN32)
    static const Plateforme p = {"windows",
                                 {"fbclient.dll"},
                                 {"engine13.dll", "engine12.dll"},
                                 ".exe",
                                 {"C:\\Program Files\\Firebird", "C:\\Program Files (x86)\\Firebird"}};
#elif defined(__APPLE__)
    static const Plateforme p = {
        "macos",
        {"libfbclient.dylib"},
        {"libEngine13.dylib", "libEngine12.dylib"},
        "",
        {"/Library/Frameworks/Firebird.framework/Resources", "/Library/Frameworks/Firebird.framework/Versions/A/Resources"}};
#else
    static const Plateforme p = {"linux",
                                 {"libfbclient.so", "libfbclient.so.2"},
                                 {"libEngine13.so", "libEngine12.so"},
                                 "",
                                 {"/opt/firebird", "/usr/lib/firebird", "/usr/local/firebird"}};
#endif
    return p;
}

/// The first of `noms` in a root or in the folders where kits put their libraries.
fs::path chercher(const fs::path& racine, const std::vector<std::string>& noms) {
    // With an error code, a folder that can't be read counts as one without the library instead of
    // throwing. Folders take precedence over names: libEngine12.so in the root is returned before
    // libEngine13.so in plugins.
    std::error_code erreur;
    for (const char* dossier : {"", "lib", "Libraries", "plugins"})
        for (const auto& nom : noms)
            if (const fs::path fichier = racine / dossier / nom; fs::is_regular_file(fichier, erreur)) return fichier;
    return {};
}

// The order is the precedence: the user's own kit, the one that comes with the program, the
// variable's, then those installed on the station. `localiser` stops at the first that holds a
// client.
std::vector<fs::path> racines_candidates() {
    std::vector<fs::path> candidates = {dossier_vendor(), resource_path("vendor/firebird") / ici().nom};
    // An installation elsewhere is named by Firebird's own variable.
    if (const std::string racine = processus::variable("FIREBIRD"); !racine.empty())
        candidates.push_back(fichiers::en_chemin(racine));
    const auto installees = racines_installees();
    candidates.insert(candidates.end(), installees.begin(), installees.end());
    return candidates;
}

/// What the process has loaded.
struct Chargee {
    // Held through the whole search and load, so two threads that connect at once load a single
    // library.
    std::mutex verrou;
    std::optional<Bibliotheque> bibliotheque;
    // Set only after a successful load, so a path here means a library in use.
    fs::path fichier;
    std::string erreur;
};

Chargee& chargee() {
    static auto* unique = new Chargee;  // outlives connections still open at exit
    return *unique;
}

// This changes the whole process, and programs started later inherit the variable. On Windows the
// folder also joins the DLL search, for the libraries that the client itself depends on.
void definir_racine(const fs::path& racine) {
#ifdef _WIN32
    _wputenv_s(L"FIREBIRD", racine.c_str());
    SetDllDirectoryW(racine.c_str());
#else
    setenv("FIREBIRD", racine.c_str(), 1);
#endif
}

std::string texte(const fs::path& chemin) {
    return fichiers::en_texte(chemin);
}

}  // namespace

// A word other than the two modes counts as none: "LOCAL" with host "srv" gives SERVEUR, and
// without a host EMBARQUE.
std::string mode_connexion(const Row& params) {
    const std::string mode = majuscules(rogner(params.texte("mode")));
    if (mode == MODE_EMBARQUE || mode == MODE_SERVEUR) return mode;
    return params.est_vide("host") ? MODE_EMBARQUE : MODE_SERVEUR;
}

bool est_embarque(const Row& params) {
    return mode_connexion(params) == MODE_EMBARQUE;
}

std::string dsn(const Row& params) {
    const std::string base = params.texte("database");
    if (est_embarque(params)) {
        // Without this, an empty name would become the folder of the user's data itself.
        if (base.empty()) return {};
        const fs::path chemin = fichiers::depuis_maison(base);
        return texte((chemin.is_absolute() ? chemin : user_data_path(base)).lexically_normal());
    }
    // Host srv, port 3051 and base compta give "srv/3051:compta"; without the port, "srv:compta";
    // without the host too, "localhost:compta".
    const std::string hote = params.est_vide("host") ? "localhost" : params.texte("host");
    return params.est_vide("port") ? hote + ":" + base : hote + "/" + params.texte("port") + ":" + base;
}

// The default user serves both modes. A password in the settings is dropped for an embedded base,
// and empty settings become default values rather than empty texts.
Row identifiants(const Row& params) {
    const auto valeur = [&](std::string_view nom) { return params.est_vide(nom) ? Value() : params[nom]; };
    return {{"user", params.est_vide("user") ? Value(UTILISATEUR_EMBARQUE) : params["user"]},
            {"password", est_embarque(params) ? Value() : valeur("password")},
            {"role", valeur("role")}};
}

// Only a success is remembered: after a failure the next call searches again, so a kit put in
// place meanwhile is found without a restart.
fs::path ensure_configured() {
    Chargee& c = chargee();
    const std::lock_guard verrou(c.verrou);
    if (c.bibliotheque) return c.fichier;
    const Distribution trouvee = localiser();
    if (trouvee.bibliotheque.empty()) return {};
    try {
        // The engine reads its settings, plug-ins and messages there, and so do the tools that the program runs.
        if (!trouvee.racine.empty()) definir_racine(trouvee.racine);
#ifndef _WIN32
        if (MB_CUR_MAX == 1) std::setlocale(LC_CTYPE, "C.UTF-8");  // it refuses accented paths in any narrower alphabet
#endif
        // If this throws, the optional stays empty and the path unset; only the error is recorded,
        // for `preparer_connexion` to show.
        c.bibliotheque.emplace(trouvee.bibliotheque);
        c.fichier = trouvee.bibliotheque;
        c.erreur.clear();
        return c.fichier;
    } catch (const std::runtime_error& erreur) {
        c.erreur = texte(trouvee.bibliotheque) + " : " + erreur.what();
        return {};
    }
}

// Throws std::bad_optional_access when nothing has been loaded.
const Bibliotheque& bibliotheque() {
    return chargee().bibliotheque.value();
}

std::string preparer_connexion(const Row& params) {
    const fs::path fichier = ensure_configured();
    if (fichier.empty()) {
        if (const std::string& erreur = chargee().erreur; !erreur.empty())
            throw ErreurMetier(
                tr("La bibliothèque cliente Firebird a été trouvée mais ne peut pas être chargée :\n{erreur_chargement}",
                   {{"erreur_chargement", erreur}}));
        throw ErreurMetier(
            tr("La bibliothèque cliente Firebird ({v1}) est introuvable.\n\nPlacez le kit Firebird dans {v2} (voir "
               "vendor/firebird/README.md) ou installez Firebird sur ce poste.",
               {{"v1", ici().clients.front()}, {"v2", texte(dossier_vendor())}}));
    }
    // A server needs only the client; an embedded base also needs the engine's plug-in from the
    // same kit.
    if (est_embarque(params) && !moteur_embarque_disponible())
        throw ErreurMetier(
            tr("Le moteur Firebird embarqué est introuvable : la bibliothèque chargée ({bibliotheque}) n'a pas de plugin {v1} à "
               "côté d'elle.\n\nPlacez le kit Firebird complet dans {v2} (voir vendor/firebird/README.md), ou passez en mode "
               "serveur.",
               {{"bibliotheque", texte(fichier)}, {"v1", ici().moteurs.front()}, {"v2", texte(dossier_vendor())}}));
    return dsn(params);
}

std::string_view plateforme() {
    return ici().nom;
}

fs::path dossier_vendor() {
    return user_data_path("vendor/firebird") / ici().nom;
}

std::vector<fs::path> racines_installees() {
    std::vector<fs::path> racines;
    for (const auto& racine : ici().racines) {
        std::error_code erreur;
        if (!fs::is_directory(racine, erreur)) continue;
        racines.push_back(racine);
        // Added backwards, so that names in ascending order such as 4_0, 5_0 are tried as 5_0,
        // 4_0. The place itself goes first, for a kit laid straight into it.
        const auto versions = fichiers::sous_dossiers(racine);
        racines.insert(racines.end(), versions.rbegin(), versions.rend());
    }
    return racines;
}

// `ensure_configured` calls this with the record's lock held, and that mutex isn't recursive:
// nothing called from here may take it, `racine_distribution` included.
Distribution localiser() {
    for (const auto& racine : racines_candidates())
        if (fs::path fichier = chercher(racine, ici().clients); !fichier.empty()) return {std::move(fichier), racine};
#ifdef _WIN32
    // The client alone, as earlier installations laid it: enough for a server.
    std::error_code erreur;
    const fs::path ancien = resource_path("vendor/firebird/fbclient.dll");
    if (fs::is_regular_file(ancien, erreur)) return {ancien, {}};
#endif
    // A bare name gives no path to test, so opening the library is the test, and a failure moves
    // on to the next name.
    for (const auto& nom : ici().clients) {
        try {
            const Bibliotheque installee{nom};  // the system's own look-up finds it by name
            return {nom, {}};
        } catch (const std::runtime_error&) {
        }
    }
    return {};
}

fs::path racine_distribution() {
    const fs::path fichier = [] {
        const std::lock_guard verrou(chargee().verrou);
        return chargee().fichier;
    }();
    if (fichier.empty()) return localiser().racine;
    // From /opt/firebird/lib/libfbclient.so the first candidate is the lib folder and the second
    // /opt/firebird, where the engine is found under plugins. A library loaded by bare name has no
    // parent folder, so the result is empty and the embedded mode is refused.
    std::error_code erreur;
    for (const fs::path& dossier : {fichier.parent_path(), fichier.parent_path().parent_path()})
        if (!dossier.empty() &&
            (!chercher(dossier, ici().moteurs).empty() || fs::is_regular_file(dossier / "firebird.conf", erreur)))
            return dossier;
    return {};
}

bool moteur_embarque_disponible() {
    const fs::path racine = racine_distribution();
    return !racine.empty() && !chercher(racine, ici().moteurs).empty();
}

std::string nom_executable(std::string_view outil) {
    return std::string(outil).append(ici().suffixe);
}

}  // namespace firebird_client

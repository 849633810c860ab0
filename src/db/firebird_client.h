#pragma once
// How this station reaches a Firebird base: through a server, or with the engine inside the process
// ("embarqué"), which needs no server, port nor password but opens files of this station alone.
// One client library serves both. It is chosen at the first connection and kept until the process ends.

#include "base/erreurs.h"
#include "base/row.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class Bibliotheque;

namespace firebird_client {

inline constexpr const char* MODE_EMBARQUE = "EMBARQUE";
inline constexpr const char* MODE_SERVEUR = "SERVEUR";
inline constexpr const char* UTILISATEUR_EMBARQUE = "SYSDBA";

// `params` are the values of `db.config`: mode, host, port, database, user, password, role.

/// Without a mode, a host means a server.
std::string mode_connexion(const Row& params);
bool est_embarque(const Row& params);
/// The connection string. A relative path of an embedded base is taken from the folder of the user's data; what
/// follows a server's name is the server's business.
std::string dsn(const Row& params);
/// The values `user`, `password` and `role` to connect with.
Row identifiants(const Row& params);

/// Loads the client library and gives the connection string. Throws ErreurMetier when this station cannot serve
/// the mode.
std::string preparer_connexion(const Row& params);
/// The client library; `preparer_connexion` first.
const Bibliotheque& bibliotheque();
/// Loads the client library if need be; its path, empty when there is none that loads.
std::filesystem::path ensure_configured();

// The Firebird kit of this station ------------------------------------------------------------------------

std::string_view plateforme();  // "windows", "macos", "linux"
/// Where somebody may put a kit for this program alone, before the one that comes with it. It outlives every update.
std::filesystem::path dossier_vendor();

/// Where Firebird is installed on this station, the newest version of each place first.
std::vector<std::filesystem::path> racines_installees();

struct Distribution {
    std::filesystem::path bibliotheque;  // empty when there is none
    std::filesystem::path racine;        // empty for a library that came without a kit
};
/// What would be loaded; nothing is.
Distribution localiser();
/// The root of the kit in use, or that would be; empty when there is none.
std::filesystem::path racine_distribution();
bool moteur_embarque_disponible();
/// "gbak" or "gbak.exe".
std::string nom_executable(std::string_view outil);

}  // namespace firebird_client

/// The server took the connection and never opened the base.
class DelaiConnexion : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

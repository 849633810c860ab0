#pragma once
// The channel through which a user reaches the data: the station itself, the local network, or from outside. An
// administrator may withdraw some permissions of a role on the last two; a channel never adds any.
// Whatever can't be read or resolved counts as outside: a doubt lifts no ceiling.

#include "config/permissions.h"
#include "db/database_worker.h"

enum class Canal { POSTE, LAN, DISTANT };

namespace canaux {

/// The two that may have a ceiling, and the permissions that it may withdraw: each takes its _OWN variants along.
inline constexpr Canal PLAFONNES[] = {Canal::LAN, Canal::DISTANT};
inline constexpr Permission RETIRABLES[] = {"LIST", "VIEW", "CREATE", "UPDATE", "DELETE"};
/// The right to connect a phone has no ceiling: it is that of coming in.
bool est_plafonnable(std::string_view ressource);
/// "LAN", "DISTANT", as withdrawals are stored.
const char* code(Canal canal);
/// "Réseau local", "À distance".
std::string libelle(Canal canal);

/// Whether an IP address lies outside the local network; a meshed VPN does.
bool est_distant(const std::string& ip);
Canal de_l_adresse(const std::string& ip);
/// Of a station connected to the database server `hote`, a name or an address.
Canal de_l_hote(const std::string& hote);
Canal du_poste(const DatabaseWorker& db);

/// What is withdrawn from a role: by name of the resource.
using Retraits = std::map<std::string, Permissions, std::less<>>;

/// By role. Empty on a base that has no such table yet; other errors go on to the caller.
std::map<std::int64_t, Retraits> retraits_des_roles(DatabaseWorker& db, const std::set<std::int64_t>& roles, Canal canal);
std::map<Canal, Retraits> retraits_du_role(DatabaseWorker& db, std::int64_t role_id);

}  // namespace canaux

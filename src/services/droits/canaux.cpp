/*
 * Finds out from where a user reaches the data, and reads what his roles lose on that way. An
 * address is compared with a table of networks; a host name is resolved first, and the farthest of
 * its addresses counts. The channel then selects the rows of `retraits_canaux`, which come back by
 * role and by resource.
 */
#include "services/droits/canaux.h"

#include "base/textes.h"
#include "db/configuration.h"
#include "db/query_builder.h"
#include "utils/reseau.h"

namespace canaux {

namespace {

using reseau::Adresse;

// `bits` counts within the family of the address as written; `situer` adds 96 for IPv4. `debut`
// must be a readable address, since the result of `lire_adresse` is dereferenced unchecked.
struct Reseau {
    const char* debut;
    int bits;
    Canal canal;
};
/// Networks that the Internet does not reach, as the registries of special addresses list them; the first that holds
/// an address decides. 100.64.0.0/10 is there too, but meshed VPNs use it: who comes through one comes from outside.
constexpr Reseau RESEAUX[] = {
    {"127.0.0.0", 8, Canal::POSTE},    {"::1", 128, Canal::POSTE},         {"10.0.0.0", 8, Canal::LAN},
    {"172.16.0.0", 12, Canal::LAN},    {"192.168.0.0", 16, Canal::LAN},    {"169.254.0.0", 16, Canal::LAN},
    {"fc00::", 7, Canal::LAN},         {"fe80::", 10, Canal::LAN},         {"0.0.0.0", 8, Canal::LAN},
    {"192.0.0.9", 32, Canal::DISTANT}, {"192.0.0.10", 32, Canal::DISTANT}, {"192.0.0.0", 24, Canal::LAN},
    {"192.0.2.0", 24, Canal::LAN},     {"198.18.0.0", 15, Canal::LAN},     {"198.51.100.0", 24, Canal::LAN},
    {"203.0.113.0", 24, Canal::LAN},   {"240.0.0.0", 4, Canal::LAN},       {"::", 128, Canal::LAN},
    {"64:ff9b:1::", 48, Canal::LAN},   {"100::", 64, Canal::LAN},          {"2001:db8::", 32, Canal::LAN},
    {"3fff::", 20, Canal::LAN},        {"5f00::", 16, Canal::LAN},
};

bool commence_par(const Adresse& adresse, const Adresse& debut, int bits) {
    for (std::size_t i = 0; bits > 0; ++i, bits -= 8) {
        const int masque = bits >= 8 ? 0xff : 0xff << (8 - bits) & 0xff;
        if ((adresse[i] ^ debut[i]) & masque) return false;
    }
    return true;
}

Canal situer(const Adresse& adresse) {
    for (const Reseau& r : RESEAUX) {
        const bool ipv4 = std::string_view(r.debut).find(':') == std::string_view::npos;
        if (commence_par(adresse, *reseau::lire_adresse(r.debut), r.bits + (ipv4 ? 96 : 0))) return r.canal;
    }
    return Canal::DISTANT;
}

}  // namespace

const char* code(Canal canal) {
    // POSTE would come out as "DISTANT" here, so callers keep it away: `retraits_des_roles`
    // returns before this, and others go through PLAFONNES.
    return canal == Canal::LAN ? "LAN" : "DISTANT";
}

std::string libelle(Canal canal) {
    return canal == Canal::LAN ? tr("Réseau local") : tr("À distance");
}

bool est_plafonnable(std::string_view ressource) {
    return ressource != "mobile_reseau_local" && ressource != "mobile_distant";
}

bool est_distant(const std::string& ip) {
    return de_l_adresse(ip) == Canal::DISTANT;
}

Canal de_l_adresse(const std::string& ip) {
    const auto adresse = reseau::lire_adresse(ip);
    return adresse ? situer(*adresse) : Canal::DISTANT;
}

Canal de_l_hote(const std::string& hote) {
    std::string_view nom = rogner(hote);
    // An IPv6 host may come in brackets: "[::1]" is looked up as "::1".
    if (nom.starts_with('[') && nom.ends_with(']')) nom = nom.substr(1, nom.size() - 2);
    if (nom.empty() || egal_sans_casse(nom, "localhost") || egal_sans_casse(nom, "localhost.localdomain")) return Canal::POSTE;
    const auto adresses = reseau::resoudre(std::string(nom));
    if (adresses.empty()) return Canal::DISTANT;
    // A server on this machine is also reached by the machine's own name or address.
    const auto ici = reseau::resoudre(reseau::nom_machine());
    // Relies on the order of the enum, POSTE < LAN < DISTANT. A name with one address on the LAN
    // and one outside gives DISTANT; if all of them belong to this machine, it stays POSTE.
    Canal plus_loin = Canal::POSTE;
    for (const Adresse& adresse : adresses)
        if (std::find(ici.begin(), ici.end(), adresse) == ici.end()) plus_loin = std::max(plus_loin, situer(adresse));
    return plus_loin;
}

Canal du_poste(const DatabaseWorker& db) {
    // A base without a server has no host to look up.
    if (!Connexion{db.moteur(), db.conn_params()}.est_serveur()) return Canal::POSTE;
    return de_l_hote(db.conn_params().texte("host"));
}

std::map<std::int64_t, Retraits> retraits_des_roles(DatabaseWorker& db, const std::set<std::int64_t>& roles, Canal canal) {
    std::map<std::int64_t, Retraits> retraits;
    // The station itself has no ceiling, and without roles there is nothing to look for.
    if (canal == Canal::POSTE || roles.empty()) return retraits;
    try {
        // A permission that `Permission::lire` does not know is passed over, and the other rows
        // still count.
        for (const auto& row : db.table("retraits_canaux x")
                                   .select("x.role_id, x.permission, r.table_name")
                                   .join("ressources r", "r.id = x.ressource_id", "INNER")
                                   .where("x.canal", "=", code(canal))
                                   .where_in("x.role_id", Params(roles.begin(), roles.end()))
                                   .get())
            if (const auto permission = Permission::lire(row.texte("permission")))
                retraits[row.entier("role_id")][row.texte("table_name")].insert(*permission);
    } catch (const ErreurBase&) {
        // Asked only after a failure, so the usual case costs one query. If the table is there,
        // the error is a real one: an empty result would lift every ceiling.
        if (db.table_exists("retraits_canaux")) throw;
    }
    return retraits;
}

std::map<Canal, Retraits> retraits_du_role(DatabaseWorker& db, std::int64_t role_id) {
    std::map<Canal, Retraits> retraits;
    // `[role_id]` makes an empty entry for a role that loses nothing, so both channels are present
    // in the result.
    for (const Canal canal : PLAFONNES) retraits[canal] = std::move(retraits_des_roles(db, {role_id}, canal)[role_id]);
    return retraits;
}

}  // namespace canaux

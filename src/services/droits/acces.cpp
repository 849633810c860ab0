#include "services/droits/acces.h"

#include "services/droits/acte.h"
#include "utils/journal.h"

#include <nlohmann/json.hpp>

namespace acces {

/// An administrator changes who may do what: the trail keeps both lists, as `lire` gives them, with who and when.
static void changer(DatabaseWorker& db, const char* table, std::int64_t cle, const std::string& lire,
                    const std::function<void()>& ecrire) {
    const Acte acte = Acte::d_administrateur();
    db.bloc([&] {
        const auto liste = [&] {
            nlohmann::json noms = nlohmann::json::array();
            for (const Row& row : db.fetch_all(lire, {cle})) {
                std::string nom;
                for (const Value& v : row.valeurs()) nom += (nom.empty() ? "" : " ") + v.texte();
                noms.push_back(nom);
            }
            return noms.dump();
        };
        const std::string avant = liste();
        ecrire();
        const std::string apres = liste();
        if (avant == apres) return;
        modeles::tracer(db, "UPDATE", table, cle, avant, apres);
        action("Droits changés : %s #%s", {table, cle});
    });
}

void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const std::set<std::int64_t>& roles) {
    changer(
        db, "utilisateurs_roles", utilisateur_id,
        "SELECT r.code FROM utilisateurs_roles ur JOIN roles r ON r.id = ur.role_id WHERE ur.utilisateur_id = ? ORDER BY r.code",
        [&] { droits_model::definir_roles(db, utilisateur_id, roles); });
}

void definir_permissions(DatabaseWorker& db, std::int64_t role_id, const std::map<std::int64_t, Permissions>& permissions) {
    changer(db, "permissions", role_id,
            "SELECT r.table_name, p.permission FROM permissions p JOIN ressources r ON r.id = p.ressource_id WHERE p.role_id = ?"
            " ORDER BY r.table_name, p.permission",
            [&] {
                for (const auto& [ressource, tenues] : permissions)
                    droits_model::definir_permissions(db, role_id, ressource, tenues);
            });
}

void definir_retraits(DatabaseWorker& db, std::int64_t role_id, const std::map<Canal, canaux::Retraits>& retraits) {
    changer(db, "retraits_canaux", role_id,
            "SELECT x.canal, r.table_name, x.permission FROM retraits_canaux x JOIN ressources r ON r.id = x.ressource_id"
            " WHERE x.role_id = ? ORDER BY x.canal, r.table_name, x.permission",
            [&] {
                std::map<std::string, std::int64_t> ressources;
                for (const auto& row : db.fetch_all("SELECT id, table_name FROM ressources"))
                    if (const std::string nom = row.texte("table_name"); canaux::est_plafonnable(nom))
                        ressources[nom] = row.entier("id");
                db.delete_from("retraits_canaux", "role_id = ?", {role_id});
                for (const Canal canal : canaux::PLAFONNES) {
                    const auto du_canal = retraits.find(canal);
                    if (du_canal == retraits.end()) continue;
                    for (const auto& [ressource, permissions] : du_canal->second)
                        for (const Permission permission : canaux::RETIRABLES)
                            if (ressources.contains(ressource) && permissions.contains(permission))
                                db.insert("retraits_canaux", {{"role_id", role_id},
                                                              {"ressource_id", ressources[ressource]},
                                                              {"canal", canaux::code(canal)},
                                                              {"permission", permission.code()}});
                }
            });
}

void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const droits_model::DroitsDepots& droits) {
    changer(db, "droits_depots_utilisateurs", utilisateur_id,
            "SELECT depot_code, droit FROM droits_depots_utilisateurs WHERE utilisateur_id = ? ORDER BY depot_code, droit",
            [&] { droits_model::definir_droits_depots(db, utilisateur_id, droits); });
}

}  // namespace acces

/*
 * Writes the rights of users and roles, each kind through `changer`, which asks for an
 * administrator, opens a transaction, holds the record concerned, and compares the list before and
 * after the write. The functions below give it the query that reads their list and the callback
 * that writes it. Where the caller passes what he had read at first, `accorder` applies his ticks
 * to the current rights, which are read inside the callback, once the record is held.
 */
#include "services/droits/acces.h"

#include "services/droits/acte.h"
#include "utils/journal.h"

#include <nlohmann/json.hpp>

namespace acces {

/// An administrator changes who may do what: the trail keeps both lists, as `lire` gives them, with who and when.
static void changer(DatabaseWorker& db, const char* table, std::int64_t cle, const std::string& lire,
                    const std::function<void()>& ecrire) {
    // Opened before the transaction, so a refusal touches nothing in the base.
    const Acte acte = Acte::d_administrateur();
    db.bloc([&] {
        // Two administrators wait for one another.
        const bool d_un_role = std::string_view(table) == "permissions" || std::string_view(table) == "retraits_canaux";
        // `cle` is thus the id of a role for these two tables, and of a user for the others. A new
        // table of a role has to be added to the test above, or the wrong record is held.
        db.tenir(d_un_role ? "roles" : "utilisateurs", d_un_role ? "code" : "login", "id = ?", {cle});
        // One text for each row, its values joined by spaces: "articles" and "VIEW" become
        // "articles VIEW". The texts are compared as they are, so `lire` needs an ORDER BY that
        // settles the order, or equal rights could look changed. It also takes exactly one
        // parameter, `cle`.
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
        // Saving a list without changing it leaves no line in the trail.
        if (avant == apres) return;
        modeles::tracer(db, "UPDATE", table, cle, avant, apres);
        action("Droits changés : %s #%s", {table, cle});
    });
}

/// `actuels` with what was ticked and unticked between `lus` and `voulus`.
template <typename Ensemble>
static Ensemble accorder(Ensemble actuels, const Ensemble& lus, const Ensemble& voulus) {
    // With `lus` {1, 2}, `voulus` {2, 3} and `actuels` {1, 2, 4}, 1 goes, 3 comes, and 4, which
    // someone else gave meanwhile, stays: {2, 3, 4}.
    for (const auto& un : lus)
        if (!voulus.contains(un)) actuels.erase(un);
    for (const auto& un : voulus)
        if (!lus.contains(un)) actuels.insert(un);
    return actuels;
}

void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const Roles& roles, const std::optional<Roles>& lus) {
    changer(
        db, "utilisateurs_roles", utilisateur_id,
        "SELECT r.code FROM utilisateurs_roles ur JOIN roles r ON r.id = ur.role_id WHERE ur.utilisateur_id = ? ORDER BY r.code",
        [&] {
            // Without `lus` there is nothing to compare with, and `roles` is written as it is.
            const auto voulus = lus ? accorder(droits_model::roles_de(db, utilisateur_id), *lus, roles) : roles;
            droits_model::definir_roles(db, utilisateur_id, voulus);
        });
}

void definir_permissions(DatabaseWorker& db, std::int64_t role_id, const ParRessource& permissions,
                         const std::optional<ParRessource>& lues) {
    changer(db, "permissions", role_id,
            "SELECT r.table_name, p.permission FROM permissions p JOIN ressources r ON r.id = p.ressource_id WHERE p.role_id = ?"
            " ORDER BY r.table_name, p.permission",
            [&] {
                auto actuelles = lues ? droits_model::permissions_du_role(db, role_id) : ParRessource();
                // With `lues`, each resource named in `permissions` must be in it too: `at` throws
                // std::out_of_range for one that is missing. A resource on which the role holds
                // nothing yet starts from an empty set.
                for (const auto& [ressource, tenues] : permissions)
                    droits_model::definir_permissions(
                        db, role_id, ressource, lues ? accorder(actuelles[ressource], lues->at(ressource), tenues) : tenues);
            });
}

void definir_retraits(DatabaseWorker& db, std::int64_t role_id, const ParCanal& retraits, const std::optional<ParCanal>& lus) {
    changer(db, "retraits_canaux", role_id,
            "SELECT x.canal, r.table_name, x.permission FROM retraits_canaux x JOIN ressources r ON r.id = x.ressource_id"
            " WHERE x.role_id = ? ORDER BY x.canal, r.table_name, x.permission",
            [&] {
                std::map<std::string, std::int64_t> ressources;
                // The names become ids here; a resource that is unknown or has no ceiling is not
                // in the map, and `a_plat` then drops it.
                for (const auto& row : db.fetch_all("SELECT id, table_name FROM ressources"))
                    if (const std::string nom = row.texte("table_name"); canaux::est_plafonnable(nom))
                        ressources[nom] = row.entier("id");
                // Flattens the nested maps into single withdrawals, so that `accorder` can compare
                // them one by one: VIEW and DELETE withdrawn on one resource over the LAN give two
                // tuples. A channel that is absent counts as one without withdrawals, so leaving
                // out of `retraits` a channel that `lus` has gives its permissions back.
                const auto a_plat = [&](const ParCanal& par_canal) {
                    std::set<std::tuple<Canal, std::int64_t, Permission>> retires;
                    for (const Canal canal : canaux::PLAFONNES)
                        if (const auto du_canal = par_canal.find(canal); du_canal != par_canal.end())
                            for (const auto& [ressource, permissions] : du_canal->second)
                                for (const Permission permission : canaux::RETIRABLES)
                                    if (ressources.contains(ressource) && permissions.contains(permission))
                                        retires.emplace(canal, ressources[ressource], permission);
                    return retires;
                };
                const auto voulus = lus ? accorder(a_plat(canaux::retraits_du_role(db, role_id)), a_plat(*lus), a_plat(retraits))
                                        : a_plat(retraits);
                // All rows of the role go, on both channels, so `voulus` has to be the complete
                // set and not just the changes. The transaction of `changer` holds the removal and
                // the inserts together.
                db.delete_from("retraits_canaux", "role_id = ?", {role_id});
                for (const auto& [canal, ressource, permission] : voulus)
                    db.insert("retraits_canaux", {{"role_id", role_id},
                                                  {"ressource_id", ressource},
                                                  {"canal", canaux::code(canal)},
                                                  {"permission", permission.code()}});
            });
}

void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const droits_model::DroitsDepots& droits) {
    // No earlier list is taken here: `droits` goes to the model as given, without `accorder`.
    changer(db, "droits_depots_utilisateurs", utilisateur_id,
            "SELECT depot_code, droit FROM droits_depots_utilisateurs WHERE utilisateur_id = ? ORDER BY depot_code, droit",
            [&] { droits_model::definir_droits_depots(db, utilisateur_id, droits); });
}

}  // namespace acces

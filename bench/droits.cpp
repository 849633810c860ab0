// What every button, menu entry and row asks of the rights, and what a station costs the base by being there.

#include "config/chemins.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "modules/droits_model.h"
#include "services/droits/navigation.h"
#include "services/droits/rbac.h"
#include "services/droits/ressources.h"
#include "services/postes/presence.h"

int main() {
    chemins::initialiser();
    DatabaseWorker db(Moteur::SQLITE, {{"database", ":memory:"}});
    appliquer_schema(db);
    ressources::synchroniser(db);

    // Half of the resources, all permissions: a seller with a long list of rights.
    const auto role = db.insert("roles", {{"code", "VENDEUR"}, {"libelle", "Vendeur"}}).entier();
    for (const auto& row : db.fetch_all("SELECT id FROM ressources WHERE id % 2 = 0"))
        droits_model::definir_permissions(db, role, row.entier("id"), {"LIST", "VIEW", "CREATE", "UPDATE_OWN", "DELETE_OWN"});
    const auto id = db.insert("utilisateurs", {{"login", "awa"}, {"nom", "Awa"}}).entier();
    droits_model::definir_roles(db, id, {role});
    const Row user = *db.fetch_one("SELECT * FROM utilisateurs WHERE id = ?", {id});

    figure("ouverture_session", duree([&] { rbac().login(db, user); }) * 1e3, "ms");
    nanosecondes("can", [] { garder(rbac().can("clients", "UPDATE")); });
    nanosecondes("can_ses_pieces", [] { garder(rbac().can("entetes_documents", "UPDATE", "awa")); });
    nanosecondes("peut_naviguer", [] { garder(peut_naviguer("grand_livre_stocks")); });

    presence().connecter(db, {.login = "awa"});
    const std::string sql =
        "UPDATE postes_connectes SET derniere_presence = " + db.now_expr() + ", ecran = ?, fenetre = ? WHERE session_id = ?";
    int n = 0;
    const double seule = duree([&] { db.execute(sql, {std::to_string(++n), "", presence().session_id()}); }, 1000);
    const double battement = duree(
        [&] {
            presence().noter_ecran(std::to_string(++n));
            presence().battre(db);
        },
        1000);
    figure("battement", battement * 1e6, "µs", battement / seule);  // beside the one statement that it writes
    nanosecondes("seconde_sans_battement", [&] { garder(presence().battre(db)); });
}

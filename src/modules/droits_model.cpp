#include "modules/droits_model.h"

#include "modules/modeles.h"

using namespace modele;

const ModelDef UTILISATEURS = {
    .table = "utilisateurs",
    .code = "login",
    .libelle = "nom",
    .cherche{"login", "prenom", "nom", "email"},
    .audit = true,
    .colonnes{
        {"login", code(50), obligatoire, unique},
        {"mot_de_passe_hash", texte(255), secret},
        {"employe_code", reference(EMPLOYES)},
        {"prenom", texte(255)},
        {"nom", texte(255)},
        {"email", texte(255)},
        {"depot_defaut_code", reference(DEPOTS)},
        {"langue", texte(10)},
        {"est_actif", drapeau, defaut(1)},
        {"est_bloque", drapeau},
        {"tentatives_echec", entier},
        {"date_derniere_connexion", instant},
        {"date_creation", instant},
        {"date_modification", instant},
    },
};

const ModelDef ROLES = {
    .table = "roles",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .colonnes{
        {"code", code(50), obligatoire, unique},
        {"libelle", texte(150), obligatoire},
        {"description", texte(255)},
        {"est_administrateur", drapeau},
        {"est_actif", drapeau, defaut(1)},
    },
};

const ModelDef UTILISATEURS_ROLES = {
    .table = "utilisateurs_roles",
    .libelle = "role_id",
    .colonnes{
        {"utilisateur_id", cle(UTILISATEURS), obligatoire},
        {"role_id", cle(ROLES), obligatoire},
        {"date_debut", date},
        {"date_fin", date},
        {"est_actif", drapeau, defaut(1)},
    },
};

// Something that rights are given on: a table, a screen or an action.
const ModelDef RESSOURCES = {
    .table = "ressources",
    .libelle = "libelle",
    .cherche{"libelle", "table_name"},
    .colonnes{
        {"code", texte(50), obligatoire},
        {"libelle", texte(255), obligatoire},
        {"table_name", code(255), obligatoire, unique},
        {"description", texte(255)},
        {"owner_field", texte(50), propose("createur_login")},
        {"est_actif", drapeau, defaut(1)},
    },
};

const ModelDef PERMISSIONS = {
    .table = "permissions",
    .libelle = "permission",
    .colonnes{
        {"role_id", cle(ROLES), obligatoire},
        {"ressource_id", cle(RESSOURCES), obligatoire},
        {"permission", texte(20), obligatoire,
         parmi({"LIST", "VIEW", "CREATE", "UPDATE", "DELETE", "LIST_OWN", "VIEW_OWN", "UPDATE_OWN", "EDIT_OWN", "DELETE_OWN"})},
    },
};

// What a user may do in one depot. A user without any row is free in all depots.
const ModelDef DROITS_DEPOTS_UTILISATEURS = {
    .table = "droits_depots_utilisateurs",
    .libelle = "depot_code",
    .colonnes{
        {"utilisateur_id", cle(UTILISATEURS), obligatoire},
        {"depot_code", reference(DEPOTS), obligatoire},
        {"droit", texte(20), obligatoire, parmi({"ACHAT", "VENTE", "TRANSFERT", "CONSULTATION"})},
    },
};

namespace droits_model {

std::vector<Row> utilisateurs_du_role(DatabaseWorker& db, std::string_view role_code) {
    return db.fetch_all(
        "SELECT u.* FROM utilisateurs u WHERE u.est_actif = 1 AND EXISTS (SELECT 1 FROM utilisateurs_roles ur JOIN roles r ON"
        " r.id = ur.role_id WHERE ur.utilisateur_id = u.id AND ur.est_actif = 1 AND r.code = ?) ORDER BY u.nom, u.prenom",
        {role_code});
}

}  // namespace droits_model

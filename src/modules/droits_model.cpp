/*
 * Defines the tables of users, roles, resources, permissions and depot rights, and the functions
 * that read and replace the lists between them. One rule runs through it: a change must not take
 * away the last administrator able to log in. `reste_un_administrateur` answers that with one
 * query, and the hooks of users and roles ask it before a save or a deletion, leaving out the user
 * or role concerned. `definir_roles` asks it before and after rewriting a list instead. A changed
 * password also closes the user's open sessions.
 */
#include "modules/droits_model.h"

#include "base/textes.h"
#include "modules/modeles.h"

using namespace modele;

// The choices come from `Code::tous()`, so a code added there is accepted here without another
// change. Each code is both the value and its label.
template <typename Code>
static Regle parmi_les_codes() {
    EntreesDef codes;
    for (const Code code : Code::tous()) codes.emplace_back(code.code(), std::string(code.code()));
    return parmi(std::move(codes));
}

/// Who is unblocked has all his attempts again.
static void rendre_les_essais(BaseModel& utilisateur) {
    // Only the passage from blocked to unblocked resets the count: saving a user who was not
    // blocked and has 2 failures leaves him his 2.
    if (utilisateur.stocke().vrai("est_bloque") && !utilisateur["est_bloque"].vrai()) utilisateur.mettre("tentatives_echec", 0);
}

// Only marked for translation here; `tr` translates it where it is raised, in the language of that
// moment.
static const char* const DERNIER =
    a_traduire("C'est le dernier administrateur qui peut se connecter : la société serait fermée à tous.");

/// Nobody shuts the last one out, himself included.
static bool laisse_un_administrateur(DatabaseWorker& db, const Value& utilisateur, const Value& role = 0) {
    // The second half lets changes through when there is no administrator even now, since nothing
    // is left to lose. With a single one, who is being left out, the first test is false and the
    // second finds him: the answer is no.
    return droits_model::reste_un_administrateur(db, utilisateur, role) || !droits_model::reste_un_administrateur(db);
}

// Looks at what changes, not at the state: a user who was already inactive can be saved again. The
// database still holds the former row at this point, so he is left out of the query by his key. If
// he is closed and blocked at once, the refusal goes to `est_actif`.
static void garder_un_administrateur(BaseModel& utilisateur) {
    const Row& avant = utilisateur.stocke();
    const bool ferme = avant.vrai("est_actif") && !utilisateur["est_actif"].vrai();
    const bool bloque = !avant.vrai("est_bloque") && utilisateur["est_bloque"].vrai();
    if (!avant.empty() && (ferme || bloque) && !laisse_un_administrateur(utilisateur.db(), utilisateur.cle()))
        utilisateur.refuser(ferme ? "est_actif" : "est_bloque", tr(DERNIER));
}

static void verifier_utilisateur(BaseModel& utilisateur) {
    garder_un_administrateur(utilisateur);
    const Row& avant = utilisateur.stocke();
    // A new user has no session to close, and an unchanged hash means the password was not
    // touched.
    if (avant.empty() || avant["mot_de_passe_hash"] == utilisateur["mot_de_passe_hash"]) return;
    // Whoever knew the former password is out, on his phones too. What they held goes with their presence.
    const Params lui = {utilisateur.cle()};
    // Presences go before the sessions are closed: the subquery finds them by `est_active = 1`,
    // and would find none after the update below.
    utilisateur.db().delete_from(
        "postes_connectes", "session_id IN (SELECT presence_id FROM api_sessions WHERE utilisateur_id = ? AND est_active = 1)",
        lui);
    utilisateur.db().update("api_sessions", {{"est_active", 0}}, "utilisateur_id = ? AND est_active = 1", lui);
    // A phone that his forgotten password had closed is open again.
    utilisateur.db().delete_from("api_echecs", "login = ?", {utilisateur["login"]});
}

// A deletion has no field to attach a refusal to, so it is stopped by an exception.
static void supprimer_utilisateur(BaseModel& utilisateur) {
    if (!laisse_un_administrateur(utilisateur.db(), utilisateur.cle())) throw ErreurMetier(tr(DERNIER));
}

// Leaves out the whole role, and so everyone who is administrator by it alone; those who hold
// another administrator role still count. The first column refused ends the check.
static void garder_le_role(BaseModel& role) {
    const Row& avant = role.stocke();
    for (const char* colonne : {"est_administrateur", "est_actif"})
        if (avant.vrai(colonne) && !role[colonne].vrai() && !laisse_un_administrateur(role.db(), 0, role.cle()))
            return role.refuser(colonne, tr(DERNIER));
}

static void supprimer_role(BaseModel& role) {
    if (!laisse_un_administrateur(role.db(), 0, role.cle())) throw ErreurMetier(tr(DERNIER));
}

static const Regle LOGIN_OBLIGATOIRE = {.genre = Regle::OBLIGATOIRE, .message = a_traduire("Le login est obligatoire.")};

const ModelDef UTILISATEURS = {
    .table = "utilisateurs",
    .code = "login",
    .libelle = "nom",
    .cherche{"login", "prenom", "nom", "email"},
    .audit = true,
    .reglage = true,
    .colonnes{
        {"login", "Login", code(50), LOGIN_OBLIGATOIRE, unique},
        {"mot_de_passe_hash", "Mot de passe", texte(255), secret},
        {"employe_code", "Employé", reference(EMPLOYES)},
        {"prenom", "Prénom", texte(255)},
        {"nom", "Nom¦personne", texte(255)},
        {"email", "Email", texte(255)},
        {"depot_defaut_code", "Dépôt par défaut :", reference(DEPOTS)},
        {"langue", "Langue", texte(10)},
        {"est_actif", "Actif", drapeau, defaut(1)},
        {"est_bloque", "Bloqué", drapeau},
        {"tentatives_echec", "Échecs de connexion", entier},
        {"date_derniere_connexion", "Dernière connexion", instant},
        {"date_creation", "Créé le", instant},
        {"date_modification", "Modifié le", instant},
    },
    .preparer = rendre_les_essais,
    .verifier = verifier_utilisateur,
    .avant_suppression = supprimer_utilisateur,
};

const ModelDef ROLES = {
    .table = "roles",
    .libelle = "libelle",
    .cherche{"code", "libelle"},
    .audit = true,
    .colonnes{
        {"code", "Code", code(50), obligatoire, unique},
        {"libelle", "Libellé", texte(150), obligatoire},
        {"description", "Description", texte(255)},
        {"est_administrateur", "Administrateur", drapeau},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
    .verifier = garder_le_role,
    .avant_suppression = supprimer_role,
};

// An assignment can end by its flag or its date and still be kept. The last administrator is
// guarded in `definir_roles`, as this table has no hook.
const ModelDef UTILISATEURS_ROLES = {
    .table = "utilisateurs_roles",
    .libelle = "role_id",
    .colonnes{
        {"utilisateur_id", "Utilisateur", cle(UTILISATEURS), obligatoire},
        {"role_id", "Rôle", cle(ROLES), obligatoire},
        {"date_debut", "Date de début", date},
        {"date_fin", "Date de fin", date},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// Something that rights are given on: a table, a screen or an action.
const ModelDef RESSOURCES = {
    .table = "ressources",
    .libelle = "libelle",
    .cherche{"libelle", "table_name"},
    .colonnes{
        {"code", "Code", texte(50), obligatoire},
        {"libelle", "Libellé", texte(255), obligatoire},
        {"table_name", "Table", code(255), obligatoire, unique},
        {"description", "Description", texte(255)},
        {"owner_field", "Propriétaire", texte(50), propose("createur_login")},
        {"est_actif", "Actif", drapeau, defaut(1)},
    },
};

// One row for each permission, so a role has several rows for the same resource.
const ModelDef PERMISSIONS = {
    .table = "permissions",
    .libelle = "permission",
    .colonnes{
        {"role_id", "Rôle", cle(ROLES), obligatoire},
        {"ressource_id", "Ressource", cle(RESSOURCES), obligatoire},
        {"permission", "Permission", texte(20), obligatoire, parmi_les_codes<Permission>()},
    },
};

// What a user may do in one depot. A user without any row is free in all depots.
const ModelDef DROITS_DEPOTS_UTILISATEURS = {
    .table = "droits_depots_utilisateurs",
    .libelle = "depot_code",
    .reglage = true,
    .colonnes{
        {"utilisateur_id", "Utilisateur", cle(UTILISATEURS), obligatoire},
        {"depot_code", "Dépôt", reference(DEPOTS), obligatoire},
        {"droit", "Droit", texte(20), obligatoire, parmi_les_codes<DroitDepot>()},
    },
};

namespace droits_model {

// Trimming removes the space left when one of the two names is empty; with both empty nothing
// remains, and the login is used.
std::string nom_complet(const Row& utilisateur) {
    const std::string nom(rogner(utilisateur.texte("prenom") + " " + utilisateur.texte("nom")));
    return nom.empty() ? utilisateur.texte("login") : nom;
}

bool reste_un_administrateur(DatabaseWorker& db, const Value& sauf_utilisateur, const Value& sauf_role) {
    // Exclusions apply to each pair of user and role, so somebody with two administrator roles is
    // still found when one is left out. A null `est_bloque` counts as not blocked, a null or empty
    // hash as unable to log in. An assignment that ends today is still good.
    return db
        .fetch_one(
            "SELECT u.id FROM utilisateurs u JOIN utilisateurs_roles ur ON ur.utilisateur_id = u.id"
            " JOIN roles r ON r.id = ur.role_id WHERE u.est_actif = 1 AND COALESCE(u.est_bloque, 0) = 0"
            " AND u.mot_de_passe_hash <> '' AND ur.est_actif = 1 AND r.est_actif = 1 AND r.est_administrateur = 1"
            " AND (ur.date_fin IS NULL OR ur.date_fin = '' OR ur.date_fin >= " +
                db.today_expr() + ") AND u.id <> ? AND r.id <> ?",
            {sauf_utilisateur, sauf_role})
        .has_value();
}

std::vector<Row> utilisateurs_du_role(DatabaseWorker& db, std::string_view role_code) {
    // `EXISTS` rather than a join: a user assigned the role twice is listed once.
    return db.fetch_all(
        "SELECT u.* FROM utilisateurs u WHERE u.est_actif = 1 AND EXISTS (SELECT 1 FROM utilisateurs_roles ur JOIN roles r ON"
        " r.id = ur.role_id WHERE ur.utilisateur_id = u.id AND ur.est_actif = 1 AND r.code = ?) ORDER BY " +
            db.ordre_expr("utilisateurs", "u.nom") + ", " + db.ordre_expr("utilisateurs", "u.prenom"),
        {role_code});
}

std::set<std::int64_t> roles_de(DatabaseWorker& db, std::int64_t utilisateur_id) {
    std::set<std::int64_t> roles;
    for (const auto& row : modeles::for_parent(db, UTILISATEURS_ROLES, "utilisateur_id", utilisateur_id))
        roles.insert(row.entier("role_id"));
    return roles;
}

void definir_roles(DatabaseWorker& db, std::int64_t utilisateur_id, const std::set<std::int64_t>& roles) {
    std::vector<Row> lignes;
    for (const auto role : roles) lignes.push_back({{"role_id", role}});
    db.bloc([&] {
        // The new list can be judged only once written, so the check follows it, and the exception
        // leaves `bloc` so that the former list stays. A base that had no administrator before is
        // not held to the rule.
        const bool avant = reste_un_administrateur(db);
        modeles::reecrire(db, UTILISATEURS_ROLES, {{"utilisateur_id", utilisateur_id}}, lignes);
        if (avant && !reste_un_administrateur(db)) throw ErreurMetier(tr(DERNIER));
    });
}

std::map<std::int64_t, Permissions> permissions_du_role(DatabaseWorker& db, std::int64_t role_id) {
    std::map<std::int64_t, Permissions> permissions;
    // Codes that `Permission::lire` does not know are skipped, and a resource that has only such
    // codes gets no entry.
    for (const auto& row : modeles::for_parent(db, PERMISSIONS, "role_id", role_id))
        if (const auto permission = Permission::lire(row.texte("permission")))
            permissions[row.entier("ressource_id")].insert(*permission);
    return permissions;
}

void definir_permissions(DatabaseWorker& db, std::int64_t role_id, std::int64_t ressource_id, const Permissions& permissions) {
    std::vector<Row> lignes;
    for (const auto permission : permissions) lignes.push_back({{"permission", permission.code()}});
    modeles::reecrire(db, PERMISSIONS, {{"role_id", role_id}, {"ressource_id", ressource_id}}, lignes);
}

DroitsDepots droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id) {
    DroitsDepots droits;
    for (const auto& row : modeles::for_parent(db, DROITS_DEPOTS_UTILISATEURS, "utilisateur_id", utilisateur_id)) {
        // The entry is made before the right is read. A depot whose right is unknown stays with an
        // empty set, so the user does not pass for one without rows, who is free everywhere.
        auto& du_depot = droits[row.texte("depot_code")];
        if (const auto droit = DroitDepot::lire(row.texte("droit"))) du_depot.insert(*droit);
    }
    return droits;
}

void definir_droits_depots(DatabaseWorker& db, std::int64_t utilisateur_id, const DroitsDepots& droits) {
    std::vector<Row> lignes;
    // One row for each depot and right. A depot with an empty set writes none, and an empty map
    // removes all rows, which frees the user in all depots.
    for (const auto& [depot, du_depot] : droits)
        for (const auto droit : du_depot) lignes.push_back({{"depot_code", depot}, {"droit", droit.code()}});
    modeles::reecrire(db, DROITS_DEPOTS_UTILISATEURS, {{"utilisateur_id", utilisateur_id}}, lignes);
}

}  // namespace droits_model

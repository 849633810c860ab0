/*
 * Test fixture that creates users, roles and resources in the test company and logs users in to
 * the shared rbac() session. A role must be created before the users who hold it, since they look
 * it up by code; connecter creates the user and then opens the session.
 */
#pragma once
// A company whose users and roles are told in a few words.
//
//     role("VENDEUR", {{"clients", {"LIST", "UPDATE_OWN"}}});
//     connecter("awa", {"VENDEUR"});

#include "aide/societe_de_test.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"

class DroitsDeTest : public SocieteDeTest {
protected:
    // The session is not a member of the fixture, so a login left open could follow into the next
    // test.
    ~DroitsDeTest() override { rbac().clear(); }

    std::int64_t ressource(const std::string& nom) {
        // A resource is looked up by its table name first, so several roles may name the same one
        // without creating it twice.
        if (const auto connue = modeles::for_parent(db, RESSOURCES, "table_name", nom); !connue.empty())
            return connue.front().entier("id");
        return creer(RESSOURCES, {{"code", nom}, {"libelle", nom}, {"table_name", nom}}).cle().entier();
    }

    std::int64_t role(const std::string& code, const std::map<std::string, Permissions>& permissions,
                      bool administrateur = false) {
        const auto id = creer(ROLES, {{"code", code}, {"libelle", code}, {"est_administrateur", administrateur}}).cle().entier();
        // Lets the permissions be written even when someone is already logged in.
        const ActeLibre acte;
        for (const auto& [nom, tenues] : permissions) droits_model::definir_permissions(db, id, ressource(nom), tenues);
        return id;
    }

    /// A user who holds these roles.
    Row utilisateur(const std::string& login, const std::vector<std::string>& roles = {}) {
        const auto fiche = creer(UTILISATEURS, {{"login", login}, {"nom", login}});
        for (const auto& code : roles)
            creer(UTILISATEURS_ROLES, {{"utilisateur_id", fiche.cle()}, {"role_id", modeles::par_code(db, ROLES, code)->cle()}});
        return fiche.valeurs();
    }
    /// He is at work from now on.
    Row connecter(const std::string& login, const std::vector<std::string>& roles = {}, Canal canal = Canal::POSTE) {
        const Row row = utilisateur(login, roles);
        rbac().login(db, row, canal);
        return row;
    }
};

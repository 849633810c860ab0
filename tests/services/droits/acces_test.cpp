/*
 * Changes roles, permissions, depot rights and channel withdrawals as a logged-in administrator,
 * then reads back the audit trail and the stored rights. The first test follows who made a change
 * and what stood before and after it. The second passes a last argument, the state the caller
 * started from, and checks that the difference alone is applied to what is stored by then.
 */
#include "services/droits/acces.h"

#include "services/droits/droits_de_test.h"
#include "services/droits/fiches.h"

#include <gmock/gmock.h>

namespace {

class Acces : public DroitsDeTest {
protected:
    /// What the trail says of a table: who, before, after.
    std::vector<std::string> traces(const char* table) {
        std::vector<std::string> lues;
        // An entry without a user would drop out of the inner join; the id gives the order of
        // writing.
        for (const Row& t :
             db.fetch_all("SELECT u.login, a.donnees_avant, a.donnees_apres FROM audit_log a JOIN utilisateurs u ON"
                          " u.id = a.utilisateur_id WHERE a.table_cible = ? ORDER BY a.id",
                          {table}))
            lues.push_back(t.texte("login") + " " + t.texte("donnees_avant") + " -> " + t.texte("donnees_apres"));
        return lues;
    }
};
SUR_CHAQUE_MOTEUR(Acces);

}  // namespace

TEST_P(Acces, qui_change_des_droits_laisse_une_trace) {
    const auto vendeur = role("VENDEUR", {{"clients", {"LIST"}}}), patron = role("PATRON", {}, true);
    const auto awa = utilisateur("awa", {"VENDEUR"}).entier("id");
    connecter("chef", {"PATRON"});

    acces::definir_roles(db, awa, {vendeur, patron});
    // Asking for the roles already held writes no second entry: ElementsAre below accepts exactly
    // one.
    acces::definir_roles(db, awa, {vendeur, patron});
    EXPECT_THAT(traces("utilisateurs_roles"), testing::ElementsAre(R"(chef ["VENDEUR"] -> ["PATRON","VENDEUR"])"));
    acces::definir_permissions(db, vendeur, {{ressource("clients"), {"LIST", "DELETE"}}});
    EXPECT_THAT(traces("permissions"), testing::ElementsAre(R"(chef ["clients LIST"] -> ["clients DELETE","clients LIST"])"));
    acces::definir_droits_depots(db, awa, {{"DEPOT-PRINCIPAL", {"VENTE"}}});
    EXPECT_EQ(traces("droits_depots_utilisateurs").size(), 1);

    BaseModel fiche = modeles::par_code(db, ROLES, "VENDEUR").value();
    fiche.mettre("est_administrateur", 1);
    ASSERT_TRUE(fiches::enregistrer(fiche));
    // Creating the two roles adds nothing to this count; the one entry is the change of the
    // administrator flag.
    EXPECT_EQ(traces("roles").size(), 1);
}

TEST_P(Acces, ce_qu_un_autre_poste_a_coche_entre_temps_reste) {
    const auto vendeur = role("VENDEUR", {{"clients", {"LIST"}}}), patron = role("PATRON", {}, true), aide = role("AIDE", {});
    const auto awa = utilisateur("awa", {"VENDEUR"}).entier("id"), clients = ressource("clients");
    connecter("chef", {"PATRON"});

    acces::definir_roles(db, awa, {vendeur, patron});  // the other station
    // The caller saw {vendeur} and wants {aide}: vendeur goes, aide comes, and patron, absent from
    // both lists, stays.
    acces::definir_roles(db, awa, {aide}, acces::Roles{vendeur});
    EXPECT_EQ(droits_model::roles_de(db, awa), (acces::Roles{patron, aide}));

    acces::definir_permissions(db, vendeur, {{clients, {"LIST", "VIEW"}}});
    // From {LIST} to {DELETE} with {LIST, VIEW} stored: LIST goes, DELETE comes, VIEW stays.
    acces::definir_permissions(db, vendeur, {{clients, {"DELETE"}}}, acces::ParRessource{{clients, {"LIST"}}});
    EXPECT_EQ(droits_model::permissions_du_role(db, vendeur)[clients], (Permissions{"VIEW", "DELETE"}));

    const acces::ParCanal rien, siens = {{Canal::LAN, {{"clients", {"DELETE"}}}}};
    acces::definir_retraits(db, vendeur, siens);
    // The caller started from nothing, so the call adds DISTANT and leaves LAN alone: two channels
    // remain.
    acces::definir_retraits(db, vendeur, {{Canal::DISTANT, {{"clients", {"LIST"}}}}}, rien);
    EXPECT_EQ(canaux::retraits_du_role(db, vendeur).size(), 2);
}

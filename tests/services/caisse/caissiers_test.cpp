/*
 * Checks who may use a register, who may assign its cashiers, and which invoicing settings are
 * accepted. The first test acts as two users in turn: chef assigns awa to the register, then awa
 * logs in and finds it, while chef himself found none.
 */
#include "services/caisse/caissiers.h"

#include "services/caisse/reglages_pos.h"
#include "services/droits/droits_de_test.h"

namespace {
class Caissiers : public DroitsDeTest {};
}  // namespace

TEST_P(Caissiers, tiennent_les_caisses_ou_ils_sont_affectes) {
    const auto caisse = creer(CAISSES, {{"code", "CAI-02"}, {"libelle", "Comptoir"}}).cle().entier();
    role("CHEF", {{"sessions_caisse", {"LIST", "CREATE", "UPDATE"}}});
    const auto awa = utilisateur("awa").entier("id");
    connecter("chef", {"CHEF"});
    EXPECT_TRUE(rbac().can("caisses", "CREATE"));  // registers follow the right on their sessions
    EXPECT_FALSE(rbac().can("caisses", "DELETE"));
    caissiers::affecter(db, caisse, {awa});
    EXPECT_TRUE(caissiers::caisses_utilisables(db).empty());
    // One unknown id is enough to refuse the list, even beside a valid one.
    EXPECT_THROW(caissiers::affecter(db, caisse, {awa, 99999}), ErreurMetier);

    rbac().login(db, modeles::par_code(db, UTILISATEURS, "awa")->valeurs());
    ASSERT_EQ(caissiers::caisses_utilisables(db).size(), 1u);
    EXPECT_EQ(caissiers::caisses_utilisables(db).front().code, "CAI-02");
    // Being assigned to a register does not give the right to change its cashiers.
    EXPECT_THROW(caissiers::affecter(db, caisse, {}), DroitRefuse);
}

TEST_P(Caissiers, facturer_toutes_les_ventes_demande_un_client) {
    creer(CLIENTS, {{"code", "COMPTOIR"}, {"raison_sociale", "Client comptoir"}, {"type_tiers", "CLIENT"}});
    // A client made of spaces counts as missing. TICKET does without a client, but one that is
    // given must exist.
    const struct {
        const char *mode, *client;
        bool accepte;
    } cas[] = {{"TICKET", "", true}, {"TICKET", "PERSONNE", false}, {"FACTURE", " ", false},
               {"RECAP", "", false}, {"RECAP", "COMPTOIR", true},   {"AUTRE", "COMPTOIR", false}};
    for (const auto& [mode, client, accepte] : cas)
        EXPECT_EQ(reglages_pos::motif(db, mode, client).empty(), accepte) << mode << " " << client;
}

SUR_SQLITE(Caissiers);

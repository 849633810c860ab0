/*
 * Sorts addresses and host names into this machine, the local network or remote, then checks what
 * a role loses on a channel. Withdrawals are saved through acces, read back through canaux, and
 * take effect when a session logs in with a channel. They bear on one role, so another role can
 * still grant what the first has lost.
 */
#include "services/droits/canaux.h"

#include "services/droits/acces.h"
#include "services/droits/droits_de_test.h"
#include "utils/reseau.h"

using namespace canaux;

namespace {

class Canaux : public DroitsDeTest {};
SUR_CHAQUE_MOTEUR(Canaux);

}  // namespace

TEST(CanauxAdresses, une_adresse_dit_d_ou_l_on_vient) {
    const std::pair<const char*, Canal> cas[] = {
        {"127.0.0.1", Canal::POSTE},
        {"::1", Canal::POSTE},
        {"192.168.1.20", Canal::LAN},
        {"10.1.2.3", Canal::LAN},
        {"172.31.255.1", Canal::LAN},
        {"172.32.0.1", Canal::DISTANT},
        {"169.254.3.4", Canal::LAN},
        {"fe80::1%eth0", Canal::LAN},
        {"fd00::5", Canal::LAN},
        {"8.8.8.8", Canal::DISTANT},
        {"2a00:1450::1", Canal::DISTANT},
        {"100.64.1.2", Canal::DISTANT},
        {"::ffff:192.168.1.20", Canal::LAN},
        {"::ffff:127.0.0.1", Canal::POSTE},
        {"", Canal::DISTANT},
        {"pas une adresse", Canal::DISTANT},
        {"192.168.1.300", Canal::DISTANT},
    };
    for (const auto& [ip, canal] : cas) {
        EXPECT_EQ(de_l_adresse(ip), canal) << ip;
        EXPECT_EQ(est_distant(ip), canal == Canal::DISTANT) << ip;
    }
}

TEST(CanauxAdresses, un_serveur_se_situe_par_toutes_ses_adresses) {
    for (const std::string hote : {"", " localhost ", "LOCALHOST", "[::1]", "127.0.0.1"})
        EXPECT_EQ(de_l_hote(hote), Canal::POSTE) << hote;
    EXPECT_EQ(de_l_hote(reseau::nom_machine()), Canal::POSTE);
    EXPECT_EQ(de_l_hote("192.168.0.5"), Canal::LAN);
    // The .invalid domain is reserved and does not resolve, so a host that cannot be found counts
    // as DISTANT.
    EXPECT_EQ(de_l_hote("nulle-part.invalid"), Canal::DISTANT);
}

TEST_P(Canaux, connecte_de_l_exterieur_un_role_perd_ce_qu_on_lui_retire) {
    const auto vendeur = role("VENDEUR", {{"clients", {"LIST", "UPDATE", "EDIT_OWN"}}, {"mobile_distant", {"LIST"}}});
    role("LECTEUR", {{"clients", {"LIST"}}});
    const Row user = connecter("awa", {"VENDEUR", "LECTEUR"});
    // More than will be kept: saving drops the POSTE entry, mobile_distant, the unknown resource
    // and LIST_OWN, which the role does not hold. LAN stays with nothing withdrawn, as garde
    // shows.
    const std::map<Canal, Retraits> plafond = {
        {Canal::POSTE, {{"clients", {"DELETE"}}}},
        {Canal::LAN, {}},
        {Canal::DISTANT, {{"clients", {"LIST", "UPDATE", "LIST_OWN"}}, {"mobile_distant", {"LIST"}}, {"inconnue", {"LIST"}}}}};
    EXPECT_THROW(acces::definir_retraits(db, vendeur, plafond), DroitRefuse);

    connecter("chef", {"ADMIN"});
    acces::definir_retraits(db, vendeur, plafond);
    const std::map<Canal, Retraits> garde = {{Canal::LAN, {}}, {Canal::DISTANT, {{"clients", {"LIST", "UPDATE"}}}}};
    EXPECT_EQ(retraits_du_role(db, vendeur), garde);
    EXPECT_EQ(db.fetch_scalar("SELECT donnees_apres FROM audit_log WHERE table_cible = 'retraits_canaux'").texte(),
              R"(["DISTANT clients LIST","DISTANT clients UPDATE"])");

    RbacSession session;
    const auto droits = [&](Canal canal) {
        session.login(db, user, canal);
        // The second question names awa as the owner of the record: with UPDATE withdrawn,
        // EDIT_OWN does not open even that one.
        return std::vector{session.can("clients", "UPDATE"), session.can("clients", "UPDATE", "awa"),
                           session.can("clients", "LIST"), session.can("mobile_distant", "LIST")};
    };
    EXPECT_EQ(droits(Canal::LAN), (std::vector{true, true, true, true}));
    EXPECT_EQ(droits(Canal::DISTANT), (std::vector{false, false, true, true}));  // the other role still lists

    // An empty map lifts what was withdrawn; droits logs in again, so the session sees it.
    acces::definir_retraits(db, vendeur, {});
    EXPECT_EQ(droits(Canal::DISTANT), (std::vector{true, true, true, true}));
}

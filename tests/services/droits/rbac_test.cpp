/*
 * Exercises the session that answers what the connected person may do. Each case writes roles and
 * users to a test database, connects someone, then questions either the session itself or the
 * helpers that narrow rows and depots according to it. The session is reached through rbac(), one
 * per thread, and holds rights that were read at login. That is why the cases which alter the
 * tables behind an open session call revoir, suivre or login again before asking anew.
 */
#include "services/droits/rbac.h"

#include "base/dates.h"
#include "services/droits/droits_de_test.h"

#include <thread>

using testing::ElementsAre;
using testing::Optional;

namespace {

class Rbac : public DroitsDeTest {};
SUR_SQLITE(Rbac);

}  // namespace

TEST_P(Rbac, sans_personne_seul_ce_qui_est_hors_des_droits_est_permis) {
    // An empty resource name stands for something outside the rights, so it is allowed even with
    // nobody connected, while a named one is refused.
    EXPECT_TRUE(rbac().can("", "LIST"));
    EXPECT_FALSE(rbac().can("clients", "LIST"));
    EXPECT_EQ(rbac().current_login(), "");
    // An optional that holds an empty list means no depot at all. The cases below expect nullopt
    // when there is no limit, so the two must not be confused.
    EXPECT_THAT(depots_autorises(db), Optional(testing::IsEmpty()));
}

TEST_P(Rbac, un_vendeur_ne_travaille_que_sur_ses_pieces) {
    // The role is given EDIT_OWN, yet the session is asked about UPDATE further down: both words
    // have to lead to the same right.
    role("VENDEUR", {{"clients", {"LIST"}}, {"entetes_documents", {"CREATE", "LIST_OWN", "EDIT_OWN"}}});
    connecter("awa", {"VENDEUR"});
    const auto& session = rbac();

    EXPECT_TRUE(session.can("clients", "LIST"));
    EXPECT_FALSE(session.can("clients", "UPDATE"));
    // LIST_OWN does not answer yes to a plain LIST. A caller that can show a narrowed list has to
    // ask a_variante_own as well.
    EXPECT_FALSE(session.can("entetes_documents", "LIST"));
    EXPECT_TRUE(session.a_variante_own("entetes_documents", "LIST"));
    EXPECT_FALSE(session.a_variante_own("entetes_documents", "CREATE"));
    EXPECT_TRUE(session.can("entetes_documents", "UPDATE", "awa"));
    // The owner must match the login exactly: a row without an owner belongs to nobody, and a
    // difference of case is enough to refuse.
    for (const char* autre : {"", "binta", "AWA"}) EXPECT_FALSE(session.can("entetes_documents", "UPDATE", autre)) << autre;

    utilisateur("binta");
    // The two documents differ in nothing but number and creator, so F1 alone coming back shows
    // that the filter works on the creator.
    for (const auto& [numero, createur] : {std::pair{"F1", "awa"}, {"F2", "binta"}})
        creer(ENTETES_DOCUMENTS, {{"numero", numero},
                                  {"type_document", "FACTURE_VENTE"},
                                  {"sens", "VENTE"},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", "Divers"},
                                  {"createur_login", createur}});
    EXPECT_THAT(trouver(ENTETES_DOCUMENTS, limiter_aux_permis("entetes_documents"), "numero"), ElementsAre("F1"));
    EXPECT_THAT(trouver(DEPOTS, limiter_aux_permis("depots")), testing::IsEmpty());

    const Row fiche = {{"createur_login", "awa"}};
    // The same row gives an owner for one resource and none for the other: having a createur_login
    // column is not enough, the resource counts too.
    EXPECT_EQ(owner_login_of("entetes_documents", fiche), "awa");
    EXPECT_EQ(owner_login_of("abonnements", fiche), "");
    EXPECT_THROW(session.exiger("clients", "DELETE", "Non."), DroitRefuse);
    // Nothing to compare here: exiger throws when the right is missing, so returning normally is
    // the success.
    session.exiger("entetes_documents", "CREATE", "Non.");
}

TEST_P(Rbac, les_salaires_ne_se_lisent_pas_parmi_les_paiements) {
    role("COMPTABLE", {{"reglements", {"LIST"}}});
    role("PAIE", {{"reglements", {"LIST"}}, {"bulletins_paie", {"LIST"}}});
    // R1 goes to an employee and R2 to a customer. LIST on reglements gives R2 alone; R1 appears
    // as well once the role also holds LIST on bulletins_paie.
    for (const auto& [numero, tiers] : {std::pair{"R1", "EMPLOYE"}, {"R2", "CLIENT"}})
        db.insert("reglements", {{"numero", numero},
                                 {"type_reglement", "AUTRE"},
                                 {"sens", "ENCAISSEMENT"},
                                 {"tiers_type", tiers},
                                 {"mode_paiement_code", "ESP"},
                                 {"date_reglement", aujourdhui()},
                                 {"montant", 1}});
    connecter("awa", {"COMPTABLE"});
    EXPECT_THAT(trouver(REGLEMENTS, limiter_aux_permis("reglements"), "numero"), ElementsAre("R2"));
    connecter("binta", {"PAIE"});
    EXPECT_EQ(trouver(REGLEMENTS, limiter_aux_permis("reglements"), "numero").size(), 2);
}

TEST_P(Rbac, la_session_suit_un_identifiant_change) {
    role("VENDEUR", {{"entetes_documents", {"UPDATE_OWN"}}});
    connecter("awa", {"VENDEUR"});
    // The login is renamed in the table while the session is open. suivre must return the new one
    // and keep it, otherwise the person would lose the rows they own, since ownership is compared
    // by login.
    db.update("utilisateurs", {{"login", "awa.n"}}, "login = ?", {"awa"});
    EXPECT_EQ(rbac().suivre(db), "awa.n");
    EXPECT_EQ(rbac().current_login(), "awa.n");
    EXPECT_TRUE(rbac().can("entetes_documents", "UPDATE", "awa.n"));
}

TEST_P(Rbac, ce_qui_est_retire_a_un_autre_poste_ne_sert_plus) {
    role("PATRON", {}, true);
    utilisateur("chef", {"PATRON"});
    db.execute("UPDATE utilisateurs SET mot_de_passe_hash = 'x' WHERE login = 'chef'");
    role("CAISSE", {{"tickets_pos", {"CREATE"}}});
    connecter("koffi", {"CAISSE"});
    // revoir returns an empty text while the session may go on, and otherwise the reason why it
    // may not.
    EXPECT_EQ(rbac().revoir(db), "");
    EXPECT_TRUE(rbac().can("tickets_pos", "CREATE"));
    // Losing a role does not end the session: revoir still returns an empty text, but the rights
    // are read again and the sale is refused.
    db.execute("DELETE FROM utilisateurs_roles WHERE utilisateur_id = ?", {rbac().user_id()});
    EXPECT_EQ(rbac().revoir(db), "");
    EXPECT_FALSE(rbac().can("tickets_pos", "CREATE"));

    connecter("awa", {"CAISSE"});
    // Blocking the account goes further: revoir gives a reason, and the rights must be gone from
    // the session even if the caller ignores that text.
    db.execute("UPDATE utilisateurs SET est_bloque = 1 WHERE login = 'awa'");
    EXPECT_THAT(rbac().revoir(db), testing::HasSubstr("bloqué"));
    EXPECT_FALSE(rbac().can("tickets_pos", "CREATE"));
}

TEST_P(Rbac, un_autre_mot_de_passe_met_dehors_qui_est_entre_avec_l_ancien) {
    role("CAISSE", {{"tickets_pos", {"CREATE"}}});
    const Row awa = utilisateur("awa", {"CAISSE"});
    // The user is read back whole from the table, so that the session starts with the password
    // hash stored there.
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE id = ?", {awa["id"]}).value());
    // This copy plays the same person at a second station. Both sessions start from the old hash
    // and only rbac() is told of the new one, so the next revoir keeps the first and turns out the
    // copy.
    RbacSession ailleurs(rbac());
    db.execute("UPDATE utilisateurs SET mot_de_passe_hash = 'neuf' WHERE login = 'awa'");
    rbac().changer_mot_de_passe("neuf");  // at this station
    EXPECT_EQ(rbac().revoir(db), "");
    EXPECT_TRUE(rbac().can("tickets_pos", "CREATE"));
    EXPECT_THAT(ailleurs.revoir(db), testing::HasSubstr("mot de passe a changé"));
    EXPECT_FALSE(ailleurs.can("tickets_pos", "CREATE"));
}

TEST_P(Rbac, un_role_compte_jusqu_a_son_dernier_jour_tant_qu_il_est_actif) {
    role("CHEF", {}, true);
    const Row user = utilisateur("awa", {"CHEF"});
    // Rewrites the attribution and the role, then logs in with a new session, because rights are
    // read at login. Leaving out du_role makes the role active again. The made-up resource checks
    // that an administrator passes even where no right could have been granted.
    const auto est_admin = [&](const Row& attribution, const Row& du_role = {{"est_actif", 1}}) {
        db.update("utilisateurs_roles", attribution, "utilisateur_id = ?", {user["id"]});
        db.update("roles", du_role, "code = ?", {"CHEF"});
        RbacSession session;
        session.login(db, user);
        return session.is_admin() && session.can(std::string("__nulle_part__"), "DELETE");
    };
    EXPECT_TRUE(est_admin({{"date_fin", nullptr}}));
    // The last day is included: an end date of today still counts, and yesterday's no longer does.
    EXPECT_TRUE(est_admin({{"date_fin", aujourdhui()}}));
    EXPECT_FALSE(est_admin({{"date_fin", Date::aujourdhui().plus_jours(-1).texte()}}));
    // The end date is cleared again so that est_actif alone can cause the refusal. The next call
    // relies on it staying null: it sets the attribution back to active and switches off the role
    // instead.
    EXPECT_FALSE(est_admin({{"date_fin", nullptr}, {"est_actif", 0}}));
    EXPECT_FALSE(est_admin({{"est_actif", 1}}, {{"est_actif", 0}}));
}

TEST_P(Rbac, des_droits_illisibles_n_en_laissent_aucun) {
    role("VENDEUR", {{"clients", {"LIST"}}});
    role("CHEF", {}, true);
    const Row vendeur = connecter("awa", {"VENDEUR"}, Canal::DISTANT), chef = utilisateur("binta", {"CHEF"});
    creer(DEPOTS, {{"code", "D1"}, {"libelle", "Centre"}});
    // Awa may sell from D1 and comes in by the DISTANT channel, so her rights depend on both
    // tables that are spoilt below.
    db.bloc([&] { droits_model::definir_droits_depots(db, vendeur.entier("id"), {{"D1", {"VENTE"}}}); });
    ASSERT_TRUE(rbac().can("clients", "LIST"));

    // The tables are there and can't be read.
    for (const char* table : {"retraits_canaux", "droits_depots_utilisateurs"}) {
        db.execute("DROP TABLE " + std::string(table));
        // With nothing but an id, the table exists but the columns a query needs do not. A
        // restriction that cannot be read must close everything, since ignoring it would grant
        // more than was intended.
        db.execute("CREATE TABLE " + std::string(table) + " (id INTEGER)");
    }
    rbac().login(db, vendeur, Canal::DISTANT);
    EXPECT_FALSE(rbac().can("clients", "LIST"));
    EXPECT_THAT(depots_autorises(db, "VENTE"), Optional(testing::IsEmpty()));

    // A base from before these tables limits nobody.
    for (const char* table : {"retraits_canaux", "droits_depots_utilisateurs"}) db.execute("DROP TABLE " + std::string(table));
    // A new login is needed for the missing tables to be noticed. Here absence means that no
    // restriction was ever set, so clients opens again and the depots have no limit.
    rbac().login(db, vendeur, Canal::DISTANT);
    EXPECT_TRUE(rbac().can("clients", "LIST"));
    EXPECT_EQ(depots_autorises(db, "VENTE"), std::nullopt);

    // Without the table that links users to roles, login still succeeds and keeps the name, but
    // the administrator's role is not assumed.
    db.execute("DROP TABLE utilisateurs_roles");
    rbac().login(db, chef);
    EXPECT_FALSE(rbac().is_admin());
    EXPECT_EQ(rbac().current_login(), "binta");
}

TEST_P(Rbac, un_vendeur_vend_d_un_seul_depot) {
    for (const char* code : {"D1", "D2"}) creer(DEPOTS, {{"code", code}, {"libelle", code}});
    const Row user = connecter("awa");
    // No depot rights have been written for this user yet, which means no limit rather than no
    // depot.
    EXPECT_EQ(depots_autorises(db, "VENTE"), std::nullopt);

    // Once rights are written, a depot has to be named for the operation. D2 may sell; D1 is
    // listed with no operation and so stays out.
    db.bloc([&] { droits_model::definir_droits_depots(db, user.entier("id"), {{"D2", {"VENTE"}}, {"D1", {}}}); });
    EXPECT_THAT(depots_autorises(db, "VENTE"), Optional(ElementsAre("D2")));
    // Asked without an operation, the answer is empty although D2 may sell: leaving it out does
    // not mean any operation will do.
    EXPECT_THAT(depots_autorises(db), Optional(testing::IsEmpty()));
    EXPECT_TRUE(peut_utiliser_depot(db, "D2", "VENTE"));
    EXPECT_FALSE(peut_utiliser_depot(db, "D2", "TRANSFERT"));
    // The choices start as both depots, and the filter must leave the one that depots_autorises
    // gives for the same operation.
    const auto choix = filtrer_depots(db, modeles::choix_parmi(db, DEPOTS), "VENTE");
    ASSERT_EQ(choix.size(), 1);
    EXPECT_EQ(choix.front().valeur, Value("D2"));

    connecter("chef", {"ADMIN"});
    EXPECT_TRUE(peut_utiliser_depot(db, "D1", "VENTE"));
}

TEST_P(Rbac, chaque_fil_a_sa_session) {
    connecter("awa");
    RbacSession telephone, autre;
    // Logging in on a separate object leaves this thread's own session alone: rbac() is still awa.
    telephone.login(db, utilisateur("binta"), Canal::LAN);
    {
        // SousSession makes the given session the one rbac() returns until the scope ends, then
        // puts back the one before. They nest, so leaving the inner scope returns to binta and
        // leaving the outer one to awa.
        const SousSession requete(telephone);
        EXPECT_EQ(rbac().current_login(), "binta");
        {
            const SousSession vide(autre);
            EXPECT_EQ(rbac().current_login(), "");
        }
        EXPECT_EQ(rbac().current_login(), "binta");
    }
    // Another thread works for nobody until it says for whom.
    std::jthread([&, &bureau = rbac()] {
        // bureau was bound while the lambda was being built, on the first thread, so it is awa's
        // session. Called in here, rbac() gives this thread's own empty one, on which login is
        // refused with a logic_error.
        EXPECT_EQ(rbac().current_login(), "");
        EXPECT_THROW(rbac().login(db, bureau.user()), std::logic_error);
        const SousSession pour(bureau);
        EXPECT_EQ(rbac().current_login(), "awa");
    });
    // The unnamed jthread joins at the end of its statement, so its checks are finished by now.
    // The language is set on a session that is not in place, and langue() must follow once it is.
    telephone.parler("en");
    {
        const SousSession requete(telephone);
        EXPECT_EQ(langues::langue(), "en");
    }
    EXPECT_EQ(rbac().current_login(), "awa");
}

TEST_P(Rbac, les_projets_ont_leurs_droits) {
    role("CHEF_PROJET", {{"projets", {"LIST_OWN", "UPDATE_OWN"}}, {"projets_affectation", {"LIST"}}});
    connecter("awa", {"CHEF_PROJET"});
    const Row sien = {{"createur_login", "awa"}}, clos = {{"createur_login", "awa"}, {"cloture", 1}},
              autre = {{"createur_login", "binta"}};
    EXPECT_TRUE(peut_lister_projets() && projets_limites_au_createur());
    // Without a row, peut_rattacher_projet asks whether the person can attach to projects in
    // general; with one, it also looks at the creator.
    EXPECT_TRUE(peut_voir_projet(sien) && peut_rattacher_projet(sien) && peut_cloturer_projet(sien) && peut_rattacher_projet());
    EXPECT_FALSE(peut_voir_projet(autre) || peut_rattacher_projet(autre) || peut_cloturer_projet(autre) ||
                 peut_voir_rentabilite());
    // Being closed does not take peut_cloturer_projet away from the creator. Attaching to a closed
    // project is another matter, refused below even to an administrator.
    EXPECT_TRUE(peut_cloturer_projet(clos));

    connecter("chef", {"ADMIN"});
    EXPECT_TRUE(peut_voir_projet(autre));
    EXPECT_FALSE(peut_rattacher_projet(clos));
}

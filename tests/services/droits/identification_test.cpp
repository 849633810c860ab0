/*
 * Logs in to accounts prepared straight in the database and checks who gets in, with which
 * message, and what the attempt leaves in the row. Several tests turn on who is the last
 * administrator able to log in. That takes a password as well as the role: the admin account of
 * the test company has none until a test gives it one.
 */
#include "services/droits/identification.h"

#include "base/dates.h"
#include "services/droits/droits_de_test.h"
#include "services/droits/mots_de_passe.h"

using testing::HasSubstr;

namespace {

class Identification : public DroitsDeTest {
protected:
    void compte(const std::string& login, const std::string& mot_de_passe, const std::vector<std::string>& roles = {}) {
        const Row row = utilisateur(login, roles);
        db.update("utilisateurs", {{"mot_de_passe_hash", hash_password(mot_de_passe)}}, "id = ?", {row["id"]});
    }
    // Plain SQL, so the rules that records enforce on saving do not apply: a test can close the
    // last administrator's account this way.
    void modifier(const std::string& login, const Row& valeurs) { db.update("utilisateurs", valeurs, "login = ?", {login}); }
    Value lire(const std::string& login, const std::string& colonne) {
        return db.fetch_scalar("SELECT " + colonne + " FROM utilisateurs WHERE login = ?", {login});
    }
    /// Why he stays outside; empty when he comes in.
    std::string refus(const std::string& login, const std::string& mot_de_passe) {
        // A Refus alone counts as staying outside; another exception leaves the function and fails
        // the test.
        try {
            identification::identifier(db, login, mot_de_passe);
            return "";
        } catch (const identification::Refus& e) {
            return e.what();
        }
    }
};
SUR_CHAQUE_MOTEUR(Identification);

}  // namespace

TEST_P(Identification, le_login_est_rogne_et_le_mot_de_passe_tel_que_tape) {
    compte("awa", " sésame ");
    EXPECT_EQ(refus("  ", "x"), "Veuillez saisir votre login.");
    EXPECT_EQ(refus("awa", ""), "Veuillez saisir votre mot de passe.");
    // A wrong password, a login in the wrong case and an unknown login get one message, so it does
    // not tell which part was wrong.
    for (const auto& [login, mot] : {std::pair{"awa", "sésame"}, {"AWA", " sésame "}, {"inconnue", " sésame "}})
        EXPECT_EQ(refus(login, mot), "Login ou mot de passe incorrect.") << login;
    EXPECT_EQ(refus(" awa ", " sésame "), "");
    // The wrong password tried above had counted as a failure; getting in sets the count back to
    // zero.
    EXPECT_EQ(lire("awa", "tentatives_echec").entier(), 0);
    EXPECT_FALSE(lire("awa", "date_derniere_connexion").est_vide());
}

TEST_P(Identification, une_horloge_qui_recule_se_dit) {
    compte("awa", "sésame");
    EXPECT_EQ(identification::identifier(db, "awa", "sésame").horloge, "");
    EXPECT_EQ(identification::identifier(db, "awa", "sésame").horloge, "") << "the same day";
    // A last login in 2099 means that the clock went back since. The login that reports it also
    // stores the present date, so the next one is silent.
    modifier("awa", {{"date_derniere_connexion", "2099-03-05 08:00:00"}});
    EXPECT_THAT(identification::identifier(db, "awa", "sésame").horloge, testing::HasSubstr("05/03/2099"));
    EXPECT_EQ(identification::identifier(db, "awa", "sésame").horloge, "") << "told once";
    if (!db.est_mysql()) return;  // the others have no clock that a test could set
    // Fixes this connection's clock one day back, 86400 seconds. Logging in does not cure that, so
    // the message comes both times.
    db.execute("SET timestamp = UNIX_TIMESTAMP() - 86400");
    for (int fois = 0; fois < 2; ++fois)
        EXPECT_THAT(identification::identifier(db, "awa", "sésame").horloge, testing::HasSubstr("Le serveur indique le"));
}

TEST_P(Identification, cinq_mots_de_passe_faux_bloquent_le_compte) {
    compte("awa", "sésame");
    // The fifth failure still gets the ordinary message. The block shows at the next attempt,
    // where even the right password fails and the count stays at 5.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(refus("awa", "faux"), "Login ou mot de passe incorrect.");
    EXPECT_EQ(refus("awa", "sésame"), "Ce compte est bloqué. Contactez un administrateur.");
    EXPECT_EQ(lire("awa", "tentatives_echec").entier(), 5);
    modifier("awa", {{"est_bloque", 0}, {"tentatives_echec", 0}});
    EXPECT_EQ(refus("awa", "sésame"), "");
}

TEST_P(Identification, un_administrateur_ferme_entre_quand_il_est_le_dernier) {
    role("CHEF", {}, true);
    compte("awa", "sésame", {"CHEF"});
    compte("vendeur", "sésame");
    for (const char* login : {"awa", "vendeur", "admin"}) modifier(login, {{"est_actif", 0}});
    EXPECT_EQ(refus("vendeur", "sésame"), "Ce compte est désactivé.");
    EXPECT_TRUE(identification::identifier(db, "awa", "sésame").secours);
    // The emergency entry leaves the account closed in the database.
    EXPECT_EQ(lire("awa", "est_actif").entier(), 0);
    modifier("admin", {{"est_actif", 1}});  // without a password, he can't open the door either
    EXPECT_EQ(refus("awa", "sésame"), "");
    // Now admin can log in too, so awa is no longer the last administrator and stays out.
    modifier("admin", {{"mot_de_passe_hash", hash_password("x")}});
    EXPECT_EQ(refus("awa", "sésame"), "Ce compte est désactivé.");
}

TEST_P(Identification, le_dernier_administrateur_bloque_entre_apres_un_delai) {
    role("CHEF", {}, true);
    compte("awa", "sésame", {"CHEF"});
    // Moves the row's modification date back instead of waiting, counted from the server's clock;
    // the delay of a blocked account is measured from that date.
    const auto attendre = [&](int minutes) {
        const auto instant = *lire_instant(db.maintenant_serveur()) - std::chrono::minutes(minutes);
        modifier("awa", {{"date_modification", horodatage(instant)}});
    };
    for (int i = 0; i < 5; ++i) refus("awa", "faux");
    EXPECT_THAT(refus("awa", "sésame"), HasSubstr("il pourra de nouveau se connecter à "));
    attendre(6);
    // Once the delay is over a password is judged again, and a single wrong one starts a new
    // delay.
    EXPECT_EQ(refus("awa", "faux"), "Login ou mot de passe incorrect.");
    EXPECT_THAT(refus("awa", "sésame"), HasSubstr("il pourra de nouveau se connecter à "));
    attendre(6);
    EXPECT_EQ(refus("awa", "sésame"), "");
    EXPECT_EQ(lire("awa", "est_bloque").entier(), 0);

    // With a second administrator who can log in, the delay no longer applies: awa stays blocked
    // even after six minutes.
    compte("binta", "x", {"CHEF"});
    for (int i = 0; i < 5; ++i) refus("awa", "faux");
    attendre(6);
    EXPECT_EQ(refus("awa", "sésame"), "Ce compte est bloqué. Contactez un administrateur.");
}

TEST_P(Identification, personne_ne_ferme_la_porte_au_dernier_administrateur) {
    const auto chef = role("CHEF", {}, true);
    compte("awa", "sésame", {"CHEF"});
    const auto awa = [&] { return *modeles::par_code(db, UTILISATEURS, "awa"); };
    // Tries six ways of losing the last administrator and returns the names of those that
    // succeeded; one that returns false or throws is left out.
    const auto essais = [&] {
        std::string reussis;
        const auto essayer = [&](const char* nom, const std::function<bool()>& acte) {
            try {
                db.bloc([&] {
                    if (!acte()) return;
                    reussis += nom;
                    // The exception rolls the block back, so the next attempt starts from the same
                    // data; the name, added just before, survives in memory.
                    throw std::runtime_error("défait");
                });
            } catch (const ErreurMetier&) {
            } catch (const std::runtime_error&) {
            }
        };
        essayer("bloquer ", [&] { return awa().mettre("est_bloque", 1).save_columns({"est_bloque"}); });
        essayer("fermer ", [&] { return awa().mettre("est_actif", 0).save(); });
        essayer("supprimer ", [&] { return awa().delete_(); });
        // The comma yields true once definir_roles has returned without throwing.
        essayer("destituer ", [&] { return droits_model::definir_roles(db, awa().cle().entier(), {}), true; });
        essayer("vider ", [&] { return modeles::par_cle(db, ROLES, chef)->mettre("est_administrateur", 0).save(); });
        essayer("effacer ", [&] { return modeles::par_cle(db, ROLES, chef)->delete_(); });
        return reussis;
    };
    EXPECT_EQ(essais(), "");
    modifier("admin", {{"mot_de_passe_hash", hash_password("x")}});
    EXPECT_EQ(essais(), "bloquer fermer supprimer destituer vider effacer ");
}

TEST_P(Identification, un_ancien_texte_stocke_est_refait_a_l_entree) {
    compte("awa", "x");
    modifier("awa", {{"mot_de_passe_hash", "0d6be69b264717f2dd33652e212b173104b4a647b7c11ae72e9885f11cd312fb"}});
    const Row entree = identification::identifier(db, "awa", "passwd").utilisateur;
    EXPECT_FALSE(password_needs_rehash(entree.texte("mot_de_passe_hash")));
    // The row handed back carries the new hash, not the one that the password was checked against.
    EXPECT_EQ(entree.texte("mot_de_passe_hash"), lire("awa", "mot_de_passe_hash").texte());
}

TEST_P(Identification, l_administrateur_d_une_base_neuve_choisit_son_mot_de_passe_une_seule_fois) {
    const auto admin = identification::administrateur_sans_mot_de_passe(db);
    ASSERT_TRUE(admin);
    EXPECT_EQ(admin->texte("login"), "admin");
    EXPECT_EQ(refus("admin", "x"), "Login ou mot de passe incorrect.");
    identification::choisir_premier_mot_de_passe(db, *admin, " sésame ");
    // The row in hand still shows no password, so the refusal must come from what the database
    // holds now.
    EXPECT_THROW(identification::choisir_premier_mot_de_passe(db, *admin, "autre"), identification::Refus);
    EXPECT_EQ(refus("admin", " sésame "), "");
    EXPECT_FALSE(identification::administrateur_sans_mot_de_passe(db));

    // A colleague's password is enough to close this door.
    modifier("admin", {{"mot_de_passe_hash", Value()}});
    compte("awa", "x");
    EXPECT_FALSE(identification::administrateur_sans_mot_de_passe(db));
}

TEST_P(Identification, le_role_administrateur_se_repare) {
    db.execute("DELETE FROM utilisateurs_roles");
    db.execute("UPDATE roles SET est_administrateur = 0");
    identification::reparer_administrateur(db);
    // A second run must change nothing; the count of one link below shows it.
    identification::reparer_administrateur(db);
    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());
    EXPECT_TRUE(rbac().is_admin());
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM utilisateurs_roles").entier(), 1);

    // What the owner took away stays away, as long as somebody else can administer.
    role("PATRON", {}, true);
    utilisateur("awa", {"PATRON"});
    // This text is no usable hash, but a password on record is enough for awa to count as another
    // administrator.
    db.execute("UPDATE utilisateurs SET mot_de_passe_hash = 'x' WHERE login = 'awa'");
    db.execute("DELETE FROM utilisateurs_roles WHERE role_id = (SELECT id FROM roles WHERE code = 'ADMIN')");
    // admin is not given the role back: the one link left is awa's.
    identification::reparer_administrateur(db);
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM utilisateurs_roles").entier(), 1);
}

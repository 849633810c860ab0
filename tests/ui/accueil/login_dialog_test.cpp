/*
 * Plays the sign-in on a company database, from the first password of a new base to login,
 * refusals and cancel. ouverture::identifier picks its dialog from the state of the base: as long
 * as the administrator has no password it asks for one twice, afterwards it asks for login and
 * password. The steps of a test therefore build on one another and their order matters.
 */
#include "ui/accueil/login_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "config/session_retenue.h"
#include "db/configuration.h"
#include "services/droits/identification.h"
#include "ui/accueil/ouverture.h"

using testing::Contains;

class Accueil : public TestInterface {
protected:
    // Walks the children depth first, each field before those inside it, so the indexes follow the
    // order of the dialog: first password then its repetition, or login then password.
    static std::vector<ui::TextCtrl*> champs(wxWindow& dans) {
        std::vector<ui::TextCtrl*> trouves;
        for (wxWindow* enfant : dans.GetChildren()) {
            if (auto* champ = dynamic_cast<ui::TextCtrl*>(enfant)) trouves.push_back(champ);
            for (auto* champ : champs(*enfant)) trouves.push_back(champ);
        }
        return trouves;
    }
    static bool dit(wxWindow& fenetre, std::string_view message) {
        for (wxWindow* enfant : fenetre.GetChildren())
            if (en_utf8(enfant->GetLabel()) == message || dit(*enfant, message)) return true;
        return false;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
};

TEST_F(Accueil, une_base_neuve_demande_deux_fois_un_mot_de_passe_puis_le_login) {
    dans_la_modale([&](wxDialog& f) {
        const auto saisis = champs(f);
        ASSERT_EQ(saisis.size(), 2);
        EXPECT_TRUE(saisis[0]->HasFocus());
        presser(f, "Commencer");
        EXPECT_TRUE(dit(f, "Le mot de passe est obligatoire."));
        // Spaces count in a password: " clé " and "clé" differ here, and "clé" is refused at the
        // login below.
        saisis[0]->mettre(" clé ");
        saisis[1]->mettre("clé");
        presser(f, "Commencer");
        EXPECT_TRUE(dit(f, "Les mots de passe ne correspondent pas."));
        EXPECT_TRUE(saisis[0]->HasFocus());
        EXPECT_EQ(saisis[1]->valeur(), "");
        saisis[1]->mettre(" clé ");
        EXPECT_EQ(textes_coupes(f), std::vector<std::string>());
        taper(WXK_RETURN);
    });
    const auto admin = ouverture::identifier(nullptr, *base);
    ASSERT_TRUE(admin);
    EXPECT_EQ(admin->texte("login"), "admin");

    dans_la_modale([&](wxDialog& f) {
        const auto saisis = champs(f);
        EXPECT_EQ(saisis[0]->valeur(), "admin") << "nobody else may enter";
        EXPECT_TRUE(saisis[1]->HasFocus());
        saisis[1]->mettre("clé");
        presser(f, "Se connecter");
        EXPECT_TRUE(dit(f, "Login ou mot de passe incorrect. Oublié ? F1 dit que faire."));
        EXPECT_EQ(saisis[1]->valeur(), "");
        EXPECT_TRUE(saisis[1]->HasFocus());
        taper(WXK_ESCAPE);
        EXPECT_TRUE(f.IsModal()) << "Escape does not end a start";
        premier<ui::CheckBox>(f)->SetValue(true);
        saisis[1]->mettre(" clé ");
        presser(f, "Se connecter");
    });
    EXPECT_TRUE(ouverture::identifier(nullptr, *base));
    // The ticked box stored the password under a key made of engine and connection parameters. The
    // next dialog still opens, with the login filled in.
    EXPECT_EQ(lire_session_retenue(Connexion{base->moteur(), base->conn_params()}.cle()).mot_de_passe, " clé ");

    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(champs(f)[0]->valeur(), "admin");
        EXPECT_TRUE(champs(f)[1]->HasFocus());
        presser(f, "Annuler");
    });
    EXPECT_FALSE(ouverture::identifier(nullptr, *base));
}

TEST_F(Accueil, un_long_refus_agrandit_la_fenetre) {
    identification::choisir_premier_mot_de_passe(*base, identification::administrateur_sans_mot_de_passe(*base).value(), "x");
    dans_la_modale([&](wxDialog& f) {
        // Closing the base under the open dialog makes the login fail with a text longer than that
        // for a wrong password, and the dialog must grow to show it whole.
        base->close();
        champs(f)[0]->mettre("admin");
        champs(f)[1]->mettre("x");
        presser(f, "Se connecter");
        EXPECT_EQ(textes_coupes(f), std::vector<std::string>());
        presser(f, "Annuler");
    });
    LoginDialog connexion(nullptr, *base);
    connexion.ShowModal();
    EXPECT_FALSE(connexion.get_user());
}

/*
 * Checks the Firebird connection dialog through the Row it returns from get_values, and then the
 * question that sets the folder of the databases. The first two tests compare the values for the
 * embedded and server modes, whether chosen by hand or filled in by the caller. The last one works
 * on a firebird.conf in the test folder, which must change on an explicit yes and not otherwise.
 */
#include "ui/donnees/firebird_connection_dialog.h"

#include "aide_ui/interface.h"
#include "ui/donnees/reglage_dossier_bases.h"

using testing::HasSubstr;

class FenetreFirebird : public TestInterface {
protected:
    // Setting the value of a radio button sends no event in wxWidgets, so the event is built and
    // sent by hand. Without it the dialog would not learn that the mode has changed.
    static void choisir(wxWindow& f, std::string_view libelle) {
        auto* choix = dynamic_cast<ui::RadioButton*>(nommes(f, libelle).at(0));
        choix->SetValue(true);
        wxCommandEvent change(wxEVT_RADIOBUTTON, choix->GetId());
        choix->ProcessWindowEvent(change);
    }
    static constexpr const char* EMBARQUE = "Embarqué — base sur ce poste, aucun serveur à installer";
    static constexpr const char* SERVEUR = "Serveur Firebird — base partagée entre plusieurs postes";
};

TEST_F(FenetreFirebird, chaque_mode_demande_ce_qu_il_lui_faut) {
    FirebirdConnectionDialog f(nullptr, FirebirdConnectionDialog::CREER);
    const std::string ici = (dossier / "data" / "vernalis.vnl").string();
    // The whole Row is compared, so an extra key such as host, port or password in embedded mode
    // would fail too.
    EXPECT_EQ(f.get_values(), (Row{{"mode", "EMBARQUE"}, {"database", ici}, {"user", "SYSDBA"}, {"role", nullptr}}));

    montrer(f);
    choisir(f, SERVEUR);
    EXPECT_EQ(f.get_values().texte("database"), "") << "a path of this station means nothing there";
    EXPECT_EQ(f.get_values().entier("port"), 3050);
    EXPECT_EQ(textes_coupes(f), std::vector<std::string>());
    choisir(f, EMBARQUE);
    // The local path emptied by the server mode has to come back, not stay blank.
    EXPECT_EQ(f.get_values().texte("database"), ici);
    EXPECT_FALSE(f.get_values().contient("password"));
}

TEST_F(FenetreFirebird, ce_que_l_installeur_sait_est_rempli) {
    // Armed before the dialog exists. It runs inside ShowModal below.
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(static_cast<FirebirdConnectionDialog&>(f).get_values().texte("host"), "srv01");
        presser(f, "Se connecter");
        EXPECT_TRUE(f.IsModal()) << "the password is missing";
        // Typed without choosing a field: the focus is already on the password, as the s3 in the
        // final values shows.
        taper('s'), taper('3');
        presser(f, "Se connecter");
    });
    FirebirdConnectionDialog f(nullptr, FirebirdConnectionDialog::OUVRIR,
                               {{"host", "srv01"}, {"port", 3051}, {"database", "vernalis.fdb"}});
    ASSERT_EQ(f.ShowModal(), wxID_OK);
    // What was passed in is kept, such as port 3051 instead of the default 3050, while the user
    // falls back to SYSDBA.
    EXPECT_EQ(f.get_values(), (Row{{"mode", "SERVEUR"},
                                   {"database", "vernalis.fdb"},
                                   {"user", "SYSDBA"},
                                   {"role", nullptr},
                                   {"host", "srv01"},
                                   {"port", 3051},
                                   {"password", "s3"}}));
}

TEST_F(FenetreFirebird, le_dossier_des_bases_ne_change_qu_avec_un_oui) {
    const auto conf = dossier.poser("firebird.conf", "");
    const firebird_dossier_bases::EtatServeur etat{.conf = conf};
    const std::string bases = (dossier / "bases").string();
    // Return alone takes the default button, which must amount to a no: the call gives false and
    // the file stays empty.
    dans_la_modale([&](wxDialog&) { taper(WXK_RETURN); });
    EXPECT_FALSE(regler_dossier_bases(nullptr, bases, etat));
    EXPECT_EQ(dossier.lire("firebird.conf"), "");

    dans_la_modale([&](wxDialog& f) {
        // Saying Oui leads to a second box, so its answer is armed from within the first.
        dans_la_modale([&](wxDialog& suite) { presser(suite, "OK"); });
        presser(f, "Oui");
    });
    EXPECT_TRUE(regler_dossier_bases(nullptr, bases, etat));
    EXPECT_THAT(dossier.lire("firebird.conf"), HasSubstr("DatabaseAccess = Restrict " + bases));
}

/*
 * Plays the user in front of the dialog that resolves a missing or failing database, and of those
 * met when a database file is opened. A script is handed to dans_la_modale before the call that
 * shows the dialog, since that call blocks until the dialog ends; a script that leads to a second
 * dialog registers the next script before it acts. The tests then read the result: a db means a
 * connection, sans_base means going on without one, and neither means the user gave up.
 */
#include "ui/accueil/choix_base.h"

#include "aide/base_de_test.h"
#include "aide/miroir_de_test.h"
#include "aide_ui/interface.h"
#include "config/chemins.h"
#include "migrations/bases.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/fichier_vnl.h"
#include "services/droits/rbac.h"
#include "ui/outils/cartes.h"

#ifdef __WXGTK__
#include <gio/gio.h>
#endif

using testing::HasSubstr;

class ChoixBase : public TestInterface {
protected:
    static std::unique_ptr<DatabaseWorker> base() { return std::make_unique<DatabaseWorker>(Moteur::SQLITE, Row()); }
    // Gives the same empty string for a dialog without a text control and for one whose control is
    // empty, so a test that expects "" accepts both.
    static std::string dit(wxDialog& f) { return premier<ui::TextCtrl>(f) ? premier<ui::TextCtrl>(f)->valeur() : ""; }
};

TEST_F(ChoixBase, une_base_injoignable_se_reessaie_jusqu_a_ce_qu_elle_reponde) {
    int essais = 0;
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(dit(f), "Le serveur est éteint");
        EXPECT_EQ(textes_coupes(f), std::vector<std::string>());
        // Registered before Return is typed: that key calls the attempt, essais becomes 1,
        // ErreurMetier is thrown and its text is what the second dialog shows. Pressing the retry
        // there makes essais 2, and the base is returned.
        dans_la_modale([&](wxDialog& suivante) {
            EXPECT_EQ(dit(suivante), "Toujours éteint");
            presser(suivante, "Réessayer la connexion");
        });
        taper(WXK_RETURN);  // it is the first choice
    });
    const auto issue = choix_base::resoudre_base_indisponible(nullptr, "Le serveur est éteint", [&] {
        if (++essais == 1) throw ErreurMetier("Toujours éteint");
        return base();
    });
    EXPECT_TRUE(issue.db);
}

TEST_F(ChoixBase, qui_arrive_est_accueilli_et_peut_renoncer) {
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(dit(f), "") << "nothing has failed";
        EXPECT_TRUE(nommes(f, "Réessayer la connexion").empty());
        EXPECT_EQ(ui::source(premier<ui::CarteAction>(f)), "Créer une nouvelle base de données");
        presser(f, "Ouvrir le logiciel sans base de données");
    });
    EXPECT_TRUE(choix_base::resoudre_base_indisponible(nullptr, "", base).sans_base);

    // With this file the station is a network client of srv01, so connecting takes the place of
    // creating as the first card.
    dossier.poser("config/installation.ini", "[installation]\ntype = RESEAU\nposte = CLIENT\nhote = srv01\n");
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(ui::source(premier<ui::CarteAction>(f)), "Se connecter à une base existante");
        taper(WXK_ESCAPE);
    });
    const auto issue = choix_base::resoudre_base_indisponible(nullptr, "", base);
    EXPECT_FALSE(issue.db || issue.sans_base);
}

TEST_F(ChoixBase, la_caisse_vend_sur_la_base_que_le_bureau_connait) {
    BaseDeTest societe{Moteur::SQLITE, BaseDeTest::SOCIETE};
    ecrire_db_config({Moteur::SQLITE, societe.params()});
    const std::string nom = fichiers::en_texte(copie_base::fichier(load_db_config()).stem());
    produit::choisir(produit::CALDOR);
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(en_utf8(premier<ui::CarteAction>(f)->GetLabel()), "Ouvrir « " + nom + " »");
        taper(WXK_RETURN);
    });
    const auto issue = choix_base::resoudre_base_indisponible(nullptr, "", base);
    // Put back before the ASSERT, which leaves the test at once when it fails and would let the
    // other product reach whatever runs next.
    produit::choisir(produit::VERNALIS);
    ASSERT_TRUE(issue.db);
    EXPECT_TRUE(issue.a_retenir);
}

TEST_F(ChoixBase, qui_trouve_une_base_plus_recente_se_met_a_jour) {
    // Nothing is published on this mirror, so the update started by Return ends in a second dialog
    // that says no server was reached.
    const MiroirDeTest miroir;
    dans_la_modale([&](wxDialog& f) {
        EXPECT_EQ(ui::source(premier<ui::CarteAction>(f)), "Mettre à jour ce poste");
        EXPECT_TRUE(nommes(f, "Créer une nouvelle base de données").empty()) << "he has a company";
        dans_la_modale([&](wxDialog& suivante) {
            EXPECT_THAT(dit(suivante), HasSubstr("Aucun serveur de mise à jour n'a pu être joint."));
            taper(WXK_ESCAPE);
        });
        taper(WXK_RETURN);
    });
    EXPECT_FALSE(choix_base::resoudre_base_indisponible(nullptr, "Trop récente", base, true).db);
}

TEST_F(ChoixBase, une_sauvegarde_se_remet_en_place_sous_le_nom_de_sa_societe) {
    BaseDeTest societe{Moteur::SQLITE, BaseDeTest::SOCIETE};
    societe->insert("parametres_societe", {{"raison_sociale", "Chez Awa"}});
    const auto sauvegarde = dossier / "Chez_Awa_20270314_093000.db";
    {
        const DroitQuiSuit copier("sauvegarde_base");
        copie_base::copier({Moteur::SQLITE, societe.params()}, sauvegarde);
    }
    // No is played first: it must return null and leave nothing behind, so that Yes can then
    // restore under Chez-Awa.vnl without a numbered suffix.
    for (const int reponse : {wxNO, wxYES}) {
        std::string question;
        dans_la_modale([&](wxDialog& f) {
            question = textes(f);
            f.EndModal(reponse);
        });
        const auto db = choix_base::ouvrir_fichier(nullptr, sauvegarde);
        EXPECT_THAT(question, testing::AllOf(HasSubstr("« Chez Awa »"), HasSubstr("14/03/2027")));
        ASSERT_EQ(db != nullptr, reponse == wxYES);
        if (db) {
            EXPECT_EQ(db->conn_params().texte("database"), user_data_path("data/Chez-Awa.vnl"));
        }
    }
    EXPECT_FALSE(copie_base::est_au_travail(sauvegarde));

    // Under a name of its own it only looks like one.
    const auto renommee = dossier / "vendredi.db";
    std::filesystem::copy_file(sauvegarde, renommee);
    // Cancel opens nothing. Yes restores a copy, named Chez-Awa-2.vnl because the loop above
    // already created Chez-Awa.vnl. No opens vendredi.db where it lies. An empty expected name
    // stands for a null db.
    for (const auto& [reponse, ouverte] : {std::pair(wxCANCEL, ""), {wxYES, "data/Chez-Awa-2.vnl"}, {wxNO, "vendredi.db"}}) {
        dans_la_modale([&, reponse = reponse](wxDialog& f) { f.EndModal(reponse); });
        const auto db = choix_base::ouvrir_fichier(nullptr, renommee);
        EXPECT_EQ(db ? fichiers::en_texte(copie_base::fichier({Moteur::SQLITE, db->conn_params()}).filename()) : "",
                  fichiers::en_texte(std::filesystem::path(ouverte).filename()));
    }
}

TEST_F(ChoixBase, le_mot_de_passe_d_un_serveur_se_demande_jusqu_au_bon) {
    Row params = BaseDeTest::serveur(Moteur::FIREBIRD);
    if (params.empty()) GTEST_SKIP() << "no Firebird server";
    // The random number keeps runs that share a server from creating the same database.
    params.mettre("database", params.texte("dossier") + "/choix" + std::to_string(std::random_device{}()) + ".fdb");
    creer_base({Moteur::FIREBIRD, params});
    const auto raccourci = fichier_vnl::ecrire_raccourci(dossier / "compta", {Moteur::FIREBIRD, params});

    dans_la_modale([&](wxDialog& f) {
        premier<ui::TextCtrl>(f)->mettre("faux");
        dans_la_modale([&](wxDialog& suivante) {
            premier<ui::TextCtrl>(suivante)->mettre(params.texte("password"));
            taper(WXK_RETURN);
        });
        taper(WXK_RETURN);
    });
    EXPECT_TRUE(choix_base::ouvrir_fichier(nullptr, raccourci));
    // No script waits here, so a password dialog would find nobody to answer it.
    EXPECT_TRUE(choix_base::ouvrir_fichier(nullptr, raccourci)) << "it is known now";
    EXPECT_FALSE(std::filesystem::exists(chemin_db_config())) << "a file opened once is not the base of the station";
}

#ifdef __WXGTK__

TEST_F(ChoixBase, qui_arrive_peut_parler_la_langue_de_son_ordinateur) {
    const char* avant = std::getenv("LC_ALL");
    // Copied at once, since setenv may invalidate what getenv returned; avant is later used just
    // to tell an unset variable from an empty one.
    const std::string locale = avant ? avant : "";
    setenv("LC_ALL", "en_GB.UTF-8", 1);
    dans_la_modale([&](wxDialog& f) {
        dans_la_modale([&](wxDialog& suivante) {
            EXPECT_EQ(en_utf8(premier<ui::CarteAction>(suivante)->GetLabel()), "Create a new database");
            EXPECT_TRUE(nommes(suivante, "English").empty()) << "spoken already";
            taper(WXK_ESCAPE);
        });
        presser(f, "English");
    });
    EXPECT_FALSE(choix_base::resoudre_base_indisponible(nullptr, "", base).db);
    avant ? setenv("LC_ALL", locale.c_str(), 1) : unsetenv("LC_ALL");
}

/// What a file dialog asks of each file of the folder that it lists.
TEST_F(ChoixBase, lister_le_dossier_d_une_base_ouverte_lui_laisse_ses_verrous) {
    // Counts the occurrences of the process id in the kernel's lock table. The spaces around it
    // keep 12 from matching inside 123.
    const auto verrous = [] {
        const std::string tous = fichiers::lire("/proc/locks").value(), moi = " " + std::to_string(getpid()) + " ";
        std::size_t n = 0;
        for (auto i = tous.find(moi); i != tous.npos; i = tous.find(moi, i + 1)) ++n;
        return n;
    };
    BaseEcrite db(Moteur::SQLITE, {{"database", (dossier / "societe.vnl").string()}});
    db.execute("CREATE TABLE t (a)");
    db.bloc([&] {
        db.execute("INSERT INTO t VALUES (1)");
        const auto tenus = verrous();
        ASSERT_GT(tenus, 0u);
        for (const auto& fichier : std::filesystem::directory_iterator(dossier / ".")) {
            GFile* f = g_file_new_for_path(fichier.path().c_str());
            // To tell the content type, GIO may open the file and read its start. On POSIX,
            // closing any descriptor of a file drops the record locks the process holds on it, and
            // SQLite relies on those locks, so such a query could silently unlock the open base.
            GFileInfo* info = g_file_query_info(f, "standard::content-type", G_FILE_QUERY_INFO_NONE, nullptr, nullptr);
            g_object_unref(info);
            g_object_unref(f);
        }
        EXPECT_EQ(verrous(), tenus);
    });
}

#endif

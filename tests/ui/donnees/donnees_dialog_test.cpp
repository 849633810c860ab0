/*
 * Exercises the data management windows: the pages of DonneesDialog with their rights, import,
 * restore, purge, automatic backup, interruptible work and the Firebird services panel. The
 * fixture gives each test its own SQLite base, and connecter sets who is signed in before a dialog
 * is built. Modal boxes are answered by callbacks armed ahead of the press that opens them, and
 * these nest when one box leads to another. Results are read from the text on screen, and also
 * from the base, the files or the settings where something must have changed or stayed put.
 */
#include "ui/donnees/donnees_dialog.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "services/donnees/copie_base.h"
#include "services/droits/mots_de_passe.h"
#include "services/postes/presence.h"
#include "ui/accueil/main_frame.h"
#include "ui/donnees/sauvegarde_auto_dialog.h"
#include "ui/donnees/serveur_panel.h"
#include "ui/outils/patienter.h"

#include <atomic>

using testing::IsEmpty;

namespace {

class Donnees : public TestInterface {
protected:
    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    UserPrefs prefs;  // main windows close after their test
};

}  // namespace

TEST_F(Donnees, chaque_tache_a_sa_page_et_son_droit) {
    // Pairs a right with a text found on its page. The same string serves as the right and as the
    // page asked of the dialog.
    for (const auto& [droit, mot] : {std::pair{"import_donnees", "Analyser"},
                                     {"export_donnees", "Table à exporter"},
                                     {"sauvegarde_base", "Les photos, le logo"},
                                     {"restauration_base", "Restaurer…"},
                                     {"donnees_demo", "Insérer le gros volume"},
                                     {"purge_donnees", "Purger les stocks et les factures"},
                                     {"verification_base", "Lancer la vérification"},
                                     {"conversion_base", "Convertir…"}}) {
        connecter("admin");
        DonneesDialog tout(nullptr, *base, nullptr, droit);
        montrer(tout);
        wxWindow& page = *premier<ui::Simplebook>(tout)->GetCurrentPage();
        EXPECT_THAT(textes(page), testing::HasSubstr(mot));
        // No label may be cut off at the size shown. The right is printed on failure, since the
        // loop would not otherwise tell which page it was.
        EXPECT_THAT(textes_coupes(tout), IsEmpty()) << droit;

        // The same page is asked for by someone who may just list articles: the dialog still has a
        // current page, but the text of the task must not be on it.
        connecter("awa", {{"articles", {"LIST"}}});
        DonneesDialog rien(nullptr, *base, nullptr, droit);
        EXPECT_THAT(textes(*premier<ui::Simplebook>(rien)->GetCurrentPage()), testing::Not(testing::HasSubstr(mot)));
    }
}

TEST_F(Donnees, un_import_demande_une_fois_ce_que_valent_ses_points) {
    connecter("admin");
    const auto fichier = dossier / "prix.txt";
    // Both prices have a point followed by three digits, so 25.000 can be read as twenty-five
    // thousand or as twenty-five. The file alone cannot settle it.
    std::ofstream(fichier) << "articles\ncode\tdesignation\tprix_vente_ht\nA\tRiz\t25.000\nB\tSel\t1.500\n";
    // Oui takes the point as a thousands separator, and 25.000 is previewed as 25 000 with a
    // narrow no-break space (U+202F). Non takes it as a decimal point, and gives 25.
    for (const auto& [reponse, apercu] : {std::pair{"Oui", "25\u202F000"}, {"Non", "25"}}) {
        DonneesDialog dialogue(nullptr, *base, nullptr, "import_donnees");
        montrer(dialogue);
        wxWindow& page = *premier<ui::Simplebook>(dialogue)->GetCurrentPage();
        premier<ui::TextCtrl>(page)->mettre(fichier.string());
        dans_la_modale([&](wxDialog& question) {
            // The question quotes a value from the file, so that the user judges on a real case.
            EXPECT_THAT(textes(question), testing::HasSubstr("« 25.000 »"));
            presser(question, reponse);
        });
        presser(page, "Analyser");
        // Row 0, column 2 is the price of article A, the third column of the file.
        EXPECT_EQ(en_utf8(premier<ui::ListCtrl>(page)->GetItemText(0, 2)), apercu);
    }
}

TEST_F(Donnees, la_page_du_serveur_mysql_dit_sa_memoire) {
    for (const Moteur moteur : moteurs_presents()) {
        // The memory figure is looked for on MySQL alone. Where that engine is not among those
        // present, the loop checks nothing.
        if (moteur != Moteur::MYSQL) continue;
        const BaseDeTest serveur(moteur, BaseDeTest::SOCIETE);
        connecter("admin");
        DonneesDialog dialogue(nullptr, *serveur, nullptr, "");
        montrer(dialogue);
        EXPECT_THAT(textes(*premier<ui::Simplebook>(dialogue)->GetCurrentPage()), testing::HasSubstr("Mo en mémoire"));
        EXPECT_THAT(textes_coupes(dialogue), IsEmpty());
    }
}

TEST_F(Donnees, une_sauvegarde_se_restaure_par_la_fenetre) {
    // Gives admin a known password, which is typed further down when the restored base asks who is
    // there. It has to be set before the copy is made, because the copy is what will be signed in
    // to.
    base->update("utilisateurs", {{"mot_de_passe_hash", hash_password("chef")}}, "login = ?", {"admin"});
    connecter("admin");
    const std::string copie = (dossier / "copie.db").string();
    copie_base::copier({Moteur::SQLITE, base.params()}, copie);
    // Written after the copy was taken, so this depot is the marker: if it is still there at the
    // end, nothing was restored.
    base->insert("depots", {{"code", "APRES"}, {"libelle", "Après"}});
    // The main window gets a connection of its own from base.ouvrir(), which lets the connection
    // of the test be closed below.
    auto* fenetre = new MainFrame(
        ouverture::rejoindre(base.ouvrir(), base->fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value()), prefs);
    montrer(*fenetre);
    base->close();  // nobody else may have it open
    dans_la_modale([&](wxDialog& donnees) {
        wxWindow& page = *premier<ui::Simplebook>(donnees)->GetCurrentPage();
        premier<ui::TextCtrl>(page)->mettre(copie);
        // Who else is at work is told before anything is asked.
        Presence autre("autre");
        // A second workstation is played by another Presence, registered through the connection of
        // the window since the one of the test is closed.
        autre.connecter(*fenetre->db(), {.login = "awa", .nom = "Awa Diop"});
        dans_la_modale([](wxDialog& refus) {
            EXPECT_THAT(textes(refus), testing::HasSubstr("Awa Diop"));
            refus.EndModal(wxID_OK);
        });
        presser(page, "Restaurer…");
        // Once Awa has left, the same press gets past the refusal and reaches the confirmation.
        autre.quitter(*fenetre->db());
        dans_la_modale([](wxDialog& question) { presser(question, "Oui"); });
        presser(page, "Restaurer…");
        // The base is free now, and asks who is there.
        dans_la_modale([](wxDialog& identification) {
            // The fields have no name to look up here, so they are taken in child order: 0 is the
            // login, 1 the password.
            std::vector<ui::TextCtrl*> champs;
            for (wxWindow* enfant : identification.GetChildren().front()->GetChildren())
                if (auto* champ = dynamic_cast<ui::TextCtrl*>(enfant)) champs.push_back(champ);
            champs.at(0)->mettre("admin");
            champs.at(1)->mettre("chef");
            // The success box opens during the press on the next line, so its answer has to be
            // ready before it.
            dans_la_modale([](wxDialog& succes) { succes.EndModal(wxID_OK); });
            presser(identification, "Se connecter");
        });
    });
    // Opens the data dialog and blocks until it is closed: the whole callback above runs inside
    // this call.
    fenetre->navigate("restauration_base");
    // The window must have a connection again after the restore. The next line dereferences it,
    // hence the ASSERT.
    ASSERT_NE(fenetre->db(), nullptr);
    EXPECT_THAT(fenetre->db()->fetch_all("SELECT id FROM depots WHERE code = 'APRES'"), IsEmpty());
}

TEST_F(Donnees, rien_ne_se_purge_sous_les_mains_d_un_autre) {
    connecter("admin");
    Presence autre("autre");
    autre.connecter(*base, {.login = "awa", .nom = "Awa Diop"});
    DonneesDialog dialogue(nullptr, *base, nullptr, "purge_donnees");
    montrer(dialogue);
    std::string dit;
    // The text is copied out for a check after the press. If no box came up, dit stays empty and
    // that check fails.
    dans_la_modale([&](wxDialog& refus) { dit = textes(refus), refus.EndModal(wxID_NO); });
    presser(*premier<ui::Simplebook>(dialogue)->GetCurrentPage(), "Purger les stocks et les factures");
    EXPECT_THAT(dit, testing::HasSubstr("Awa Diop"));
}

TEST_F(Donnees, la_sauvegarde_automatique_veut_un_dossier_et_en_fait_une_aussitot) {
    connecter("admin");
    SauvegardeAutoDialog dialogue(nullptr, *base);
    montrer(dialogue);
    EXPECT_THAT(textes_coupes(dialogue), IsEmpty());
    auto* champ = premier<ui::TextCtrl>(dialogue);
    premier<ui::CheckBox>(dialogue)->SetValue(true);
    // A folder that does not exist, with the box ticked: the refusal must name the path.
    champ->mettre("/absent");
    std::string refus;
    dans_la_modale([&](wxDialog& boite) {
        refus = textes(boite);
        boite.EndModal(wxID_OK);
    });
    presser(dialogue, "Enregistrer");
    EXPECT_THAT(refus, testing::HasSubstr("« /absent » n'existe pas"));
    // A refused save must leave the stored settings as they were, not switch the backup on without
    // a usable folder.
    EXPECT_FALSE(sauvegarde_service::lire_reglages().active);

    const auto copies = dossier / "copies";
    // The folder is created before its path is entered, in the same dialog that has just refused
    // the other one.
    std::filesystem::create_directories(copies);
    champ->mettre(copies.string());
    dans_la_modale([](wxDialog& boite) { boite.EndModal(wxID_OK); });
    presser(dialogue, "Sauvegarder maintenant");
    // Copies are looked up by the identifier of this base, and exactly one must be there after one
    // press.
    EXPECT_EQ(sauvegarde_service::sauvegardes(copies, sauvegarde_service::identifier(sauvegarde_service::cible(&*base))).size(),
              1u);
    // Waited for rather than read at once, since the label may be refreshed a little after the
    // press returns.
    attendre([&] { return textes(dialogue).find("Dernière sauvegarde automatique") != std::string::npos; });
}

TEST_F(Donnees, un_long_travail_s_interrompt) {
    // Atomic, so that the work can count on another thread than the one that reads the total.
    std::atomic<int> tours = 0;
    // Pressing the button makes avancer return false, which ends the loop in the work. Without it
    // the loop would go on for ever.
    dans_la_modale([](wxDialog& attente) { presser(attente, "Interrompre"); });
    ui::patienter(
        nullptr, "Travail",
        [&](const ui::Avancement& avancer) {
            while (avancer(50, "…")) ++tours, std::this_thread::sleep_for(std::chrono::milliseconds(5));
        },
        ui::Attente::INTERRUPTIBLE);
    // At least one turn must have been made, which shows that the work had really started before
    // it was interrupted.
    EXPECT_GT(tours, 0);
    // An exception thrown by the work must come out of patienter with its type, so that callers
    // can catch ErreurMetier as if they had run the work themselves.
    EXPECT_THROW(ui::patienter(nullptr, "Travail", [](const auto&) { throw ErreurMetier("non"); }), ErreurMetier);
}

TEST_F(Donnees, les_services_firebird_du_poste_s_arretent_apres_un_oui) {
    if (BaseDeTest::serveur(Moteur::FIREBIRD).empty()) GTEST_SKIP() << "no Firebird server";
    // A manager of services with one of them.
    const auto systemctl = dossier.poser("bin/systemctl",
                                         "#!/bin/sh\ncd \"$(dirname \"$0\")\"\ncase $1 in\n"
                                         "list-units) echo firebird4.0.service ;;\n"
                                         "show) echo ActiveState=$(cat etat) ;;\n"
                                         "stop) echo inactive >etat ;;\nesac\n");
    // The state of the pretend service lives in this file: show prints it as ActiveState=active,
    // and stop overwrites it with inactive. The script first changes to its own folder, so it
    // finds the file wherever it is called from.
    dossier.poser("bin/etat", "active");
    // The file must be executable, or the shell search through PATH would pass over it.
    std::filesystem::permissions(systemctl, std::filesystem::perms::owner_all);
    const std::string chemins = std::getenv("PATH");
    // The folder goes in front, so this systemctl is found before a real one. The rest of PATH
    // stays, as the script needs dirname and cat.
    setenv("PATH", ((dossier / "bin").string() + ":" + chemins).c_str(), 1);

    BaseDeTest firebird(Moteur::FIREBIRD, BaseDeTest::SOCIETE);
    ui::Dialog fenetre(nullptr, "Firebird");
    fenetre.SetClientSize(900, 500);
    auto* panneau = new ServeurPanel(&fenetre, {*firebird, {}});
    panneau->SetSize(fenetre.GetClientSize());
    montrer(fenetre);
    EXPECT_THAT(textes(fenetre), testing::HasSubstr("Mode SERVEUR"));
    panneau->a_l_affichage();
    auto* liste = premier<ui::ListCtrl>(fenetre);
    // Reads the third column of the first row, or an empty string while the list is empty, so it
    // can be polled before the services are listed.
    const auto etat = [&] { return liste->GetItemCount() ? en_utf8(liste->GetItemText(0, 2)) : std::string(); };
    attendre([&] { return etat() == "▶ Démarré"; });
    dans_la_modale([](wxDialog& question) { presser(question, "Non"); });
    presser(fenetre, "Arrêter");
    // After Non the state file is untouched, which shows that stop was not called.
    EXPECT_EQ(dossier.lire("bin/etat"), "active");
    dans_la_modale([](wxDialog& question) { presser(question, "Oui"); });
    presser(fenetre, "Arrêter");
    // Oui runs stop, the file turns to inactive, and the list must follow from ▶ Démarré to ■
    // Arrêté.
    attendre([&] { return etat() == "■ Arrêté"; });
    // The environment belongs to the whole process, so PATH is put back for the tests that run
    // after this one.
    setenv("PATH", chemins.c_str(), 1);
}

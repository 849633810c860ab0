/*
 * Drives the main window through changes of user and of base, and through what reaches an open
 * session: messages, notices about lots and orders to stop. A test opens a window with ouvrir, and
 * registers the answer to a coming login window with identifier or renoncer before the call that
 * opens it. The outcome is read in the window itself, in rbac() for the current user, and in the
 * table postes_connectes for who is present. rbac() and the notices are shared by the whole
 * process, not held by one window.
 */
#include "ui/accueil/changement_base.h"

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "modules/droits_model.h"
#include "modules/modeles.h"
#include "services/donnees/veilleur.h"
#include "services/droits/mots_de_passe.h"
#include "services/droits/rbac.h"
#include "services/parametres/assistant_config.h"
#include "services/postes/presence.h"
#include "services/stock/mouvements_service.h"
#include "ui/accueil/choix_base.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/accueil/taches_demarrage.h"
#include "ui/outils/patienter.h"
#include "ui/outils/toast.h"
#include "ui/postes/arret_distance.h"

#include <wx/weakref.h>
#include <atomic>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// A shop where the administrator and a cashier share a station.
class Poste : public TestInterface {
protected:
    void SetUp() override { remplir(*base); }

    // Takes its base as a parameter, so that a second base can receive the same accounts. It
    // returns void because ASSERT_TRUE leaves by a plain return.
    static void remplir(DatabaseWorker& db) {
        const ActeLibre acte;
        db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("chef")}}, "login = ?", {"admin"});
        BaseModel awa(db, UTILISATEURS, {{"login", "awa"}, {"prenom", "Awa"}, {"nom", "Diop"}});
        ASSERT_TRUE(awa.save());
        db.update("utilisateurs", {{"mot_de_passe_hash", hash_password("caisse")}}, "login = ?", {"awa"});
    }
    static Row compte(DatabaseWorker& db, const std::string& login) {
        return modeles::par_code(db, UTILISATEURS, login)->valeurs();
    }

    MainFrame& ouvrir(const std::string& login) {
        // The window gets its own connection from base.ouvrir(), so it can lose its base while the
        // test goes on querying *base. The frame is not deleted here, as wxWidgets destroys its
        // top-level windows itself.
        auto* fenetre = new MainFrame(ouverture::rejoindre(base.ouvrir(), compte(*base, login)), prefs);
        montrer(*fenetre);
        return *fenetre;
    }
    /// Fills the login window that comes next.
    static void identifier(const std::string& login, const std::string& mot_de_passe) {
        dans_la_modale([=](wxDialog& f) {
            wxWindow* corps = f.GetChildren().front();
            std::vector<ui::TextCtrl*> champs;
            for (wxWindow* enfant : corps->GetChildren())
                if (auto* champ = dynamic_cast<ui::TextCtrl*>(enfant)) champs.push_back(champ);
            // The fields are told apart by their order among the children of the body: the login
            // is the first text field, the password the second.
            champs.at(0)->mettre(login);
            champs.at(1)->mettre(mot_de_passe);
            presser(f, "Se connecter");
        });
    }
    /// All that a window says.
    static std::string ecrits(wxWindow& fenetre) {
        std::string textes;
        // Goes down depth first and ends each label with a line break, so a text sought with
        // HasSubstr must lie within one label. The window's own title is not included.
        for (wxWindow* enfant : fenetre.GetChildren()) textes += en_utf8(enfant->GetLabel()) + "\n" + ecrits(*enfant);
        return textes;
    }
    static std::vector<std::string> avis() {
        std::vector<std::string> textes;
        // Notices are top-level windows, hence this walk; each gives one string, so the length of
        // the result is the number of notices open.
        for (wxWindow* fenetre : wxTopLevelWindows)
            if (dynamic_cast<ui::Toast*>(fenetre)) textes.push_back(ecrits(*fenetre));
        return textes;
    }
    static void renoncer() {
        dans_la_modale([](wxDialog& f) { presser(f, "Annuler"); });
    }
    static std::vector<std::string> presents(DatabaseWorker& db) {
        std::vector<std::string> logins;
        for (const auto& row : db.fetch_all("SELECT utilisateur_login FROM postes_connectes ORDER BY id"))
            logins.push_back(row.texte("utilisateur_login"));
        return logins;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    std::optional<BaseDeTest> seconde;  // it stays as long as a window works on it
    UserPrefs prefs;
};

}  // namespace

TEST_F(Poste, le_caissier_ne_voit_rien_de_l_administrateur) {
    MainFrame& fenetre = ouvrir("admin");
    fenetre.navigate("paie");
    // A weak reference turns null when the window is destroyed, which tells a dashboard built anew
    // for Awa from the administrator's one left in place.
    const wxWeakRef<wxWindow> accueil = fenetre.notebook().get_panel("dashboard");
    renoncer();
    changement_base::changer_session(fenetre);
    EXPECT_EQ(fenetre.notebook().get_current_id(), "paie");

    ui::show_toast(&fenetre, "Le comptable vous écrit");
    identifier("awa", "caisse");
    changement_base::changer_session(fenetre);
    attendre([] { return avis().empty(); });
    EXPECT_EQ(fenetre.notebook().get_panel("paie"), nullptr);
    EXPECT_EQ(fenetre.notebook().get_current_id(), "dashboard");
    EXPECT_FALSE(accueil) << "the administrator's dashboard is gone";
    EXPECT_EQ(en_utf8(fenetre.GetStatusBar()->GetStatusText(2)), "  Awa Diop");
    EXPECT_FALSE(rbac().is_admin());
    EXPECT_THAT(presents(*base), ElementsAre("awa"));
    fenetre.Close();
    // wxWidgets deletes a closed frame only when events run again, so the presence is read after
    // that.
    laisser_faire();
    EXPECT_THAT(presents(*base), IsEmpty());
}

TEST_F(Poste, une_autre_base_ne_prend_la_place_qu_une_fois_son_utilisateur_connu) {
    const BaseDeTest& autre = seconde.emplace(Moteur::SQLITE, BaseDeTest::SOCIETE);
    remplir(*autre);
    const std::string fichier = autre.params().texte("database");
    MainFrame& fenetre = ouvrir("admin");
    fenetre.navigate("paie");
    // The pointer is kept to see that a cancelled login leaves the very same connection in use.
    const DatabaseWorker* avant = fenetre.db();
    renoncer();
    changement_base::ouvrir_fichier(fenetre, fichier);
    EXPECT_EQ(fenetre.db(), avant);
    EXPECT_EQ(fenetre.notebook().get_current_id(), "paie");
    EXPECT_TRUE(rbac().is_admin());
    EXPECT_THAT(presents(*autre), IsEmpty());

    identifier("awa", "caisse");
    changement_base::ouvrir_fichier(fenetre, fichier);
    EXPECT_EQ(fenetre.db()->conn_params().texte("database"), fichier);
    EXPECT_EQ(fenetre.notebook().get_panel("paie"), nullptr);
    EXPECT_THAT(presents(*base), IsEmpty());
    EXPECT_THAT(presents(*autre), ElementsAre("awa"));
    // Awa is the user now and has no right to change base, so this throws; no login answer is
    // registered for it.
    EXPECT_THROW(changement_base::ouvrir_fichier(fenetre, base.params().texte("database")), DroitRefuse);
}

TEST_F(Poste, la_derniere_societe_se_rouvre_de_la_page_vide) {
    choix_base::retenir(nullptr, *base);
    MainFrame& fenetre = ouvrir("admin");
    // Leaves the window without a base, which brings up the empty page with its button for the
    // base recorded by retenir.
    fenetre.liberer_base();
    EXPECT_THAT(ecrits(fenetre), HasSubstr("Ouvrir « base »"));
    identifier("awa", "caisse");
    fenetre.navigate("derniere_base");
    ASSERT_NE(fenetre.db(), nullptr);
    EXPECT_EQ(rbac().current_login(), "awa");
    dans_la_modale([](wxDialog& refus) { refus.EndModal(wxID_OK); });
    fenetre.navigate("fermer_base");
    EXPECT_NE(fenetre.db(), nullptr) << "he has no right to close it";
}

TEST_F(Poste, un_long_travail_sur_la_base_ne_fige_pas_la_fenetre) {
    MainFrame& fenetre = ouvrir("admin");
    const wxString heure = fenetre.GetStatusBar()->GetStatusText(3);
    std::atomic<bool> a_battu = false;
    wxTimer suite;  // comes again once the beat has ended
    // The timer can only fire while the window handles events, so a_battu turns true if the clock
    // in the status bar has moved on during the job. It is atomic because the job reads it as
    // well.
    suite.Bind(wxEVT_TIMER, [&](wxTimerEvent&) { a_battu = fenetre.GetStatusBar()->GetStatusText(3) != heure; });
    suite.Start(20);
    ui::patienter(&fenetre, "Travail", [&](const ui::Avancement&) {
        fenetre.db()->bloc([&] {
            // The job holds the base inside bloc until the clock has moved. The limit of 20
            // seconds makes a frozen window fail the test instead of hanging it.
            const auto fin = std::chrono::steady_clock::now() + std::chrono::seconds(20);
            while (!a_battu && std::chrono::steady_clock::now() < fin) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        });
    });
    EXPECT_TRUE(a_battu);
}

TEST_F(Poste, une_restauration_a_la_base_pour_elle_seule) {
    MainFrame& fenetre = ouvrir("admin");
    // Plays a restoration that fails. While it runs, the window has no base and nobody is listed
    // as present; the exception must come out of remplacer with the same user connected again.
    const auto rater = [&] {
        EXPECT_EQ(fenetre.db(), nullptr);
        EXPECT_THAT(presents(*base), IsEmpty());
        throw ErreurMetier("Sauvegarde illisible");
    };
    EXPECT_THROW(changement_base::remplacer(fenetre, rater), ErreurMetier);
    ASSERT_NE(fenetre.db(), nullptr);
    EXPECT_TRUE(rbac().is_admin());
    EXPECT_THAT(presents(*base), ElementsAre("admin"));

    renoncer();
    // The result is true although the login that follows is cancelled: it tells that the
    // replacement was done, not that a session is open.
    EXPECT_TRUE(changement_base::remplacer(fenetre, [] {}));
    EXPECT_EQ(fenetre.db(), nullptr) << "what was restored may have other users";
    EXPECT_EQ(rbac().current_login(), "");
}

TEST_F(Poste, le_poste_quitte_la_base_quand_la_fenetre_ne_s_ouvre_pas) {
    const auto echouer = [&] {
        // No window takes rejointe over, so the exception destroys it on its way out of the
        // lambda, and that destruction has to withdraw the presence.
        const BaseRejointe rejointe = ouverture::rejoindre(base.ouvrir(), compte(*base, "admin"));
        EXPECT_THAT(presents(*base), ElementsAre("admin"));
        throw std::runtime_error("fenêtre");
    };
    EXPECT_THROW(echouer(), std::runtime_error);
    EXPECT_THAT(presents(*base), IsEmpty());
}

TEST_F(Poste, qui_est_mis_dehors_laisse_a_un_autre_ce_qu_il_tapait) {
    MainFrame& fenetre = ouvrir("awa");
    ui::Dialog saisie(&fenetre, "Saisie");
    std::string motif;
    dans_la_modale([&](wxDialog& ouverte) {
        base->execute("UPDATE utilisateurs SET est_bloque = 1 WHERE login = 'awa'");
        veilleur().commencer(*fenetre.db());  // reads it now, and not in ten seconds
        // Registered inside the handler of saisie because the refusal opens on top of it. The
        // rights are already gone while that box is shown, and the login answer is set before it
        // closes, since the login comes next.
        dans_la_modale([&](wxDialog& refus) {
            motif = textes(refus);
            EXPECT_FALSE(rbac().can("clients", "LIST"));
            identifier("admin", "chef");
            refus.EndModal(wxID_OK);
        });
        attendre([] { return rbac().is_admin(); });
        // The dialog has outlived the change of user, so what was being typed in it stays open for
        // the administrator.
        EXPECT_TRUE(ouverte.IsModal());
        ouverte.EndModal(wxID_OK);
    });
    saisie.ShowModal();
    EXPECT_THAT(motif, HasSubstr("Ce compte est bloqué."));
    attendre([&] { return fenetre.notebook().get_current_title() == "Tableau de bord"; });
    EXPECT_THAT(presents(*base), ElementsAre("admin"));
}

TEST_F(Poste, annonce_d_un_coup_les_messages_de_chacun) {
    const auto ecrire = [&](const char* texte) {
        base->insert("messages_postes", {{"expediteur_login", "awa"},
                                         {"expediteur_nom", "Awa Diop"},
                                         {"destinataire_login", "admin"},
                                         {"texte", texte},
                                         {"collectif", 0},
                                         {"lot_envoi", ""},
                                         {"date_envoi", base->maintenant_serveur()}});
    };
    ecrire("Un");
    ecrire("Il manque\n\nde la monnaie");
    ouvrir("admin");
    attendre([&] { return !avis().empty(); });
    EXPECT_THAT(avis(), ElementsAre(testing::AllOf(HasSubstr("Awa Diop — 2 messages"), HasSubstr("Il manque de la monnaie"))));
    // Left open, these notices would be found again by avis in a later test.
    ui::close_all();
}

TEST_F(Poste, signale_les_lots_a_qui_peut_les_voir) {
    base->insert("articles", {{"code", "LAIT"}, {"designation", "Lait"}, {"gere_lots", 1}});
    // Lots A and B expired one and two days ago and C expires in five days: hence 2 expired and 1
    // close to its date.
    for (const auto& [lot, jours] : {std::pair{"A", -1}, {"B", -2}, {"C", 5}})
        mouvements_service::creer_entree(*base,
                                         {"LAIT", "DEPOT-PRINCIPAL", 3, 50, lot, Date::aujourdhui().plus_jours(jours).texte()});
    assistant_config::ne_plus_proposer(*base);  // the wizard's invitation would wait for an answer
    MainFrame& fenetre = ouvrir("admin");
    taches_demarrage::programmer(fenetre);
    const auto les_deux =
        testing::AllOf(HasSubstr("1 lot proche de la péremption."), HasSubstr("2 lots périmés encore en stock."));
    // ElementsAre with a single matcher accepts exactly one notice, which must hold both lines;
    // two separate notices would not match.
    attendre([&] { return testing::Matches(ElementsAre(les_deux))(avis()); });  // a line each, in one notice
    ui::close_all();
}

TEST_F(Poste, un_ordre_d_arret_compte_et_agit_une_fois) {
    int arrets = 0;
    // The delay shown is bounded: 5 s is raised to 0:10, 2000 s (33:20) is cut to 15:00, and an
    // empty delay counts as one minute.
    const struct {
        Row commande;
        const char* reste;
    } cas[] = {{{{"action", "ARRETER"}, {"delai_s", 5}}, "Fermeture dans 0:10"},
               {{{"action", "REDEMARRER"}, {"delai_s", 2000}, {"message", "Sauvegarde"}}, "Redémarrage dans 15:00"},
               {{{"action", "REDEMARRER"}, {"delai_s", Value()}}, "Redémarrage dans 1:00"}};
    for (const auto& [commande, reste] : cas) {
        auto* fenetre = new ArretDistanceDialog(nullptr, commande, [&] { ++arrets; });
        montrer(*fenetre);
        EXPECT_THAT(ecrits(*fenetre), testing::AllOf(HasSubstr(reste), HasSubstr("Un administrateur demande")));
        EXPECT_EQ(textes_coupes(*fenetre), std::vector<std::string>());
        const char* bouton = commande.texte("action") == "ARRETER" ? "Fermer maintenant" : "Redémarrer maintenant";
        presser(*fenetre, bouton);
        // The second press must do nothing: three orders with two presses each have to give 3 in
        // arrets, not 6.
        presser(*fenetre, bouton);
        fenetre->Destroy();
    }
    EXPECT_EQ(arrets, 3);

    auto* ordre = new CommandePosteDialog(nullptr, commandes::REDEMARRER, "CAISSE-1", "Awa Diop");
    montrer(*ordre);
    EXPECT_EQ(ordre->delai(), std::chrono::minutes(1));
    EXPECT_EQ(textes_coupes(*ordre), std::vector<std::string>());
    ordre->Destroy();
}

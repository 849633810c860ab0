// Nilo beside the screens: asked, refused, moved about, and closed at any moment.

#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "config/user_prefs.h"
#include "modules/modeles.h"
#include "services/rapports/indicateurs_periodes.h"
#include "ui/accueil/content_notebook.h"
#include "ui/accueil/main_frame.h"
#include "ui/assistant/assistant_panel.h"
#include "ui/assistant/contexte_ecran.h"
#include "ui/assistant/hote_assistant.h"
#include "ui/assistant/tableau_reponse.h"
#include "ui/documents/piece_dialog.h"
#include "ui/outils/ecran.h"
#include "ui/outils/onglets.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/virtual_list_ctrl.h"
#include "ui/tiers/fiche_tiers.h"
#include "utils/affichage.h"

using assistant::Ecran;
using testing::HasSubstr, testing::Not;

namespace {

// Two clients with one invoice each, 1000 and 250000, both of today. Their sum, 251000, is the
// figure that the answers below are searched for, and its absence shows that a conversation was
// emptied or an answer withheld.
class Nilo : public TestInterface {
protected:
    Nilo() {
        const ActeLibre acte;
        for (const char* code : {"AWA", "BINTA"}) {
            BaseModel client(*base, CLIENTS, {{"code", code}, {"raison_sociale", std::string("Boutique ") + code}});
            EXPECT_TRUE(client.save());
        }
        facturer("AWA", "F1", 1000);
        facturer("BINTA", "F2", 250000);
    }
    // Writes only the header of an invoice, without lines. The same amount serves as net, gross
    // and remainder, so the invoice bears no tax and is wholly unpaid: what a client owes equals
    // what he bought.
    void facturer(const char* client, const char* numero, double ttc) {
        base->insert("entetes_documents", {{"numero", numero},
                                           {"type_document", "FACTURE_VENTE"},
                                           {"sens", "VENTE"},
                                           {"statut", "VALIDE"},
                                           {"date_document", aujourdhui()},
                                           {"tiers_type", "CLIENT"},
                                           {"tiers_id", modeles::par_code(*base, CLIENTS, client)->cle()},
                                           {"tiers_nom", client},
                                           {"total_net_ht", ttc},
                                           {"total_ttc", ttc},
                                           {"montant_restant", ttc}});
    }
    // The window is created with new and never deleted here, since wxWidgets destroys its own
    // top-level windows. The panel is shown at once, because the tests talk to it straight away.
    MainFrame& ouvrir() {
        auto* fenetre = new MainFrame(BaseRejointe(base.ouvrir().release()), prefs);
        montrer(*fenetre);
        fenetre->assistant().afficher(true);
        laisser_faire();
        return *fenetre;
    }
    /// All that was said, with ordinary blanks.
    static std::string dit(const MainFrame& fenetre) {
        auto& conversation = const_cast<Conversation&>(fenetre.assistant().panneau()->conversation());
        // Amounts are displayed with narrow or no-break spaces; once these are replaced, an
        // expectation can be typed plainly, as "250 000".
        return remplacer(remplacer(en_utf8(conversation.ToText()), affichage::FINE, " "), affichage::INSECABLE, " ");
    }
    // Returns what the conversation gained, the question included, by cutting off the length it
    // had before. This holds as long as the text only grows; an empty result means that not even
    // the question was written down.
    static std::string repond(MainFrame& fenetre, const std::string& question) {
        const std::string avant = dit(fenetre);
        fenetre.assistant().panneau()->demander(question);
        laisser_faire();
        return dit(fenetre).substr(avant.size());
    }
    // The table of an answer is a top-level window of its own, so it is looked for among these and
    // not inside the main window. Hidden ones are passed over; null means that none is on screen.
    static TableauReponse* tableau() {
        for (wxWindow* fenetre : wxTopLevelWindows)
            if (auto* trouve = dynamic_cast<TableauReponse*>(fenetre); trouve && trouve->IsShown()) return trouve;
        return nullptr;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    UserPrefs prefs;
};

}  // namespace

TEST_F(Nilo, repond_par_une_phrase_et_ouvre_les_listes_a_cote) {
    MainFrame& fenetre = ouvrir();
    const std::string jour = aujourdhui();
    // Checks the service behind the answer first, over the first of the month up to today: the
    // first 8 characters of a YYYY-MM-DD date keep "YYYY-MM-", and "01" completes it. If this
    // fails, the wording of the answer is not at stake.
    ASSERT_EQ(indicateurs::totaux_periode(*base, {jour.substr(0, 8) + "01", jour}).ventes, 251000);
    EXPECT_THAT(repond(fenetre, "CA ce mois"), HasSubstr("251 000"));
    EXPECT_EQ(tableau(), nullptr);
    presser(*fenetre.assistant().panneau(), "Réponse utile");
    EXPECT_EQ(base->fetch_scalar("SELECT retour FROM assistant_historique").entier(), 1);
    // A question without a subject: it takes up the turnover just asked and changes only the
    // period. Both invoices are of today, hence zero.
    EXPECT_THAT(repond(fenetre, "et le mois dernier"), HasSubstr("0 FCFA TTC."));

    fenetre.assistant().demander();
    laisser_faire();
    EXPECT_THAT(repond(fenetre, "mes meilleurs clients cette année"), HasSubstr("1. Boutique BINTA — 250 000 FCFA"));
    ASSERT_NE(tableau(), nullptr);
    EXPECT_EQ(premier<TbListCtrl>(*tableau())->GetItemCount(), 3);  // and their total
    EXPECT_TRUE(fenetre.IsEnabled());
    EXPECT_TRUE(fenetre.assistant().panneau()->IsDescendant(wxWindow::FindFocus())) << "the next question is typed at once";
    taper(WXK_ESCAPE);
    attendre([] { return !tableau(); });
    EXPECT_TRUE(fenetre.assistant().panneau()->IsDescendant(wxWindow::FindFocus()));
    // Opened again so that releasing the base has a table to close.
    repond(fenetre, "mes meilleurs clients cette année");
    ASSERT_NE(tableau(), nullptr);

    // Another base, or none: its figures go.
    fenetre.liberer_base();
    laisser_faire();
    EXPECT_EQ(tableau(), nullptr);
    EXPECT_THAT(dit(fenetre), Not(HasSubstr("251 000")));
}

TEST_F(Nilo, ouvre_le_rapport_qui_a_la_reponse) {
    MainFrame& fenetre = ouvrir();
    EXPECT_THAT(repond(fenetre, "les impôts du mois"), HasSubstr("Rapports Finances ▸ Récap. TVA"));
    // Searched inside the scrolling zone, so that the button found is one in the conversation and
    // not one around the input.
    auto* bouton = premier<ui::Button>(*premier<ecran::ZoneDefilante>(*fenetre.assistant().panneau()));
    wxCommandEvent clic(wxEVT_BUTTON, bouton->GetId());
    bouton->ProcessWindowEvent(clic);
    attendre([&] { return fenetre.notebook().get_current_id() == "rapports_finances"; });
    // Tabs count from 0: this is the second one.
    EXPECT_EQ(premier<ui::TabBar>(*fenetre.notebook().get_current_panel())->GetSelection(), 1);
}

TEST_F(Nilo, ne_repond_qu_a_qui_en_a_le_droit) {
    // The rights are set before the window is built, which is why the refusal already stands in
    // the first text read.
    connecter("moussa", {{"clients", {"LIST"}}});
    MainFrame& fenetre = ouvrir();
    EXPECT_THAT(dit(fenetre), HasSubstr("Demandez ce droit à votre administrateur."));
    EXPECT_FALSE(nommes(*fenetre.assistant().panneau(), "Envoyer").at(0)->IsEnabled());
    EXPECT_EQ(repond(fenetre, "CA ce mois"), "");

    // He gets it, and begins; another user never reads what he asked.
    connecter("moussa", {{"clients", {"LIST"}}, {"assistant", {"LIST"}}});
    fenetre.refresh_modules();
    EXPECT_THAT(dit(fenetre), HasSubstr("Bonjour, je suis Nilo"));
    // The right to ask gives no right to the figures: he may talk to the assistant, yet the
    // turnover stays closed to him.
    EXPECT_THAT(repond(fenetre, "CA ce mois"), HasSubstr("Vous n'avez pas les droits nécessaires"));
    connecter("admin");
    fenetre.accueillir_utilisateur();
    // Questions are written down after "Vous :", so its absence shows that nothing asked by the
    // previous user is left.
    EXPECT_THAT(dit(fenetre), Not(HasSubstr("Vous :")));
    EXPECT_THAT(repond(fenetre, "CA ce mois"), HasSubstr("251 000"));
}

TEST_F(Nilo, garde_la_conversation_ou_qu_il_soit) {
    MainFrame& fenetre = ouvrir();
    HoteAssistant& nilo = fenetre.assistant();
    AssistantPanel* panneau = nilo.panneau();
    EXPECT_EQ(wxGetTopLevelParent(panneau), &fenetre);
    repond(fenetre, "CA ce mois");
    // The panel starts docked, so three moves make it floating, docked, then floating again. The
    // values are the state expected after each move, and the last one matters: the steps after the
    // loop need a floating panel.
    for (const bool flottant : {true, false, true}) {
        nilo.changer_de_place();
        laisser_faire();
        // The same object must survive the move; a panel built anew would have lost its
        // conversation.
        EXPECT_EQ(nilo.panneau(), panneau);
        EXPECT_EQ(wxGetTopLevelParent(panneau) != &fenetre, flottant);
        EXPECT_TRUE(panneau->IsShownOnScreen());
        EXPECT_THAT(dit(fenetre), HasSubstr("251 000"));
        EXPECT_EQ(*load_assistant_prefs().mode, flottant ? ASSISTANT_FLOTTANT : ASSISTANT_ANCRE);
    }
    // A full-screen window takes it along, and gives it back.
    auto* caisse = new ui::Frame(&fenetre, "Caisse");
    caisse->Show();
    nilo.suivre(caisse);
    EXPECT_EQ(wxGetTopLevelParent(panneau)->GetParent(), caisse);
    // Has to come before Destroy: wxWidgets destroys child windows with their parent, and the
    // panel would go with the till.
    nilo.liberer();
    caisse->Destroy();
    laisser_faire();
    EXPECT_TRUE(panneau->IsShownOnScreen());

    // Its own closing box hides it; it comes back with all that was said.
    wxGetTopLevelParent(panneau)->Close();
    laisser_faire();
    EXPECT_FALSE(nilo.visible());
    EXPECT_FALSE(*load_assistant_prefs().visible);
    nilo.demander();
    laisser_faire();
    // Another question without a subject, which can be answered only if the thread of the
    // conversation outlived the hiding.
    EXPECT_THAT(repond(fenetre, "et cette année"), HasSubstr("251 000"));
}

TEST_F(Nilo, laisse_voir_les_totaux_et_les_boutons) {
    MainFrame& fenetre = ouvrir();
    fenetre.assistant().changer_de_place();
    laisser_faire();
    wxWindow* nilo = wxGetTopLevelParent(fenetre.assistant().panneau());
    // Kept before the invoice opens, to tell afterwards whether the assistant went back to its
    // place.
    const wxRect chez_lui = nilo->GetScreenRect();
    dans_la_modale([&](wxDialog& facture) {
        for (const char* bouton : {"✓  Valider", "Payer", "Fermer"})
            EXPECT_FALSE(nommes(facture, bouton).at(0)->GetScreenRect().Intersects(nilo->GetScreenRect())) << bouton;
        nilo->Move(nilo->GetPosition() - wxPoint(1, 16));  // as slow window managers tell it, without its frame
        laisser_faire();
        facture.EndModal(wxID_CANCEL);
    });
    ouvrir_piece(&fenetre, *fenetre.db(), "FACTURE_VENTE", "F1");
    // Returning may take several turns of the event loop, so the position is polled. The 22 pixels
    // allowed on each axis cover the shift of 1 and 16 made above.
    attendre([&] {
        const wxPoint ecart = nilo->GetScreenPosition() - chez_lui.GetPosition();
        return std::abs(ecart.x) <= 22 && std::abs(ecart.y) <= 22;  // this one may be slow as well
    });
}

TEST_F(Nilo, sait_quelle_fiche_est_ouverte) {
    MainFrame& fenetre = ouvrir();
    fenetre.navigate("clients");
    laisser_faire();
    wxWindow* liste = fenetre.notebook().get_current_panel();
    EXPECT_EQ(contexte_ecran::lire({liste}).rubrique, "clients");
    EXPECT_EQ(contexte_ecran::lire({liste}).fiche, Ecran::AUCUNE);
    // No record is open, so "il" points to nobody and the debt of BINTA must not come out.
    EXPECT_THAT(repond(fenetre, "combien il me doit"), Not(HasSubstr("250 000")));

    // Runs the action while the record is on screen, then cancels it. An empty key opens the form
    // for a new client.
    const auto ouvrir_fiche = [&](const Value& cle, const std::function<void()>& action) {
        dans_la_modale([&](wxDialog& fiche) {
            action();
            fiche.EndModal(wxID_CANCEL);
        });
        FicheClient(&fenetre, *fenetre.db(), cle).montrer();
    };
    ouvrir_fiche(modeles::par_code(*base, CLIENTS, "BINTA")->cle(), [&] {
        // Only the list is passed in, yet the record opened over it is found. Its key is the
        // client's code, not the database id with which the form was opened.
        const Ecran ecran = contexte_ecran::lire({liste});
        EXPECT_EQ(ecran.rubrique, "clients") << "that of the list under it";
        EXPECT_EQ(ecran.cle, "BINTA");
        EXPECT_THAT(repond(fenetre, "combien il me doit"), HasSubstr("Doit 250 000"));
    });
    ouvrir_fiche({}, [&] { EXPECT_EQ(contexte_ecran::lire({liste}).fiche, Ecran::AUCUNE) << "a client who is no one yet"; });
}

TEST_F(Nilo, une_fenetre_qui_se_ferme_n_attend_pas_sa_reponse) {
    // A static member, shared with the tests that run after this one; exchange keeps the old value
    // so that it can be put back at the end.
    const auto patience = std::exchange(ui::Lecture::patience, std::chrono::milliseconds(0));
    MainFrame& fenetre = ouvrir();
    AssistantPanel& panneau = *fenetre.assistant().panneau();
    panneau.demander("CA ce mois");
    panneau.demander("mes dépenses ce mois");
    attendre([&] { return dit(fenetre).find("Nilo : Dépenses") != std::string::npos; });
    // The first answer may have come before the second question; after it, it is no answer any more.
    EXPECT_THAT(dit(fenetre).substr(dit(fenetre).find("mes dépenses")), Not(HasSubstr("251 000")));
    panneau.demander("CA ce mois");
    // Closed right after a question. Nothing is expected afterwards: the test passes if the event
    // loop can run on without the window.
    fenetre.Close(true);
    laisser_faire();
    ui::Lecture::patience = patience;
}

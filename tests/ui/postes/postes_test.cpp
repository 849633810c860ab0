/*
 * Covers what stations say to each other through one shared base: messages between two people, and
 * the order an administrator gives another station to stop. In the message test, connecter changes
 * who is at the keyboard, so the same process writes as one person and reads as the other. In the
 * stop test, extra Presence objects play the other machines, each with its own session. The
 * screens reread the base through recharger, which the tests call after a change made behind their
 * back.
 */
#include "aide/base_de_test.h"
#include "aide_ui/interface.h"
#include "services/droits/rbac.h"
#include "services/postes/messages.h"
#include "services/postes/presence.h"
#include "ui/postes/messagerie_panel.h"
#include "ui/postes/postes_connectes_panel.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Postes : public TestInterface {
protected:
    Postes() {
        for (const char* login : {"awa", "moussa"}) base->insert("utilisateurs", {{"login", login}, {"nom", login}});
    }
    // A station registered by the test has to leave while the base is still there, and this body
    // runs before the members are destroyed.
    ~Postes() override {
        if (presence().connecte()) presence().quitter(*base);
    }

    template <class Ecran>
    Ecran& ouvrir() {
        auto* fenetre = new ui::Frame(nullptr, "Postes");
        auto* ecran = new Ecran(fenetre, *base);
        fenetre->SetSize(900, 500);
        montrer(*fenetre);
        laisser_faire();
        return *ecran;
    }
    // The thread is the first text control of the panel, ahead of the one people type in.
    std::string fil(MessageriePanel& ecran) { return premier<ui::TextCtrl>(ecran)->valeur(); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
};

}  // namespace

TEST_F(Postes, deux_personnes_s_ecrivent) {
    connecter("awa", {});
    messages::envoyer(*base, "moussa", "Il manque des pièces.");
    connecter("moussa", {});
    auto& ecran = ouvrir<MessageriePanel>();
    wxWindow* fenetre = ecran.GetParent();
    ecran.ouvrir_conversation("awa");
    EXPECT_THAT(fil(ecran), HasSubstr("Il manque des pièces."));
    // Opening the conversation in a visible window is what marks its messages as read.
    EXPECT_TRUE(messages::non_lus(*base).empty());

    // What comes while nobody looks stays unread.
    fenetre->Hide();
    attendre([&] { return !static_cast<ui::Frame*>(fenetre)->IsActive(); });  // else it seems active as soon as it is back
    connecter("awa", {});
    messages::envoyer(*base, "moussa", "C'est réglé.");
    connecter("moussa", {});
    ecran.recharger();
    // The hidden panel has reloaded the thread, yet the message still counts as unread.
    EXPECT_EQ(messages::non_lus(*base).size(), 1);
    montrer(*static_cast<ui::Frame*>(fenetre));

    ecran.ouvrir_conversation("awa");
    // Types "o", then Shift+Enter, which breaks the line instead of sending; the plain Enter
    // further down sends "o\nk" as one message.
    for (const int touche : {int('O'), int(WXK_RETURN)}) taper(touche, touche == WXK_RETURN ? wxMOD_SHIFT : 0);
    taper('K');
    taper(WXK_RETURN);
    taper(WXK_RETURN);  // nothing left to send
    const auto echanges = messages::conversation(*base, "awa");
    // Two messages from awa and one reply: the second Enter, on an emptied field, added nothing.
    ASSERT_EQ(echanges.size(), 3);
    EXPECT_EQ(echanges.back().texte("texte"), "o\nk");
    EXPECT_THAT(fil(ecran), HasSubstr("Vous\no\nk"));
}

TEST_F(Postes, un_administrateur_arrete_un_autre_poste) {
    presence().connecter(*base, {"admin"});
    Presence caisse;
    caisse.connecter(*base, {.login = "awa", .nom = "Awa Diop", .version = "1.0.0", .poste = "CAISSE-1"});
    Presence telephone;
    telephone.connecter(*base, {.login = "moussa", .version = "mobile android", .poste = "ZZZ"});
    auto& ecran = ouvrir<PostesConnectesPanel>();
    auto* liste = premier<TbListCtrl>(ecran);
    ASSERT_EQ(liste->GetItemCount(), 3);
    EXPECT_FALSE(nommes(ecran, "Arrêter...").front()->IsEnabled());
    const auto choisir = [&](const char* utilisateur) {
        // Moves the selection down the rows and stops on the one whose column 1 matches, which
        // leaves it selected for the caller.
        for (int i = 0; i < 3; ++i) {
            liste->set_selected_row(i);
            if (liste->get_selected_text(1) == utilisateur) return;
        }
        FAIL() << utilisateur;
    };
    // Neither one's own station nor a phone can be told to stop, so the button wakes for the till
    // alone.
    for (const auto& [qui, ordonnable] : {std::pair{"admin", false}, {"moussa", false}, {"Awa Diop (awa)", true}}) {
        choisir(qui);
        laisser_faire();
        EXPECT_EQ(nommes(ecran, "Arrêter...").front()->IsEnabled(), ordonnable) << qui;
    }

    // The selection follows its station when another one leaves.
    telephone.quitter(*base);
    ecran.recharger();
    EXPECT_EQ(liste->get_selected_text(1), "Awa Diop (awa)");
    dans_la_modale([&](wxDialog& ordre) {
        premier<ui::TextCtrl>(ordre)->mettre("Sauvegarde");
        presser(ordre, "Arrêter");
    });
    presser(ecran, "Arrêter...");
    const auto ordres = commandes::en_cours(*base);
    // The order waits in the base under the session of the targeted station, with the typed text
    // as its message.
    ASSERT_EQ(ordres.count(caisse.session_id()), 1);
    EXPECT_EQ(ordres.at(caisse.session_id()).texte("message"), "Sauvegarde");
}

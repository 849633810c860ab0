/*
 * Checks how notices behave around a real frame on screen: where they stack, how long they stay,
 * and how they make way for modal dialogs. The tests hold notices by weak reference, because a
 * notice destroys itself some time after it closes and the reference then turns null. Since fading
 * and moving take event-loop time, results are mostly polled with attendre. Code for a modal
 * dialog is handed to dans_la_modale before the call that opens the dialog.
 */
#include "ui/outils/toast.h"
#include "aide_ui/interface.h"
#include "base/textes.h"
#include "ui/outils/textes_wx.h"

#include <wx/uiaction.h>

namespace {

class Notifications : public TestInterface {
protected:
    void SetUp() override {
        fenetre = new ui::Frame(nullptr, "Notifications");
        fenetre->SetSize(100, 100, 800, 500);
        montrer(*fenetre);
        // The tests compare screen rectangles, so the requested width must be in force before a
        // notice is placed.
        attendre([&] { return fenetre->GetSize().x == 800; });
    }
    ui::Frame* fenetre;
};

}  // namespace

TEST_F(Notifications, s_empilent_dans_le_coin_et_se_resserrent) {
    const wxWeakRef<wxWindow> premiere = ui::show_toast(fenetre, "Une"), deuxieme = ui::show_toast(fenetre, "Deux"),
                              derniere = ui::show_toast(fenetre, "Trois");
    const wxRect coin = derniere->GetScreenRect();
    EXPECT_TRUE(fenetre->GetScreenRect().Contains(coin));
    // The newest notice takes the corner and pushes the older ones up.
    EXPECT_LT(premiere->GetScreenRect().GetBottom(), deuxieme->GetScreenRect().y);
    EXPECT_LT(deuxieme->GetScreenRect().GetBottom(), coin.y);

    // Noted before close(), since this is the slot the first notice must drop into.
    const int place = deuxieme->GetScreenRect().y;
    static_cast<ui::Toast*>(deuxieme.get())->close();
    EXPECT_EQ(premiere->GetScreenRect().y, place);  // at once, while the other fades
    EXPECT_TRUE(deuxieme);
    ui::close_all();
    attendre([&] { return !premiere && !deuxieme && !derniere; });
}

TEST_F(Notifications, d_un_sujet_tiennent_en_une_fenetre) {
    int ouvertes = 0;
    const auto dire = [&](const char* texte) {
        return ui::show_toast(fenetre, texte, {.action = "Voir", .sur_action = [&] { ++ouvertes; }, .sujet = "du jour"});
    };
    const wxWeakRef<wxWindow> avis = dire("45 lots");
    // Same sujet, same window: the second call gives back the first notice with a line added.
    EXPECT_EQ(dire("59 lots"), avis.get());
    EXPECT_THAT(textes_coupes(*avis), testing::IsEmpty());
    // One link per line. The first click must leave the window open for the second, and only after
    // both does it go.
    for (wxWindow* lien : nommes(*avis, "Voir")) {
        EXPECT_TRUE(avis) << "the other line is still to be read";
        wxCommandEvent clic(wxEVT_BUTTON, lien->GetId());
        lien->ProcessWindowEvent(clic);
    }
    attendre([&] { return !avis && ouvertes == 2; });
}

TEST_F(Notifications, attendent_sous_la_souris_et_partent_seules) {
    const wxWeakRef<wxWindow> lue = ui::show_toast(fenetre, "Lue", {.duree_ms = 10}),
                              seule = ui::show_toast(fenetre, "Seule", {.duree_ms = 10});
    attendre([&] {
        // The pointer is placed again on each pass, because the upper notice may move when the
        // lower one leaves.
        wxUIActionSimulator().MouseMove(lue->GetScreenRect().GetTopLeft() + wxPoint(100, 10));
        return !seule;
    });
    // Its 10 ms are long over; only the pointer keeps it open.
    EXPECT_TRUE(lue);
}

TEST_F(Notifications, urgentes_repondent_au_dessus_d_une_modale_sans_couvrir_ses_boutons) {
    ui::Dialog question(fenetre, "Question");
    auto* ok = new ui::Button(&question, "Valider", {.id = wxID_OK});
    question.composer(nullptr, new ui::Panel(&question), {ok});
    // The dialog covers the frame exactly, so a notice left in the usual corner could fall on the
    // button.
    question.SetSize(fenetre->GetRect());
    bool agi = false;
    dans_la_modale([&](wxDialog&) {
        const ui::Toast* ordinaire = ui::show_toast(fenetre, "3 lots");
        ui::Toast* toast = ui::show_toast(fenetre, "Serveur muet",
                                          {.action = "Voir les lots", .sur_action = [&] { agi = true; }, .urgent = true});
        laisser_faire();
        // An ordinary notice stays hidden while the dialog is modal; only the urgent one shows.
        EXPECT_FALSE(ordinaire->IsShown());
        EXPECT_FALSE(toast->GetScreenRect().Intersects(ok->GetScreenRect()));
        cliquer(*nommes(*toast, "Voir les lots").at(0));
        attendre([&] { return agi; });
        question.EndModal(wxID_OK);
    });
    question.ShowModal();
}

TEST_F(Notifications, un_message_se_lit_en_entier_sous_une_urgence) {
    // Ten minutes, so that the notice cannot expire during the test and make the wait below
    // succeed for the wrong reason.
    const ui::Toast* toast = ui::show_toast(fenetre, "Serveur muet", {.duree_ms = 600'000, .urgent = true});
    dans_la_modale([&](wxDialog& message) {
        const wxRect place = fenetre->GetScreenRect();
        // Puts the message box in the frame's bottom right corner, where the notice stands, so
        // that the notice has to move away.
        message.Move(place.GetRight() - message.GetSize().x, place.GetBottom() - message.GetSize().y);
        attendre([&] { return !toast->GetScreenRect().Intersects(message.GetScreenRect()); });
        message.EndModal(wxID_OK);
    });
    ui::messageBox("Il manque trois lots.", "Lots");
}

TEST_F(Notifications, leur_lien_agit_et_les_ferme) {
    wxWeakRef<wxWindow> toast;
    // Captured by copy below. A hundred characters outgrow a string's inline buffer, so the copy
    // lives on the heap and would be lost if the closure died with its notice.
    const std::string lots(100, 'L');
    std::string vus;
    toast = ui::show_toast(fenetre, "3 lots", {.action = "Voir les lots", .sur_action = [&, lots] {
                                                   // The notice goes while the action has a dialog open.
                                                   dans_la_modale([&](wxDialog& boite) {
                                                       attendre([&] { return !toast; });
                                                       boite.EndModal(wxID_OK);
                                                   });
                                                   ui::messageBox("Trois lots", "Lots");
                                                   // Reads the captured copy after the notice is gone:
                                                   // the running action must outlive its window.
                                                   vus += lots;
                                               }});
    laisser_faire();
    cliquer(*nommes(*toast, "Voir les lots").at(0));
    attendre([&] { return !vus.empty(); });
    EXPECT_EQ(vus, lots);
}

TEST_F(Notifications, montrent_leurs_derniers_mots_apres_un_long_chemin) {
    ui::Toast* toast =
        ui::show_toast(fenetre,
                       "Le dossier « /media/gestion/CLE_SANDISK_64_GO_BLEUE/sauvegardes_librairie_nzamba/2027 » est "
                       "introuvable (disque ou clé non branché ?).");
    laisser_faire();
    // Measures each line as displayed: its text must leave at least 60 DIP of the notice's width
    // free, or the end of the path would be cut.
    for (const std::string& ligne : decouper(textes(*toast), "\n"))
        EXPECT_LT(toast->GetTextExtent(en_wx(ligne)).x, toast->GetSize().x - toast->FromDIP(60)) << ligne;
    EXPECT_THAT(textes_coupes(*toast), testing::IsEmpty());
}

/*
 * Checks that dialogs stay within the usable screen area and that the keyboard follows what the
 * eye sees. composer() receives the header, the body and the buttons; a body that is too tall ends
 * up in a scrolling zone, a row that is too wide is stacked, and a dialog that fits is left alone.
 * The tests vary the number of fields or buttons to reach each case, then look at geometry,
 * parents and focus.
 */
#include "ui/outils/ecran.h"
#include "aide_ui/interface.h"
#include "ui/outils/widgets.h"

#include <wx/uiaction.h>

namespace {

class Bornage : public TestInterface {
protected:
    // The tests ask for 80 lines to exceed the screen's height and for 2 or 3 to fit.
    static ui::Panel* formulaire(wxWindow* parent, int lignes) {
        auto* corps = new ui::Panel(parent);
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        for (int i = 0; i < lignes; ++i) sizer->Add(new ui::TextCtrl(corps), 0, wxEXPAND | wxBOTTOM, ui::ECART);
        corps->SetSizer(sizer);
        return corps;
    }
};

}  // namespace

TEST_F(Bornage, un_dialogue_trop_haut_defile_entre_sa_tete_et_son_pied) {
    auto* dialogue = new ui::Dialog(nullptr, "Haut");
    auto* entete = new ui::Entete(dialogue, "Haut");
    auto* bouton = new ui::Button(dialogue, "OK", {.id = wxID_OK});
    auto* corps = formulaire(dialogue, 80);
    dialogue->composer(entete, corps, {bouton});
    dialogue->Show();
    attendre([&] { return dialogue->IsShownOnScreen(); });
    EXPECT_TRUE(ecran::zone_pour(dialogue).Contains(dialogue->GetRect()));
    const wxRect dedans(dialogue->GetClientSize());
    EXPECT_TRUE(dedans.Contains(entete->GetRect()));
    EXPECT_TRUE(dedans.Contains(bouton->GetRect()));
    // The body was given a scrolling parent and kept its full height, so its fields scroll instead
    // of being squashed.
    ASSERT_NE(dynamic_cast<ecran::ZoneDefilante*>(corps->GetParent()), nullptr);
    EXPECT_GE(corps->GetSize().y, corps->GetBestSize().y);
}

TEST_F(Bornage, le_clavier_suit_l_oeil_du_premier_champ_aux_boutons) {
    // Once without and once with the scrolling zone, since moving the body to another parent can
    // change the Tab order.
    for (const int lignes : {2, 80}) {
        auto* dialogue = new ui::Dialog(nullptr, "Clavier");
        // The buttons are created before the body and in another order than the one expected
        // below, so the Tab order has to come from composer(), not from creation.
        auto* supprimer = new ui::Button(dialogue, "Supprimer");
        auto* ok = new ui::Button(dialogue, "OK", {.id = wxID_OK});
        auto* annuler = new ui::Button(dialogue, "Annuler", {.id = wxID_CANCEL});
        auto* corps = formulaire(dialogue, lignes);
        dialogue->composer(new ui::Entete(dialogue, "Clavier"), corps, {annuler, ok}, supprimer);
        montrer(*dialogue);
        EXPECT_EQ(wxWindow::FindFocus(), corps->GetChildren().front());

        corps->GetChildren().back()->SetFocus();
        for (wxWindow* attendu : std::initializer_list<wxWindow*>{supprimer, annuler, ok, corps->GetChildren().front()}) {
            taper(WXK_TAB);
            EXPECT_EQ(wxWindow::FindFocus(), attendu) << lignes << " " << ui::source(attendu);
        }
    }
}

TEST_F(Bornage, un_bouton_qui_s_eteint_rend_le_clavier) {
    for (const bool cache : {false, true}) {
        ui::Dialog dialogue(nullptr, "Importer");
        auto* fichier = new ui::TextCtrl(&dialogue);
        // Declared first because the handler captures the variable by reference and uses it after
        // the constructor's result is stored.
        ui::Button* importer = nullptr;
        importer = new ui::Button(&dialogue, "Importer", [&] {
            // The button stops being able to hold the focus while it has it, and a box opens on
            // top. When the box closes, the focus must land on the field rather than nowhere.
            cache ? importer->Hide() : importer->Disable();
            ui::messageBox("Importé.", "Rapport", wxOK, &dialogue);
        });
        dialogue.composer(nullptr, fichier, {importer});
        montrer(dialogue);
        importer->SetFocus();
        laisser_faire();
        dans_la_modale([](wxDialog& rapport) {
            laisser_faire();
            rapport.EndModal(wxID_OK);
        });
        taper(WXK_SPACE);
        attendre([&] { return fichier->HasFocus(); });
    }
}

TEST_F(Bornage, ce_qui_est_tape_pendant_qu_il_s_ouvre_arrive_au_champ) {
    auto* fenetre = new ui::Frame(nullptr, "Travail");
    montrer(*fenetre);
    ui::Dialog dialogue(fenetre, "Haut");
    auto* corps = formulaire(&dialogue, 80);
    dialogue.composer(nullptr, corps, {new ui::Button(&dialogue, "OK", {.id = wxID_OK})});
    std::string arrive;
    dans_la_modale([&](wxDialog& d) {
        arrive = premier<ui::TextCtrl>(*corps)->valeur();
        d.EndModal(wxID_OK);
    });
    // The key is sent before ShowModal(), so it arrives while the dialog opens and its tall body
    // is being fitted; it must reach the first field.
    wxUIActionSimulator().Char('a');
    dialogue.ShowModal();
    EXPECT_EQ(arrive, "a");
}

TEST_F(Bornage, un_dialogue_qui_tient_reste_comme_il_est) {
    auto* dialogue = new ui::Dialog(nullptr, "Petit");
    auto* corps = formulaire(dialogue, 3);
    dialogue->composer(nullptr, corps, {new ui::Button(dialogue, "OK", {.id = wxID_OK})});
    // Composing already sizes the dialog; showing it must neither change that size nor give the
    // body another parent.
    const wxSize avant = dialogue->GetSize();
    dialogue->Show();
    EXPECT_EQ(dialogue->GetSize(), avant);
    EXPECT_EQ(corps->GetParent(), dialogue);
}

TEST_F(Bornage, une_rangee_trop_large_est_empilee) {
    auto* dialogue = new ui::Dialog(nullptr, "Large");
    auto* corps = new ui::Panel(dialogue);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    std::vector<wxWindow*> boutons;
    for (int i = 0; i < 40; ++i) {
        boutons.push_back(new ui::Button(corps, "Un bouton assez long"));
        rangee->Add(boutons.back(), 0, wxALIGN_CENTER_VERTICAL);
    }
    corps->SetSizer(rangee);
    dialogue->composer(nullptr, corps, {new ui::Button(dialogue, "OK", {.id = wxID_OK})});
    dialogue->Show();
    attendre([&] { return dialogue->IsShownOnScreen(); });
    EXPECT_TRUE(ecran::zone_pour(dialogue).Contains(dialogue->GetRect()));
    // The same x for the first and the last of 40 buttons means that the horizontal row became a
    // column.
    EXPECT_EQ(boutons[0]->GetPosition().x, boutons[39]->GetPosition().x);
}

/*
 * Drives the shared input widgets with simulated clicks, keys and barcode scans, and checks text
 * folding and appearance. Keyboard input goes to whatever has the focus, so the tests first show a
 * frame and set the focus on purpose. Where a dialog is needed, its script is queued before the
 * modal call and has to end the dialog itself. Layout results are polled, as they settle in the
 * event loop.
 */
#include "ui/outils/widgets.h"
#include "aide_ui/interface.h"
#include "config/produit.h"
#include "ui/outils/cartes.h"
#include "ui/outils/modale.h"
#include "ui/outils/question_choix.h"
#include "utils/langues.h"

using Champs = TestInterface;

TEST_F(Champs, un_clic_sur_un_nombre_le_remplace_un_second_y_place_le_curseur) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    auto* ailleurs = new ui::TextCtrl(fenetre);
    auto* montant = new ui::TextCtrl(fenetre, "", wxTE_RIGHT);
    for (wxWindow* champ : {ailleurs, montant}) sizer->Add(champ);
    fenetre->SetSizerAndFit(sizer);
    montrer(*fenetre);
    montant->mettre("0");
    // The focus starts elsewhere so that the click below is what enters the field and selects the
    // \"0\"; typing 100 then gives \"100\", with no zero left over.
    ailleurs->SetFocus();
    cliquer(*montant);
    for (const char chiffre : std::string("100")) taper(chiffre);
    EXPECT_EQ(montant->valeur(), "100");
    cliquer(*montant, {12, 12});  // elsewhere: no double click
    // The field already has the focus, so this click leaves a caret and no selection.
    EXPECT_EQ(en_utf8(montant->GetStringSelection()), "");
}

TEST_F(Champs, un_motif_tape_se_valide_par_entree_et_ne_se_scanne_pas) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    montrer(*fenetre);
    dans_la_modale([](wxDialog&) {
        // Scanned before anything is typed: had the digits got through, the answer would not be
        // \"rendu\" alone.
        scanner("6181100010026");
        for (const char lettre : std::string("rendu")) taper(lettre);
        taper(WXK_RETURN);
    });
    EXPECT_EQ(demander_texte(fenetre, "Annuler le ticket", "Motif", demande_d_annulation("Annuler le ticket")), "rendu");
}

TEST_F(Champs, ce_qui_est_scanne_dans_une_fenetre_n_est_ni_un_montant_ni_une_reponse) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    montrer(*fenetre);
    ui::Dialog dialogue(fenetre, "Règlement");
    auto* corps = new ui::Panel(&dialogue);
    auto* montant = new ui::TextCtrl(corps, "", wxTE_RIGHT);
    auto* reference = new ui::TextCtrl(corps);
    auto* exemplaires = new ui::SpinCtrl(corps, 1, 999, 2);
    auto* recherche = new ui::SearchCtrl(corps);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    for (wxWindow* champ : std::initializer_list<wxWindow*>{montant, reference, exemplaires, recherche}) pile->Add(champ);
    corps->SetSizer(pile);
    auto* valider = new ui::Button(&dialogue, "Valider", {.id = wxID_OK});
    dialogue.composer(nullptr, corps, {valider});
    // With a default button, an Enter that reached the dialog would accept it; the loop below
    // checks that a scan does not.
    valider->SetDefault();
    montant->mettre("62 776");
    dans_la_modale([&](wxDialog& d) {
        for (wxWindow* ici : std::initializer_list<wxWindow*>{montant, reference, exemplaires, valider}) {
            ici->SetFocus();
            scanner("6181100010026");
            EXPECT_TRUE(d.IsModal());
        }
        // The amount and the quantity refuse the barcode, while the free text reference takes it.
        EXPECT_EQ(montant->valeur(), "62 776");
        EXPECT_EQ(reference->valeur(), "6181100010026");
        EXPECT_EQ(exemplaires->GetValue(), 2);
        std::string cherche;
        recherche->Bind(wxEVT_SEARCH, [&](wxCommandEvent&) { cherche = recherche->valeur(); });
        recherche->SetFocus();
        // Text is already there with the caret at its end, so a scan that was merely appended
        // would search for \"riz6181100010026\".
        recherche->mettre("riz");
        recherche->SetInsertionPointEnd();
        scanner("6181100010026");
        EXPECT_EQ(cherche, "6181100010026") << "alone";
        d.EndModal(wxID_CANCEL);
    });
    EXPECT_EQ(dialogue.ShowModal(), wxID_CANCEL);
}

TEST_F(Champs, une_phrase_se_plie_entre_les_mots_et_en_chinois_partout) {
    wxImage feuille(10, 10);
    const std::unique_ptr<wxGraphicsContext> gc(wxGraphicsContext::Create(feuille));
    const wxFont police = ui::font(10);
    // The width is that of the sample text plus one, so the sample just fits and the next piece
    // must fold.
    const auto plier = [&](const char* texte, const char* place) {
        return vn_theme::en_lignes(*gc, texte, police, vn_theme::mesurer(*gc, place, police, *wxBLACK).l + 1);
    };
    EXPECT_THAT(plier("Ventes moins achats", "Ventes moins"), testing::ElementsAre("Ventes moins", "achats"));
    // Six characters would fit, but the comma may not open a line, so the sixth goes down with it.
    // The Latin \"10 M\" still folds at its space.
    EXPECT_THAT(plier("销售减去采购，含税 10 M", "销售减去采购"), testing::ElementsAre("销售减去采", "购，含税 10", "M"));
    // An Arabic line stands at the right though it begins with Latin letters.
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    const wxString texte = en_wx("تصدير Excel");
    // One pixel too narrow, which forces a fold. The second line starts with a right-to-left mark,
    // without which its Latin letters would set it at the left.
    EXPECT_THAT(en_utf8(ui::en_lignes(*fenetre, texte, fenetre->GetTextExtent(texte).x - 1)),
                testing::HasSubstr("\n\u200FExcel"));
}

TEST_F(Champs, une_note_suit_la_largeur_de_sa_fenetre_et_pousse_ce_qui_la_suit) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    auto* note = new ui::StaticText(fenetre, "", ui::font(9), ui::C::TEXT2);
    auto* suite = new ui::TextCtrl(fenetre);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(note, 0, wxEXPAND);
    pile->Add(suite);
    fenetre->SetSizer(pile);
    note->suivre_sa_largeur();
    montrer(*fenetre);
    const std::string texte = "Les articles affectés utilisent ce tarif à la facturation, sauf ceux du client.";
    note->SetLabel(texte);
    // Height of one line and width of the unfolded text, from which the loop works out the line
    // counts.
    const int ligne = note->GetTextExtent(en_wx("É")).y, largeur = note->GetTextExtent(en_wx(texte)).x;
    // Back to one line at the end, to check that the note also shrinks again.
    for (const int lignes : {1, 2, 1}) {
        // Two thirds of the width holds a text one and a half times as long, hence two lines.
        fenetre->SetClientSize(lignes == 1 ? largeur + 20 : largeur * 2 / 3, 200);
        attendre([&] { return note->GetSize().y / ligne == lignes && suite->GetPosition().y >= note->GetSize().y; });
        EXPECT_EQ(note->GetSize().y / ligne, lignes);
        EXPECT_GE(suite->GetPosition().y, note->GetSize().y);
    }
}

TEST_F(Champs, un_long_nom_se_lit_du_debut_et_se_remplace) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    auto* panneau = new ui::Panel(fenetre);
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    auto* ailleurs = new ui::TextCtrl(panneau);
    auto* nom = new ui::TextCtrl(panneau);
    for (wxWindow* champ : {ailleurs, nom}) sizer->Add(champ);
    panneau->SetSizerAndFit(sizer);
    montrer(*fenetre);
    nom->mettre("Quincaillerie du Port et de ses environs");
    ailleurs->SetFocus();
    laisser_faire();
    taper(WXK_TAB);
    // The whole name is selected with the insertion point at 0, so its beginning is in view and
    // the next key replaces it all.
    attendre([&] { return nom->GetInsertionPoint() == 0 && nom->GetStringSelection() == nom->GetValue(); });
    taper('a');
    EXPECT_EQ(nom->valeur(), "a");
}

TEST_F(Champs, une_mesure_a_le_signe_decimal_de_la_langue) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    for (const auto& [langue, ecrite] : {std::pair{"en", "2.5"}, {"fr", "2,5"}}) {
        // Set before the control is built, since each language is checked on a new one.
        langues::definir(langue);
        EXPECT_EQ(en_utf8((new ui::SpinCtrlDouble(fenetre, 0, 10, 2.5))->GetTextValue()), ecrite);
    }
}

TEST_F(Champs, un_widget_garde_son_air_derriere_un_dialogue) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    auto* panneau = new ui::Panel(fenetre);
    auto* bouton = new ui::Button(panneau, "Encaisser");
    fenetre->Disable();  // as Windows does while a dialog is open
    // In wxWidgets a child of a disabled window counts as disabled, so IsEnabled alone cannot tell
    // a window behind a dialog from a greyed panel.
    EXPECT_FALSE(bouton->IsEnabled());
    EXPECT_TRUE(ui::parait_actif(bouton));
    panneau->Disable();
    // Disabling the panel inside the frame does change the look.
    EXPECT_FALSE(ui::parait_actif(bouton));
    fenetre->Destroy();
}

TEST_F(Champs, chaque_programme_montre_son_logo) {
    auto* fenetre = new ui::Frame(nullptr, "Champs");
    const int vernalis = ui::logo_produit(fenetre)->GetSize().x;
    produit::choisir(produit::CALDOR);
    const auto* caldor = ui::logo_produit(fenetre);
    // The product is shared by the whole program, so it is put back before the ASSERT, which may
    // leave the test early.
    produit::choisir(produit::VERNALIS);
    ASSERT_TRUE(caldor);
    EXPECT_LT(caldor->GetSize().x, vernalis);  // its name is shorter
    fenetre->Destroy();
}

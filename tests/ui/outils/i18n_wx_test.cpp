#include "aide_ui/interface.h"
#include "ui/outils/ecran.h"
#include "ui/outils/widgets.h"
#include "utils/langues.h"

using testing::ElementsAre;

namespace {

class TextesDesWidgets : public TestInterface {
protected:
    void anglais() {
        traduire(
            "en",
            {{"Enregistrer", "Save it"}, {"Tous", "All t"}, {"Toutes", "All t"}, {"Impayées", "Unpaid t"}, {"R & D", "D & R"}});
    }
    static ui::Entrees affichees(const wxItemContainer& liste, const std::function<wxString(unsigned)>& lire) {
        ui::Entrees textes;
        for (unsigned i = 0; i < liste.GetCount(); ++i) textes.push_back(en_utf8(lire(i)));
        return textes;
    }
};

}  // namespace

TEST_F(TextesDesWidgets, suivent_la_langue_et_se_souviennent_du_francais) {
    auto* fenetre = new ui::Frame(nullptr, "Enregistrer");
    auto* bouton = new ui::Button(fenetre, "Enregistrer");
    auto* icone = new ui::Button(fenetre, "Enregistrer", {.icone = "new"});
    auto* champ = new ui::TextCtrl(fenetre, "Enregistrer");
    auto* mention = new ui::StaticText(fenetre, "R & D");
    auto* donnee = new ui::StaticText(fenetre, "Enregistrer");
    donnee->SetLabelText("Tous & Cie");
    auto* change = new ui::Button(fenetre, "Enregistrer");
    change->wxButton::SetLabel(L"3 pièces");

    anglais();
    ui::retraduire();

    EXPECT_EQ(en_utf8(fenetre->GetTitle()), "Save it");
    EXPECT_EQ(en_utf8(bouton->GetLabel()), "Save it");
    EXPECT_EQ(en_utf8(icone->GetToolTipText()), "Save it");
    EXPECT_EQ(en_utf8(champ->GetHint()), "Save it");
    EXPECT_EQ(en_utf8(mention->GetLabelText()), "D & R");
    EXPECT_EQ(en_utf8(donnee->GetLabelText()), "Tous & Cie");
    EXPECT_EQ(en_utf8(change->GetLabel()), "3 pièces");
    EXPECT_EQ(ui::source(fenetre), "Enregistrer");
    EXPECT_EQ(ui::source(bouton), "Enregistrer");
    EXPECT_EQ(ui::source(icone, ui::Cle::TIP), "Enregistrer");
    EXPECT_EQ(ui::source(donnee), "");
}

TEST_F(TextesDesWidgets, les_choix_repondent_en_francais) {
    anglais();
    auto* fenetre = new ui::Frame(nullptr, "Choix");
    auto* choix = new ui::Choice(fenetre, {"Tous", "Toutes", "Impayées"});
    const auto montrees = [&] { return affichees(*choix, [&](unsigned i) { return choix->wxChoice::GetString(i); }); };

    // Two entries with one translation stay apart.
    EXPECT_THAT(montrees(), ElementsAre("All t", "Toutes", "Unpaid t"));
    EXPECT_TRUE(choix->mettre("Impayées"));
    EXPECT_EQ(choix->valeur(), "Impayées");
    EXPECT_FALSE(choix->mettre("Absente"));

    auto* combo = new ui::ComboBox(fenetre, {"Tous", "Impayées"}, "Impayées");
    auto* libre = new ui::ComboBox(fenetre, {"Tous", "Impayées"}, "Kouassi");
    EXPECT_EQ(combo->valeur(), "Impayées");

    langues::definir("fr");
    ui::retraduire();
    EXPECT_THAT(montrees(), ElementsAre("Tous", "Toutes", "Impayées"));
    EXPECT_EQ(choix->valeur(), "Impayées");
    EXPECT_EQ(en_utf8(combo->wxComboBox::GetValue()), "Impayées");
    EXPECT_EQ(libre->valeur(), "Kouassi");

    // Which sense a word has is told to translators alone.
    choix->ajouter("Solde¦promotion");
    EXPECT_TRUE(choix->mettre("Solde¦promotion"));
    EXPECT_EQ(montrees().back() + " : " + choix->valeur(), "Solde : Solde¦promotion");
}

TEST_F(TextesDesWidgets, les_tables_et_les_pages_aussi) {
    auto* fenetre = new ui::Frame(nullptr, "Tables");
    auto* liste = new ui::ListCtrl(fenetre);
    liste->AppendColumn("Impayées", 100);
    auto* classeur = new ui::Notebook(fenetre);
    classeur->AddPage(new ui::Panel(classeur), "Impayées");
    anglais();
    ui::retraduire();
    wxListItem colonne;
    colonne.SetMask(wxLIST_MASK_TEXT);
    liste->GetColumn(0, colonne);
    EXPECT_EQ(en_utf8(colonne.GetText()), "Unpaid t");
    EXPECT_EQ(liste->titre(0), "Impayées");
    EXPECT_EQ(en_utf8(classeur->GetPageText(0)), "Unpaid t");
    EXPECT_EQ(classeur->titre(0), "Impayées");
}

TEST_F(TextesDesWidgets, une_langue_de_droite_a_gauche_retourne_les_fenetres) {
    traduire("ar", {{"Enregistrer", "حفظ"}});
    auto* fenetre = new ui::Dialog(nullptr, "Enregistrer");
    auto* bouton = new ui::Button(fenetre, "Enregistrer");
    EXPECT_EQ(fenetre->GetLayoutDirection(), wxLayout_RightToLeft);
    EXPECT_EQ(bouton->GetLayoutDirection(), wxLayout_RightToLeft);

    // What opens under a field ends where it does.
    auto* sizer = new wxBoxSizer(wxHORIZONTAL);
    sizer->Add(bouton, 0, wxALL, 100);
    fenetre->SetSizerAndFit(sizer);
    montrer(*fenetre);
    const wxRect place = ecran::place_de(bouton);
    EXPECT_TRUE(fenetre->GetScreenRect().Contains(place));
    EXPECT_EQ(ecran::sous_le_champ(bouton, {place.width + 50, 10}).x, place.x - 50);
}

TEST(Esperluettes, seules_celles_entre_blancs_sont_doublees) {
    for (auto [texte, attendu] : {std::pair{"&Ouvrir", "&Ouvrir"},
                                  {"Ventes & règlements", "Ventes && règlements"},
                                  {"A && B", "A && B"},
                                  {"fin &", "fin &&"},
                                  {"", ""}})
        EXPECT_EQ(ui::avec_esperluettes(texte), attendu);
}

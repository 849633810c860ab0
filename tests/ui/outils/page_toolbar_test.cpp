#include "ui/outils/page_toolbar.h"
#include "aide_ui/interface.h"

class Barre : public TestInterface {
protected:
    ui::Frame* fenetre = new ui::Frame(nullptr, "Barre");
    PageToolBar* barre = new PageToolBar(fenetre);
};

TEST_F(Barre, les_actes_usuels_montrent_leur_icone) {
    const std::tuple<const char*, const char*, const char*> cas[] = {
        {"+ Nouveau", "", "Nouveau"},
        {"Exporter PDF", "", "Exporter PDF"},
        {"Actualiser", "Actualiser", ""},
    };
    for (const auto& [libelle, texte, bulle] : cas) {
        const auto* bouton = barre->add_button(libelle, [] {});
        EXPECT_EQ(en_utf8(bouton->GetLabel()), texte);
        EXPECT_EQ(ui::source(bouton, ui::Cle::TIP), bulle);
    }
}

TEST_F(Barre, reinitialiser_remet_chaque_champ_et_agit_une_fois) {
    int lectures = 0;
    const auto lire = [&] { ++lectures; };
    auto* ville = barre->add_choice({"(Toutes)", "Oyem"}, lire);
    auto* texte = barre->add_text_ctrl("Numéro", lire);
    auto* actifs = barre->add_checkbox("Actifs", true, lire);
    auto* jour = barre->add_date_picker(lire);
    barre->add_reset(lire);

    ville->mettre("Oyem");
    texte->mettre("12");
    actifs->SetValue(false);
    jour->mettre("2026-03-07");
    presser(*barre, "Réinitialiser");
    EXPECT_EQ(lectures, 1);
    EXPECT_EQ(ville->valeur() + "|" + texte->valeur() + "|" + jour->valeur(), "(Toutes)||");
    EXPECT_TRUE(actifs->GetValue());
}

#include "ui/outils/searchable_combo_box.h"

#include "aide_ui/interface.h"

class ChoixCherche : public TestInterface {
protected:
    SearchableComboBox* choix = new SearchableComboBox(new ui::Frame(nullptr, "Choix"));
};

TEST_F(ChoixCherche, d_autres_entrees_viennent_sans_rien_changer_au_champ) {
    choix->changer_entrees({"C2 — Mba"});
    choix->choisir(0);
    choix->changer_entrees({"C1 — Obame", "C2 — Mba"});
    EXPECT_EQ(choix->valeur(), "Mba");
    EXPECT_EQ(choix->choisie(), 1);
    choix->mettre("oba");
    choix->changer_entrees({"C2 — Mba", "C1 — Obame"});
    EXPECT_EQ(choix->valeur(), "oba");
    EXPECT_EQ(choix->choisie(), 1);
}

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

TEST_F(ChoixCherche, un_code_puis_un_nom_tapes_en_entier_passent_avant_le_reste) {
    choix->set_items({"FOU-CASH — Fournisseurs divers", "FOUR — Le Four", "PAIN — Four à pain", "DIV — Fournisseurs"});
    wxGetTopLevelParent(choix)->Show();
    for (const auto& [tape, attendu] :
         {std::pair{"four", 1}, {"Fournisseurs ", 3}, {"le four", 1}, {"four à", 2}, {"fourn", 0}}) {
        choix->champ()->SetFocus();
        choix->champ()->SetValue(en_wx(tape));
        if (attendu) {
            EXPECT_EQ(choix->choisie(), attendu) << tape;
        }
        taper(WXK_RETURN);
        laisser_faire();
        EXPECT_EQ(choix->choisie(), attendu) << tape;
    }
}

TEST_F(ChoixCherche, ce_qui_n_est_pas_dans_la_liste_se_cree) {
    std::string creee;
    choix->set_items({"C1 — Obame", "C2 — Mba"});
    choix->offrir_creation([&](const std::string& texte) { creee = texte; });
    wxGetTopLevelParent(choix)->Show();
    const auto demander = [&](const char* texte) {
        creee.clear();
        choix->champ()->SetFocus();
        choix->champ()->SetValue(en_wx(texte));
        taper(WXK_RETURN);
        laisser_faire();
        return creee.empty() ? choix->valeur() : "+" + creee;
    };
    EXPECT_EQ(demander("Koffi Mensah "), "+Koffi Mensah");
    EXPECT_EQ(demander("mba"), "Mba");
    EXPECT_EQ(demander("oba"), "Obame") << "what is there comes first";
}

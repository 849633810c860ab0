/*
 * Checks how amounts are read from typed text and how labels, changes and months are written. The
 * language is a global setting, so the reading loop puts French back after each row.
 */
#include "utils/affichage.h"
#include "utils/langues.h"

#include <gtest/gtest.h>

TEST(Affichage, une_somme_se_lit_comme_les_boutiques_l_ecrivent) {
    struct Cas {
        const char* texte;
        std::optional<double> francais, anglais;
    };
    // An empty optional means the text is no amount in that language. One text can give two
    // values: "5,500" is 5.5 in French and 5500 in English, and "50.000" is 50000 in French and 50
    // in English. Yet "0.125" stays a fraction in both.
    for (const auto& [texte, francais, anglais] : {Cas{"50.000", 50000, 50},
                                                   {" 1.500.000 FCFA", 1500000, {}},
                                                   {"5,500", 5.5, 5500},
                                                   {"-1.234,56", -1234.56, {}},
                                                   {"1,234.56", {}, 1234.56},
                                                   {"12.5", 12.5, 12.5},
                                                   {"0.125", 0.125, 0.125},
                                                   {"5 500.000", 5500, 5500},
                                                   {"12.3750", 12.375, 12.375},
                                                   {"", {}, {}},
                                                   {"douze", {}, {}}}) {
        EXPECT_EQ(affichage::lire_montant(texte), francais) << texte;
        langues::definir("en");
        EXPECT_EQ(affichage::lire_montant(texte), anglais) << texte;
        langues::definir("fr");
    }
}

TEST(Affichage, un_texte_nomme_la_monnaie_de_la_societe) {
    EXPECT_EQ(affichage::en_devise("Prix HT (FCFA)"), "Prix HT (FCFA)");
    affichage::regler(2, "GH₵");
    EXPECT_EQ(affichage::en_devise("Prix HT (FCFA)"), "Prix HT (GH₵)");
}

TEST(Affichage, une_hausse_enorme_se_dit_en_fois) {
    const std::string insecable = affichage::INSECABLE;
    EXPECT_EQ(affichage::evolution(12.5), "+12,5" + insecable + "%");
    // The expected sign is the typographic minus, not the ASCII hyphen.
    EXPECT_EQ(affichage::evolution(-3), "−3,0" + insecable + "%");
    // A rise of 22,961.5 % multiplies the value by 1 + 229.615 = 230.615, which is rounded to 231.
    EXPECT_EQ(affichage::evolution(22'961.5), "×" + insecable + "231");
    EXPECT_EQ(affichage::valeur("2026-12", Donnee::MOIS), "Déc 2026");
}

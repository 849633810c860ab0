/*
 * Pins down three steps in reading typed French: cutting a sentence into words, turning number
 * words into an integer, and repairing a misspelt word against a known vocabulary. The steps are
 * tested apart, each on plain strings, with no shared state and no order between them. Refusing
 * matters as much as finding: a doubtful number gives an empty optional and a doubtful word comes
 * back as it was.
 */
#include "services/aide/francais.h"

#include <gmock/gmock.h>

TEST(Francais, mots) {
    using testing::ElementsAre;
    EXPECT_THAT(francais::mots("L’huile d'hier, 25kg du 1er/03 !"),
                ElementsAre("l", "huile", "d", "hier", "25", "kg", "du", "1er/03"));
    // A decimal point becomes a comma, so "2.5" reads "2,5", while "1,500" and "03.05.2024" are
    // cut at each separator.
    EXPECT_THAT(francais::mots("12,5kg, 2.5 l, 1,500 F le 03.05.2024"),
                ElementsAre("12,5", "kg", "2,5", "l", "1", "500", "f", "le", "03", "05", "2024"));
    EXPECT_THAT(francais::mots("« سوق » 🙂 … n° 3"), ElementsAre("سوق", "n", "3"));
}

TEST(Francais, nombres) {
    // An empty optional is not zero: "zéro" gives 0. Number words in an impossible order, a number
    // followed by another word, and a value too large for an int all give nothing.
    const std::pair<const char*, std::optional<int>> cas[] = {{"42", 42},
                                                              {"zéro", 0},
                                                              {"vingt et un", 21},
                                                              {"trente-deux", 32},
                                                              {"soixante et onze", 71},
                                                              {"soixante-dix-neuf", 79},
                                                              {"quatre-vingts", 80},
                                                              {"quatre-vingt-onze", 91},
                                                              {"dix-sept", 17},
                                                              {"une dizaine", 10},
                                                              {"cent", 100},
                                                              {"deux cents", {}},
                                                              {"dix-six", {}},
                                                              {"vingt-dix", {}},
                                                              {"un client", {}},
                                                              {"99999999999", {}},
                                                              {"", {}}};
    for (const auto& [texte, attendu] : cas) EXPECT_EQ(francais::nombre_en_lettres(texte), attendu) << texte;
}

TEST(Francais, une_faute_n_est_corrigee_que_si_elle_est_claire) {
    // "vestes" and "mangue" are one letter away from "ventes" and "manque", yet must stay as
    // typed. Both sides go through singulier, so the choice between "client" and "clients" does
    // not matter.
    const std::set<std::string> connus = {"ventes", "vente", "meilleurs", "caisse", "stock", "manque", "client", "clients"};
    for (const auto& [tape, lu] : {std::pair{"mailleurs", "meilleurs"},
                                   {"stok", "stock"},
                                   {"caise", "caisse"},
                                   {"clinets", "clients"},
                                   {"vestes", "vestes"},
                                   {"mangue", "mangue"},
                                   {"2024", "2024"},
                                   {"ca", "ca"}})
        EXPECT_EQ(francais::singulier(francais::corriger(tape, connus)), francais::singulier(lu)) << tape;
}

/*
 * Checks where direction marks are placed so that amounts, dates, phone numbers and paths keep
 * their order inside Arabic text. The marks are invisible, so a helper turns them into visible
 * signs before comparing.
 */
#include "utils/sens_lecture.h"

#include <gtest/gtest.h>

// › is the mark that what follows goes on to the right, ‹ to the left.
static std::string avec_marques(std::string_view texte) {
    std::string lu;
    // Each mark takes three bytes in UTF-8, hence the steps of 3; other bytes are copied one by
    // one, which keeps Arabic letters whole.
    for (std::size_t i = 0; i < texte.size();)
        if (texte.substr(i, 3) == "\u200E")
            lu += "›", i += 3;
        else if (texte.substr(i, 3) == "\u200F")
            lu += "‹", i += 3;
        else
            lu += texte[i++];
    return lu;
}

TEST(SensLecture, ce_qui_se_lit_de_gauche_a_droite_garde_son_ordre) {
    // An amount inside Arabic text is wrapped in a pair of marks on each side, while a text with
    // no Arabic gets single ones.
    for (const auto& [texte, attendu] : {std::pair{"المجموع: 1 000 FCFA", "المجموع: ‹›1 000 FCFA›‹"},
                                         {"منها +12,5 % متأخرة", "منها ‹›+12,5 %›‹ متأخرة"},
                                         {"من 01/01/2027 ← 31/01/2027.", "من ‹›01/01/2027›‹ ← ‹›31/01/2027›‹."},
                                         {"+241 06 12 34", "›+241 06 12 34›"},
                                         {"فاتورة FAC (3) - زبون", "فاتورة FAC (3) - زبون"},
                                         {"Nilo غير موجود:\n/home/nilo", "‹Nilo غير موجود:\n‹›/home/nilo›‹"},
                                         {"« Nilo » موجود", "‹« Nilo » موجود"},
                                         {"", ""}})
        EXPECT_EQ(avec_marques(sens_lecture::ordonner_de_droite(texte)), attendu);
    EXPECT_EQ(sens_lecture::ordonner("1 000 FCFA"), "1 000 FCFA");  // in French
}

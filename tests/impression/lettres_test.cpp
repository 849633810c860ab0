/*
 * Spells whole numbers out in French and English against one shared table of cases, then checks
 * money amounts with their currency. montant takes no language argument: it follows a print
 * language set outside the call, so the second test switches to English and then back to French.
 */
#include "impression/lettres.h"

#include "utils/langues.h"

#include <gtest/gtest.h>

TEST(Lettres, nombres) {
    const struct {
        std::int64_t n;
        const char *francais, *anglais;
    } cas[] = {
        {0, "ZÉRO", "ZERO"},
        {1, "UN", "ONE"},
        {21, "VINGT ET UN", "TWENTY-ONE"},
        {71, "SOIXANTE ET ONZE", "SEVENTY-ONE"},
        {79, "SOIXANTE-DIX-NEUF", "SEVENTY-NINE"},
        {80, "QUATRE-VINGT", "EIGHTY"},
        {91, "QUATRE-VINGT-ONZE", "NINETY-ONE"},
        {101, "CENT UN", "ONE HUNDRED ONE"},
        {280, "DEUX CENT QUATRE-VINGT", "TWO HUNDRED EIGHTY"},
        {1001, "MILLE UN", "ONE THOUSAND ONE"},
        {80'000, "QUATRE-VINGT MILLE", "EIGHTY THOUSAND"},
        {1'250'000, "UN MILLION DEUX CENT CINQUANTE MILLE", "ONE MILLION TWO HUNDRED FIFTY THOUSAND"},
        {2'500'000'000, "DEUX MILLIARDS CINQ CENT MILLIONS", "TWO BILLION FIVE HUNDRED MILLION"},
        {-12, "MOINS DOUZE", "MINUS TWELVE"},
        {3'001'000'000'005, "TROIS MILLE UN MILLIARDS CINQ", "THREE THOUSAND ONE BILLION FIVE"},
    };
    for (const auto& c : cas) {
        EXPECT_EQ(lettres::en_francais(c.n), c.francais);
        EXPECT_EQ(lettres::en_anglais(c.n), c.anglais);
    }
}

TEST(Lettres, montants_et_devises) {
    // Halves go to the even neighbour: 1500.5 is spelled as 1500, while 1501.5 below becomes 1502.
    EXPECT_EQ(lettres::montant(1500.5, "xaf"), "MILLE CINQ CENT FRANCS CFA");
    EXPECT_EQ(lettres::montant(1501.5, ""), "MILLE CINQ CENT DEUX FRANCS CFA");
    EXPECT_EQ(lettres::montant(-2, "Eur"), "MOINS DEUX EUR");
    langues::definir_impression("en");
    EXPECT_EQ(lettres::montant(21, "EUR"), "TWENTY-ONE EUR");
    // The setting outlives the test, so tests run later in the same process would otherwise get
    // English words.
    langues::definir_impression("fr");
}

/*
 * Checks month bounds, leap February included, month labels and the twelve-month window around
 * today.
 */
#include "utils/mois.h"

#include "base/dates.h"

#include <gmock/gmock.h>

TEST(Mois, bornes_libelle_et_fenetre) {
    EXPECT_EQ(bornes_mois(2024, 2), std::pair(std::string("2024-02-01"), std::string("2024-02-29")));
    EXPECT_EQ(bornes_mois(2023, 12).second, "2023-12-31");
    EXPECT_EQ(libelle_mois(2026, 8), "Août 2026");

    const auto mois = fenetre_mois();
    const Date aujourdhui = Date::aujourdhui();
    ASSERT_EQ(mois.size(), 12u);
    // Three months come before the current one and eight after.
    EXPECT_EQ(mois[3], (Mois{aujourdhui.annee, aujourdhui.mois}));
    // Counting months as year × 12 + month makes the new year a step of one: December 2026 is
    // 24324, January 2027 is 24325.
    for (std::size_t i = 1; i < mois.size(); ++i)
        EXPECT_EQ(mois[i].annee * 12 + mois[i].mois, mois[i - 1].annee * 12 + mois[i - 1].mois + 1);
}

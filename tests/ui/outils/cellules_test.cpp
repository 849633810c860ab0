/*
 * Runs raw values through the cell formatters and compares the displayed text.
 */
#include "ui/outils/cellules.h"

#include <gtest/gtest.h>

TEST(Cellule, ecrit_comme_on_lit) {
    // Halves go to the even neighbour, so 2.5 gives 2 and 1234567.5 gives 1 234 568. A zero is a
    // dash as text but Non as yes or no, and a date already written day first passes unchanged.
    const struct {
        Cellule cellule;
        Value valeur;
        const char* texte;
    } cas[] = {
        {cellule::texte, "Oyem", "Oyem"},
        {cellule::texte, " ", "—"},
        {cellule::texte, 1, "1"},
        {cellule::texte, 0, "—"},
        {cellule::entier, 1234567.5, "1\u202F234\u202F568"},
        {cellule::entier, 2.5, "2"},
        {cellule::entier, -1500, "-1\u202F500"},
        {cellule::entier, nullptr, "—"},
        {cellule::montant, 1500.4, "1\u202F500"},
        {cellule::date, "2026-03-07 10:15:00", "07/03/2026"},
        {cellule::date, "07/03/2026", "07/03/2026"},
        {cellule::date, "", "—"},
        {cellule::instant, "2026-03-07 10:15:00", "07/03/2026 10:15"},
        {cellule::oui_non, 0, "Non"},
    };
    for (const auto& [cellule, valeur, texte] : cas) EXPECT_EQ(cellule.texte({{"x", valeur}}, "x"), texte);
}

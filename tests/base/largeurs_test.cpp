/*
 * Checks how the width of a table is shared among its columns. `partager` fits them into a given
 * room, `par_ecrans` lays out a table wider than the screen, and `nature` and `code_en_tete` tell
 * which contents must not be cut. The helpers below build columns from the few measures that
 * matter to a case.
 */
#include "base/largeurs.h"

#include <gmock/gmock.h>
#include <numeric>

using largeurs::Cellule;
using largeurs::Colonne;
using testing::DoubleNear;
using testing::Pointwise;

namespace {

// Width of one letter, in the same unit as the columns.
constexpr double LETTRE = 10;

// The heading has the same width in full and reduced, so it cannot shrink.
Colonne valeur(double largeur, double titre = 0) {
    return {.titre = titre, .titre_reduit = titre, .valeur = largeur};
}
Colonne texte(double largeur, double titre = 0) {
    return {.titre = titre, .titre_reduit = titre, .texte = largeur};
}
Colonne nom(double largeur) {
    return {.texte = largeur, .nom = true};
}
/// A column of dashes.
Colonne vide(double titre) {
    // The heading may go down to 50, which leaves such a column room to give.
    return {.titre = titre, .titre_reduit = 50};
}

}  // namespace

TEST(Largeurs, chaque_colonne_recoit_ce_qui_lui_faut_le_plus) {
    const struct {
        const char* quoi;
        double place;
        std::vector<Colonne> colonnes;
        // The expected widths add up to `place` except in the last case, where the least widths go
        // beyond it: 220 + 140 + 90 is 450 for a room of 100. In the first case, 300 for the name
        // and 100 for the heading of the number leave 130, hence 65 for each column of dashes.
        // With a drawn width of 60, the other 440 are shared as 300 to 90, hence 338.5 and 101.5.
        std::vector<double> largeurs;
    } CAS[] = {
        {"dashes give their room first", 530, {nom(300), vide(120), vide(120), valeur(80, 100)}, {300, 65, 65, 100}},
        {"then texts, before names", 530, {nom(280), texte(260), vide(50)}, {280, 200, 50}},
        {"short texts stay whole", 500, {texte(150), texte(300), texte(300)}, {150, 175, 175}},
        {"numbers and their headings are whole, however long",
         700,
         {texte(900), valeur(350, 20), valeur(30, 90)},
         {260, 350, 90}},
        {"rare long texts leave names their room", 600, {nom(400), {.texte = 500, .courant = 60}}, {400, 200}},
        {"what nobody needs goes to names, then to all", 1000, {nom(200), valeur(100)}, {736.8, 263.2}},
        {"a name that follows its code is read", 500, {{.texte = 400, .code = 130, .nom = true}, texte(300)}, {360, 140}},
        {"a width that was drawn stays", 500, {{.texte = 300, .fixe = 60}, texte(300), valeur(90)}, {60, 338.5, 101.5}},
        {"nothing fits: the least", 100, {nom(300), texte(300), valeur(90)}, {220, 140, 90}},
    };
    // The expected widths are rounded to one decimal, hence the tolerance.
    for (const auto& [quoi, place, colonnes, attendues] : CAS)
        EXPECT_THAT(largeurs::partager(colonnes, place, LETTRE), Pointwise(DoubleNear(0.1), attendues)) << quoi;
}

TEST(Largeurs, une_table_trop_large_montre_des_colonnes_entieres_a_ses_deux_bouts) {
    const std::vector<Colonne> colonnes = {valeur(100), nom(300), valeur(120), valeur(120), valeur(120), valeur(90)};
    constexpr double PLACE = 480;
    const auto largeurs = largeurs::par_ecrans(colonnes, PLACE, LETTRE);
    const double total = std::accumulate(largeurs.begin(), largeurs.end(), 0.0);
    // Positions of the column edges, from 0 to the total width.
    std::vector<double> bords = {0};
    for (const double l : largeurs) bords.push_back(bords.back() + l);
    // Scrolled fully left, the view ends at 480; scrolled fully right, it begins at the total less
    // 480. An edge at both places means that no column is cut there.
    for (const double bord : {PLACE, total - PLACE}) EXPECT_THAT(bords, testing::Contains(DoubleNear(bord, 0.1))) << bord;
    // `valeur` is 0 for the name, so this binds the columns of numbers alone.
    for (std::size_t i = 0; i < colonnes.size(); ++i) EXPECT_GE(largeurs[i], colonnes[i].valeur);
}

TEST(Largeurs, une_table_trop_large_coupe_le_moins_de_texte) {
    // The columns ask for 1190 in a room of 740. The name must stay whole, and the text may lose
    // 20 of its 300 at most.
    const auto largeurs = largeurs::par_ecrans({nom(350), valeur(90), texte(300), valeur(220), valeur(230)}, 740, LETTRE);
    EXPECT_GE(largeurs[0], 350);
    EXPECT_GE(largeurs[2], 280);
}

TEST(Largeurs, ce_qui_ne_se_coupe_pas) {
    const struct {
        const char* cellule;
        Cellule nature;
        // Left unless the case says otherwise, as alignment is part of what `nature` is given.
        Alignement alignement = Alignement::GAUCHE;
    } CAS[] = {
        {"", Cellule::VIDE},
        {"—", Cellule::VIDE, Alignement::DROITE},
        {"1 772", Cellule::VALEUR},
        {"1 772 FCFA", Cellule::VALEUR, Alignement::DROITE},
        {"01/03/2026 14:07", Cellule::VALEUR},
        {"01/03/2026 → 31/03/2026", Cellule::VALEUR},
        {"TIC-2027-000012/2", Cellule::VALEUR},
        {"Marchandise", Cellule::TEXTE},
        {"Alcool 70° 1 L", Cellule::TEXTE},
        {"Été 2026", Cellule::TEXTE},
    };
    // Digits are not enough to make a value: "Été 2026" may still be cut, whereas a period of two
    // dates may not.
    for (const auto& [cellule, nature, alignement] : CAS) EXPECT_EQ(largeurs::nature(cellule, alignement), nature) << cellule;
    // The separator is returned with the code. A dash after an ordinary word, as below, gives
    // nothing.
    EXPECT_EQ(largeurs::code_en_tete("ARTX-002706 — Savon 400 g"), "ARTX-002706 — ");
    EXPECT_EQ(largeurs::code_en_tete("Transfert — Dépôt Nord"), "");
}

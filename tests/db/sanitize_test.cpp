/*
 * Feeds sanitize_row values as they are typed and compares what comes back for keys, reals,
 * integers, dates and SQL words for the present.
 */
#include "db/sanitize.h"

#include "base/dates.h"

#include <gtest/gtest.h>

TEST(Sanitize, ce_qui_est_saisi_devient_ce_que_les_colonnes_gardent) {
    // "1 500,50" loses its space and its comma becomes the decimal point; "3.9" is cut to 3, not
    // rounded. objet is in no group, so its empty text stays.
    const Row saisi = {{"tiers_id", "0"},         {"total_ht", "1 500,50"}, {"total_ttc", "douze"}, {"est_imprime", ""},
                       {"nb_impressions", "3.9"}, {"date_echeance", " "},   {"objet", ""}};
    const Row attendu = {{"tiers_id", nullptr}, {"total_ht", 1500.5},       {"total_ttc", 0.0}, {"est_imprime", 0},
                         {"nb_impressions", 3}, {"date_echeance", nullptr}, {"objet", ""}};
    EXPECT_EQ(sanitize_row(saisi, {.cles = {"tiers_id"},
                                   .reels = {"total_ht", "total_ttc"},
                                   .entiers = {"est_imprime", "nb_impressions"},
                                   .dates = {"date_echeance"}}),
              attendu);
}

TEST(Sanitize, une_cle_est_un_nombre_ou_rien) {
    // The number 4.9 is cut to 4, but the text "12.5" gives null; 0.5 is cut to 0, which is no
    // key.
    for (const auto& [saisie, cle] :
         {std::pair<Value, Value>{"007", 7}, {"12.5", nullptr}, {"NULL", nullptr}, {-3, -3}, {4.9, 4}, {0.5, nullptr}})
        EXPECT_EQ(sanitize_row({{"id", saisie}}, {.cles = {"id"}})["id"], cle) << saisie.texte();
}

TEST(Sanitize, les_mots_sql_du_moment_present_deviennent_ce_moment) {
    // Read before the call, so the result must fall between two readings of the clock.
    const std::string avant = maintenant();
    const Row propre = sanitize_row({{"date_creation", "datetime('now')"}, {"vu_le", " CURRENT_TIMESTAMP"}});
    for (const char* colonne : {"date_creation", "vu_le"}) {
        EXPECT_GE(propre.texte(colonne), avant);
        EXPECT_LE(propre.texte(colonne), maintenant());
    }
}

/*
 * Checks the basic values that the rest builds on: rounding, numbers and dates as people type
 * them, database values and rows, and the folding, sorting and cutting of text. Most tests are
 * tables of an input and its expected result, where an empty optional or an empty text stands for
 * a refusal. Dates typed in part are completed from a fixed reference day, so the results do not
 * depend on the day of the run.
 */
#include "base/dates.h"
#include "base/nombres.h"
#include "base/row.h"
#include "base/textes.h"

#include <gmock/gmock.h>
#include <clocale>

using testing::ElementsAre;

TEST(Arrondi, au_pair_sur_la_valeur_exacte) {
    struct Cas {
        double x;
        int n;
        double attendu;
    };
    // A tie goes to the even digit, but only a true tie: 0.125 is exact in binary and gives 0.12,
    // whereas 2.675 is stored slightly below and gives 2.67. A negative `n` rounds left of the
    // point: 1250 lies halfway between 1200 and 1300, and 12 is even.
    for (auto [x, n, attendu] : {Cas{2.675, 2, 2.67},
                                 {0.125, 2, 0.12},
                                 {0.375, 2, 0.38},
                                 {1234567.125, 2, 1234567.12},
                                 {1.0000000000000002 * 0.145, 2, 0.15},
                                 {-1.5, 0, -2},
                                 {2.5, 0, 2},
                                 {1e15, 2, 1e15},
                                 {1e300, 2, 1e300},
                                 {1250, -2, 1200}})
        EXPECT_EQ(arrondi(x, n), attendu) << x;
}

TEST(Nombres, ce_que_les_gens_tapent) {
    struct Cas {
        const char* texte;
        // `lire_saisie` refuses what is not wholly a number, while `parse_num` keeps what it can
        // and falls back to 0. So "12 kg" is refused by one and 12 for the other, and "1e5" loses
        // its letter and becomes 15.
        std::optional<double> strict;
        double souple;
    };
    for (auto [texte, strict, souple] : {Cas{"1 500,50", 1500.5, 1500.5},
                                         {"14\u00A0252\u202F513", 14252513, 14252513},
                                         {"-7,9", -7.9, -7.9},
                                         {"1 500 FCFA", 1500, 1500},
                                         {"2,5 %", 2.5, 2.5},
                                         {"F", {}, 0},
                                         {"12 kg", {}, 12},
                                         {"1.234,56", {}, 0},
                                         {"", {}, 0},
                                         {"-", {}, 0},
                                         {"nan", {}, 0},
                                         {"1e5", {}, 15}}) {
        EXPECT_EQ(lire_saisie(texte), strict) << texte;
        EXPECT_EQ(parse_num(texte), souple) << texte;
    }
}

TEST(Nombres, en_notation_fixe_quelle_que_soit_la_langue_du_systeme) {
    // French writes a decimal comma, which the C functions that follow the locale would put into
    // these texts.
    std::setlocale(LC_ALL, "fr_FR.UTF-8");
    EXPECT_EQ(nombre_en_texte(5000000.0), "5000000");
    EXPECT_EQ(nombre_en_texte(0.1), "0.1");
    // A negative number that rounds to zero loses its sign.
    EXPECT_EQ(nombre_en_texte(-0.004, 2), "0.00");
    EXPECT_EQ(nombre_en_texte(1234.5, 2), "1234.50");
    // The sign does not count as a digit, so "-999" gets no separator, and the decimals are not
    // grouped.
    for (const auto& [nombre, groupe] : std::map<std::string, std::string>{
             {"999", "999"}, {"-999", "-999"}, {"1000.5", "1 000.5"}, {"-1234567", "-1 234 567"}, {"", ""}})
        EXPECT_EQ(milliers(nombre), groupe);
    EXPECT_EQ(lire_reel("12.5"), 12.5);
    // The locale belongs to the whole process: left in French, it would reach the tests that run
    // next.
    std::setlocale(LC_ALL, "C");
}

TEST(Value, se_lit_sous_toutes_ses_formes) {
    EXPECT_EQ(Value("12.9").entier(), 12);
    // This is 2^53 + 1, which a double cannot hold: reading the text through one would give an
    // even neighbour.
    EXPECT_EQ(Value("9007199254740993").entier(), 9007199254740993);
    EXPECT_EQ(Value("douze").entier(-1), -1);
    // Out of the range of an integer, so the fallback is returned, as for a text that is no
    // number.
    EXPECT_EQ(Value(1e300).entier(-1), -1);
    EXPECT_EQ(Value(2.0).texte(), "2");
    EXPECT_EQ(Value().texte("rien"), "rien");
    EXPECT_EQ(Value(1), Value(1.0));
    // Integers and reals compare by value, but a text never equals a number here, even with the
    // same digits.
    EXPECT_FALSE(Value("1") == Value(1));
    EXPECT_TRUE(Value(" \u00A0").est_vide());
    EXPECT_FALSE(Value(0).est_vide());
}

TEST(Row, absent_null_et_vide_sont_trois_choses) {
    Row row = {{"code", ""}, {"prix", nullptr}};
    EXPECT_TRUE(row.contient("code") && !row.est_null("code"));
    EXPECT_TRUE(row.contient("prix") && row.est_null("prix"));
    EXPECT_FALSE(row.contient("nom"));
}

TEST(Row, une_ligne_changee_ne_change_pas_ses_soeurs) {
    // Both rows start from one shared list of columns, so changing the columns of one must leave
    // that list as the other sees it.
    const auto colonnes = std::make_shared<Colonnes>(std::vector<std::string>{"id", "nom", "id"});
    const Row premiere(colonnes, {1, "Awa", 2});
    Row seconde(colonnes, {2, "Jean", 3});
    EXPECT_EQ(premiere.entier("id"), 1);  // the first of two columns of one name

    // `retirer` takes away the first "id" alone: the second, worth 3, is the one found afterwards.
    seconde.mettre("ville", "Oyem").mettre("nom", "Paul").retirer("id");
    EXPECT_FALSE(premiere.contient("ville"));
    EXPECT_EQ(premiere.texte("nom"), "Awa");
    EXPECT_EQ(seconde, Row({{"nom", "Paul"}, {"id", 3}, {"ville", "Oyem"}}));
}

TEST(Textes, accents_et_caracteres) {
    EXPECT_EQ(majuscules("été à Ñola"), "ÉTÉ À ÑOLA");
    EXPECT_EQ(plier("Œuvre ÉTÉ — n° 5"), "oeuvre ete — n° 5");
    // Accents written as separate combining marks are folded as well as the composed letters.
    EXPECT_EQ(plier("e\u0301te\u0301"), "ete");
    EXPECT_EQ(plier("Ẹyọ, Ɓaɗɛ, ŋɔ"), "eyo, bade, no");
    std::vector<std::string> noms = {"zoo", "Garage", "École", "abidjan", "ecole 2", "Étude", "Ecoles", ""};
    std::ranges::sort(noms, [](const auto& a, const auto& b) { return comparer(a, b) < 0; });
    // Case and accents do not separate words: "École" comes before "ecole 2" because it is
    // shorter, and "Ecoles" after it because a space sorts before "s".
    EXPECT_THAT(noms, ElementsAre("", "abidjan", "École", "ecole 2", "Ecoles", "Étude", "Garage", "zoo"));
    // Characters are counted, not bytes: this word takes eight bytes in UTF-8.
    EXPECT_EQ(nb_caracteres("Yorùbá"), 6u);
    EXPECT_EQ(premiers_caracteres("中文字", 2), "中文");
    EXPECT_EQ(rogner("\u202F\t été \u00A0"), "été");
    EXPECT_EQ(en_utf8(en_points("a\xFFz")), "a\uFFFDz");
    EXPECT_THAT(decouper("a,,b", ","), ElementsAre("a", "", "b"));
    EXPECT_EQ(remplacer("a%%b", "%%", "%"), "a%b");
}

TEST(Dates, calcul_et_affichage) {
    // February has no 31st, so the day is brought back to the last of the month.
    EXPECT_EQ((Date{2024, 1, 31}.plus_mois(1).texte()), "2024-02-29");
    EXPECT_EQ((Date{2026, 1, 15}.plus_mois(-1).texte()), "2025-12-15");
    EXPECT_EQ((Date{2024, 3, 1} - Date{2024, 2, 1}), 29);
    EXPECT_EQ((Date{2026, 12, 31}.jour_semaine()), 4);
    EXPECT_EQ(Date::lire("2024-02-05 10:00:00"), (Date{2024, 2, 5}));
    for (const char* faux : {"", "2024-02-30", "05/02/2024", "2024-2-5xx"}) EXPECT_FALSE(Date::lire(faux)) << faux;

    // The sum passes midnight into 29 February, and the fraction of a second is not shown.
    EXPECT_EQ(horodatage(*lire_instant("2024-02-28 23:59:30.1250") + std::chrono::seconds(40)), "2024-02-29 00:00:10");
    for (const char* faux : {"", "2024-02-28", "2024-02-28 24:00:00", "2024-02-28 1x:00:00"})
        EXPECT_FALSE(lire_instant(faux)) << faux;

    EXPECT_EQ(fmt_date("2024-03-05 14:07:09", true), "05/03/2024 14:07");
    EXPECT_EQ(fmt_date("2024-03-05 14:07:09"), "05/03/2024");
    // A text that is not in the stored form comes back unchanged.
    EXPECT_EQ(fmt_date("05/03/2024"), "05/03/2024");
}

TEST(Dates, ce_que_l_on_tape) {
    // Gives the month and year that are not typed: "7" is 7 November 2026. "5-3" stays in 2026
    // although March is already past. Four digits are a day and a month, so "2026" would need a
    // month 26 and is refused.
    const Date repere{2026, 11, 20};
    for (auto [texte, attendu] : {std::pair{"5/3/2024", "2024-03-05"},
                                  {"05.03.24", "2024-03-05"},
                                  {"050324", "2024-03-05"},
                                  {"05032024", "2024-03-05"},
                                  {"2024-03-05", "2024-03-05"},
                                  {"5-3", "2026-03-05"},
                                  {" 7 ", "2026-11-07"},
                                  {"1503", "2026-03-15"},
                                  {"3112", "2026-12-31"},
                                  {"2026", ""},
                                  {"153", ""},
                                  {"150/3/2024", ""},
                                  {"5/3/202", ""},
                                  {"1/1/85", "1985-01-01"},
                                  {"31/2/2024", ""},
                                  {"", ""},
                                  {"5/", ""},
                                  {"hier", ""},
                                  {"1/2/3/4", ""}}) {
        const auto lue = lire_date_saisie(texte, repere);
        EXPECT_EQ(lue ? lue->texte() : "", attendu) << texte;
    }
}

TEST(Dates, une_boite_perime_a_la_fin_de_son_mois) {
    // A month and a year give the last day of that month, 29 in February 2028, while a full date
    // keeps its day. "0628" cannot be day 6 of month 28, so it is June 2028; "1503" cannot be
    // month 15, so it is 15 March of the reference year; "3102" fits neither.
    for (auto [texte, attendu] : {std::pair{"02/2028", "2028-02-29"},
                                  {"06/28", "2028-06-30"},
                                  {"0628", "2028-06-30"},
                                  {"122028", "2028-12-31"},
                                  {"15/06/2028", "2028-06-15"},
                                  {"1503", "2026-03-15"},
                                  {"13/2028", ""},
                                  {"3102", ""},
                                  {"06/2028/", ""},
                                  {"06/", ""}}) {
        const auto lue = lire_peremption_saisie(texte, {2026, 11, 20});
        EXPECT_EQ(lue ? lue->texte() : "", attendu) << texte;
    }
}

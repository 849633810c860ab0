// What a family hands on to its branch.

#include "services/articles/familles_service.h"

#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

namespace {

class Familles : public DroitsDeTest {};
SUR_CHAQUE_MOTEUR(Familles);

}  // namespace

TEST_P(Familles, ce_que_la_caisse_vend_vaut_pour_toute_la_branche) {
    role("CHEF", {{"articles", {"UPDATE"}}});
    connecter("awa", {"CHEF"});
    // Each family gets one article named after it, A-VIVRES for VIVRES and so on. SAVONS stands
    // outside the branch as a witness that must not change.
    for (const auto& [code, parente] : {std::pair{"VIVRES", ""}, {"CEREALES", "VIVRES"}, {"SAVONS", ""}}) {
        creer(FAMILLES_ARTICLES, {{"code", code}, {"libelle", code}, {"famille_parente_code", parente}});
        creer(ARTICLES, {{"code", std::string("A-") + code}, {"designation", code}, {"famille_code", code}});
    }
    const auto vendus = [&] { return trouver(ARTICLES, {.condition = "disponible_pos = 1"}); };
    // Counts what would change without writing it. The two articles are A-VIVRES and A-CEREALES;
    // the one family is CEREALES, since the family passed in is not counted.
    const auto autres = familles_service::a_aligner_pos(db, "VIVRES", false);
    EXPECT_EQ(autres.articles, 2);
    EXPECT_EQ(autres.familles, 1);

    EXPECT_EQ(familles_service::repercuter_disponible_pos(db, "VIVRES", false).articles, 2);
    EXPECT_THAT(vendus(), testing::ElementsAre("A-SAVONS"));
    EXPECT_TRUE(familles_service::a_aligner_pos(db, "VIVRES", false).aucun());
}

TEST_P(Familles, ce_qui_existe_suit_la_societe_quand_on_le_demande) {
    role("CHEF", {{"articles", {"UPDATE"}}});
    connecter("awa", {"CHEF"});
    creer(FAMILLES_ARTICLES, {{"code", "VIVRES"}, {"libelle", "Vivres"}, {"vendre_en_negatif", 0}});
    // RIZ is the only article to change: SEL already allows negative sales, and SIROP is managed
    // by batches, so it keeps 0. The family VIVRES accounts for the one family counted.
    for (const auto& [code, negatif, lots] : {std::tuple{"RIZ", 0, 0}, {"SIROP", 0, 1}, {"SEL", 1, 0}})
        creer(ARTICLES, {{"code", code}, {"designation", code}, {"vendre_en_negatif", negatif}, {"gere_lots", lots}});
    const auto suivis = familles_service::repercuter_vente_negative(db, true);
    EXPECT_EQ(std::pair(suivis.articles, suivis.familles), std::pair(std::int64_t{1}, std::int64_t{1}));
    EXPECT_THAT(trouver(ARTICLES, {.condition = "vendre_en_negatif = 1"}), testing::UnorderedElementsAre("RIZ", "SEL"));
    // The count must leave out SIROP just as the update does, or it would never come down to
    // nothing.
    EXPECT_TRUE(familles_service::a_aligner_negatif(db, true).aucun());
}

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
    for (const auto& [code, parente] : {std::pair{"VIVRES", ""}, {"CEREALES", "VIVRES"}, {"SAVONS", ""}}) {
        creer(FAMILLES_ARTICLES, {{"code", code}, {"libelle", code}, {"famille_parente_code", parente}});
        creer(ARTICLES, {{"code", std::string("A-") + code}, {"designation", code}, {"famille_code", code}});
    }
    const auto vendus = [&] { return trouver(ARTICLES, {.condition = "disponible_pos = 1"}); };
    const auto autres = familles_service::a_aligner_pos(db, "VIVRES", false);
    EXPECT_EQ(autres.articles, 2);
    EXPECT_EQ(autres.familles, 1);

    EXPECT_EQ(familles_service::repercuter_disponible_pos(db, "VIVRES", false).articles, 2);
    EXPECT_THAT(vendus(), testing::ElementsAre("A-SAVONS"));
    EXPECT_TRUE(familles_service::a_aligner_pos(db, "VIVRES", false).aucun());
}

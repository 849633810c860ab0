// Finding the article of a line.

#include "services/articles/recherche_articles.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

using namespace recherche_articles;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class RechercheArticles : public SocieteDeTest {
protected:
    // Each article covers one case: RIZ-1 has a barcode and stock in two depots, RIZ-2 is
    // inactive, the code 618A2 begins with the barcode of RIZ-1, and NET belongs to a subscription
    // family.
    RechercheArticles() {
        creer(FAMILLES_ARTICLES, {{"code", "ABO"}, {"libelle", "Forfaits"}, {"est_abonnement", 1}});
        creer(ARTICLES, {{"code", "RIZ-1"}, {"designation", "Riz parfumé"}, {"code_barre", "618A"}, {"gere_lots", 1}});
        creer(ARTICLES, {{"code", "RIZ-2"}, {"designation", "Riz brisé"}, {"est_actif", 0}});
        creer(ARTICLES, {{"code", "618A2"}, {"designation", "Été indien"}});
        creer(ARTICLES, {{"code", "NET"}, {"designation", "Internet"}, {"famille_code", "ABO"}});
        for (const auto& [depot, quantite] : {std::pair{"DEPOT-PRINCIPAL", 5}, {"PORT", 3}}) {
            // The main depot is already there, so only the other is created. The conversion to
            // std::string matters: comparing two const char* would compare addresses, not text.
            if (depot != std::string("DEPOT-PRINCIPAL")) creer(DEPOTS, {{"code", depot}, {"libelle", depot}});
            db.insert("stocks", {{"article_code", "RIZ-1"}, {"depot_code", depot}, {"quantite_reelle", quantite}});
        }
    }
    std::string scanner(std::string_view texte) {
        const auto article = chercher_article(db, texte);
        return article ? article->code : "";
    }
    std::vector<std::string> trouver(const Filtre& filtre) {
        std::vector<std::string> codes;
        for (const auto& article : rechercher_articles(db, filtre)) codes.push_back(article.code);
        return codes;
    }
};
SUR_CHAQUE_MOTEUR(RechercheArticles);

}  // namespace

TEST_P(RechercheArticles, un_code_ou_un_code_barres) {
    EXPECT_EQ(scanner(" riz-1 "), "RIZ-1");
    EXPECT_EQ(scanner("618a"), "RIZ-1");
    // A scan needs the whole code or barcode, not a part or the name, and ignores inactive and
    // subscription articles. The SQL wildcards % and _ must count as ordinary characters.
    for (const char* rien : {"", "RIZ", "RIZ-2", "NET", "riz%", "______", "Riz parfumé"}) EXPECT_EQ(scanner(rien), "") << rien;
    EXPECT_EQ(scanner(std::string(300, 'x')), "");
    // Without a depot the stock is the sum over all of them, 5 + 3.
    EXPECT_EQ(chercher_article(db, "RIZ-1")->stock_disponible, 8);
    EXPECT_FALSE(chercher_article(db, "RIZ-1")->vendre_en_negatif);
    // Reading by code, unlike scanning, also returns an inactive article.
    EXPECT_FALSE(lire(db, "riz-2")->est_actif);
}

TEST_P(RechercheArticles, une_partie_du_nom) {
    EXPECT_THAT(trouver({}), ElementsAre("618A2", "RIZ-1"));
    EXPECT_THAT(trouver({.texte = "PARFUM"}), ElementsAre("RIZ-1"));
    // The text is looked for in the barcode too: it begins the code 618A2 and is the barcode of
    // RIZ-1.
    EXPECT_THAT(trouver({.texte = "618a"}), ElementsAre("618A2", "RIZ-1"));
    EXPECT_THAT(trouver({.texte = "été"}), ElementsAre("618A2"));
    EXPECT_THAT(trouver({.abonnement = true}), ElementsAre("NET"));
    // Subscription articles are left out by default, even when their own family is asked for;
    // nullopt lifts that filter.
    EXPECT_THAT(trouver({.famille_code = "ABO"}), IsEmpty());
    EXPECT_THAT(trouver({.famille_code = "ABO", .abonnement = std::nullopt}), ElementsAre("NET"));
    // With a depot in the filter the stock is that of the depot alone, 3 and not 8.
    EXPECT_EQ(rechercher_articles(db, {.texte = "riz", .depot_code = "PORT"}).front().stock_disponible, 3);
    EXPECT_EQ(rechercher_articles(db, {}, 1).size(), 1);
    // What was typed in full comes first, were it on the last page.
    creer(ARTICLES, {{"code", "SAC"}, {"designation", "Sac"}});
    // This article contains "sac" in its code and has "Riz" as its full name, so it comes second
    // for one search and first for the other. With a limit of 1 the ranking must be done before
    // the cut, or the full match could be lost.
    creer(ARTICLES, {{"code", "A-SAC"}, {"designation", "Riz"}});
    EXPECT_THAT(trouver({.texte = "sac"}), ElementsAre("SAC", "A-SAC"));
    EXPECT_THAT(trouver({.texte = "riz"}), ElementsAre("A-SAC", "RIZ-1"));
    EXPECT_EQ(rechercher_articles(db, {.texte = "sac"}, 1).front().code, "SAC");
}

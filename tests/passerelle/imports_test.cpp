/*
 * Sends records made on a phone without connection, then brings them in at the desk. A lot is
 * first deposited through the gateway and waits. apercu then shows what would become of each
 * record, and importer takes the chosen ones and reports what was created, skipped, refused or
 * rejected. Photos are sent between the two steps and must reach the right article.
 */
#include "passerelle/imports.h"

#include "aide/photos_de_test.h"
#include "images/photos.h"
#include "passerelle/telephone_de_test.h"
#include "services/societe/fichiers_societe.h"
#include "utils/crypto.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

namespace {

class Imports : public TelephoneDeTest {
protected:
    // at throws when the answer has no result, so a refused deposit ends the test here.
    std::int64_t deposer(const Json& lot) { return operer("imports.deposer", lot).corps.at("resultat").at("lot"); }
};
SUR_CHAQUE_MOTEUR(Imports);

}  // namespace

TEST_P(Imports, ce_qui_fut_cree_sans_connexion_entre_apres_examen) {
    // With both automatic codes off, the code comes from the phone: a1 becomes A1.
    option("generation_auto_ref_article", 0);
    option("generation_auto_code_client", 0);
    article("RIZ", 1000);
    appairer();
    connecter_mobile("ines", {{"articles", {"CREATE"}}});
    const std::int64_t lot =
        deposer({{"familles", {{{"code_mobile", "f1"}, {"libelle", "Épicerie  fine"}}}},
                 {"articles",
                  {{{"code_mobile", "a1"}, {"designation", "Miel"}, {"famille_code_mobile", "f1"}, {"prix_vente_ht", 2500}},
                   {{"code_mobile", "a2"}, {"designation", "riz"}},
                   {{"code_mobile", "a3"}, {"designation", "Refusé"}, {"prix_vente_ht", -1}},
                   {{"code_mobile", "a4"}, {"designation", "Pas voulu"}}}},
                 {"clients", {{{"code_mobile", "c1"}, {"raison_sociale", "Chez Paul"}}}}});
    // One family, four articles and one client. Index 2 is therefore the second article, "riz",
    // which the desk already has as RIZ in spite of the small letters.
    ASSERT_THAT(imports::apercu(db, lot), SizeIs(6));
    EXPECT_EQ(imports::apercu(db, lot)[2].action, "déjà au bureau");

    // The numbers are positions within each table. Article 3 is not chosen and so is rejected,
    // article 1 is skipped as already there, and article 2 fails on its negative price without
    // stopping the others.
    const auto bilans = imports::importer(db, lot, {{"familles", {0}}, {"articles", {0, 1, 2}}, {"clients", {0}}});
    EXPECT_THAT(bilans.at("familles").crees, ElementsAre("Épicerie fine (EPICERIEFINE)"));
    EXPECT_THAT(bilans.at("articles").crees, ElementsAre("Miel (A1)"));
    EXPECT_THAT(bilans.at("articles").passes, ElementsAre("riz"));
    EXPECT_THAT(bilans.at("articles").refuses, ElementsAre(Pair("Refusé", testing::HasSubstr("négative"))));
    EXPECT_THAT(bilans.at("articles").rejetes, ElementsAre("Pas voulu"));
    // The article named its family by the phone's code, f1, and must end up with the code the
    // family was given.
    EXPECT_EQ(db.fetch_scalar("SELECT famille_code FROM articles WHERE code = 'A1'").texte(), "EPICERIEFINE");
    EXPECT_THAT(imports::en_attente(db), IsEmpty());
    // A lot comes in once: nothing of it waits any longer.
    EXPECT_THROW(imports::importer(db, lot, {}), ErreurMetier);
}

TEST_P(Imports, une_photo_suit_son_article) {
    option("generation_auto_ref_article", 0);
    appairer();
    connecter_mobile("ines", {{"articles", {"CREATE"}}});
    // A/1 and A_1 could become the same name once the slash is replaced. The photo is sent for the
    // first alone, and the second must end without one.
    const std::int64_t lot = deposer(
        {{"articles", {{{"code_mobile", "A/1"}, {"designation", "Miel"}}, {{"code_mobile", "A_1"}, {"designation", "Cire"}}}}});
    const std::string jpeg = crypto::en_base64(photo_de_telephone(base.dossier().chemin(), 40, 30, 1));
    const auto photo = [&](const char* code, const std::string& image) {
        return refus(operer("imports.photo", {{"lot", lot}, {"code_mobile", code}, {"jpeg", image}}));
    };
    EXPECT_EQ(photo("A/1", jpeg), "201");
    EXPECT_EQ(photo("ailleurs", jpeg), "400 SAISIE");
    EXPECT_EQ(photo("A/1", crypto::en_base64("GIF89a")), "400 SAISIE");
    // The JPEG with a megabyte of filler behind it is accepted, but what is kept on disk must be
    // within POIDS_MAX.
    EXPECT_EQ(photo("A/1", crypto::en_base64(crypto::lire_base64(jpeg).value() + std::string(1 << 20, 'x'))), "201");
    for (const auto& recue : std::filesystem::recursive_directory_iterator(fichiers_societe::images(db)))
        EXPECT_TRUE(recue.is_directory() || recue.file_size() <= photos::POIDS_MAX) << recue << " waits at its full weight";
    imports::importer(db, lot, {{"articles", {0, 1}}});
    EXPECT_FALSE(db.fetch_one("SELECT id FROM articles WHERE designation = 'Miel' AND image_principale IS NULL"));
    EXPECT_TRUE(db.fetch_one("SELECT id FROM articles WHERE designation = 'Cire' AND image_principale IS NULL"))
        << "two records whose names look alike";
}

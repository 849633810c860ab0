// The codes proposed for new records.

#include "services/societe/generateur_codes.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"
#include "modules/societe_model.h"
#include "services/articles/codes_barres.h"
#include "services/droits/rbac.h"

#include <gmock/gmock.h>

using namespace generateur_codes;

namespace {

class GenerateurCodes : public SocieteDeTest {
protected:
    // The options() helper updates the row with id 1, and an UPDATE creates no row, so the options
    // are loaded before any test changes them.
    GenerateurCodes() { societe_model::options(db); }
    void article(const std::string& code, const std::string& code_barre = {}) {
        creer(ARTICLES, {{"code", code}, {"designation", code}, {"code_barre", code_barre}});
    }
    void options(const Row& valeurs) { db.update("options_logiciel", valeurs, "id = 1"); }
    // Creates a family under a fresh code (F1, F2, …), so one test can make several, and returns
    // that code for the generators. The given columns are set over the code and label.
    std::string famille(const Row& valeurs) {
        const std::string code = "F" + std::to_string(++familles_);
        creer(FAMILLES_ARTICLES, Row{{"code", code}, {"libelle", code}}.mettre(valeurs));
        return code;
    }

private:
    int familles_ = 0;
};
SUR_CHAQUE_MOTEUR(GenerateurCodes);

}  // namespace

TEST_P(GenerateurCodes, references_d_articles) {
    EXPECT_EQ(generer_reference_article(db), "ART-000001");
    // The highest number behind the prefix counts, not the last one entered: 41 beats 7, and
    // AUTRE-99 has another prefix, so 42 follows.
    for (const char* code : {"ART-000041", "ART-7", "AUTRE-99"}) article(code);
    EXPECT_EQ(generer_reference_article(db), "ART-000042");
    article("ART-1000000");
    EXPECT_EQ(generer_reference_article(db), "ART-1000001");
    article("ART-99999999999999999999B9");  // more than 64 bits
    // The result is one more than fifteen nines, so an overlong run of digits is cut short instead
    // of overflowing. What follows the letter B is ignored.
    EXPECT_EQ(generer_reference_article(db), "ART-1000000000000000");

    // The underscore is a wildcard in SQL LIKE. Taken as one, the root A_B would also match AXB50
    // and give 51; only A_B9 may count, hence 10.
    article("A_B9");
    article("AXB50");
    EXPECT_EQ(generer_reference_article(db, famille({{"racine_reference", "A_B"}})), "A_B000010");
}

TEST_P(GenerateurCodes, codes_barres_ean) {
    // The last digit is the EAN check digit: for 200000000001 the weighted sum is 2 + 3 × 1 = 5,
    // and 5 more reach 10.
    EXPECT_EQ(generer_code_barre(db), "2000000000015");
    EXPECT_EQ(generer_code_barre(db, "", "ean8"), "20000011");
    article("A", "2000000000015");
    // With twelve digits this is no EAN-13, so it doesn't push the sequence to 10; the next code
    // is still number 2.
    article("B", "200000000099");
    EXPECT_EQ(generer_code_barre(db), "2000000000022");
    article("C", "5901234123457");  // scanned: the next one is another article of its maker
    EXPECT_EQ(generer_code_barre(db), "2000000000022");
    // Only the digits of the root are used, 590. The highest code under it is 590123412345 without
    // its check digit, so 590123412346 follows, with check digit 4.
    options({{"racine_code_barre", "FR-590"}});
    EXPECT_EQ(generer_code_barre(db), "5901234123464");

    // The root is longer than an EAN-13 can hold. It leaves room for nine codes, and the tenth
    // call must throw rather than repeat one or spill over.
    const std::string longue = famille({{"racine_code_barres", "123456789012345"}});
    for (int n = 1; n <= 9; ++n) article("L" + std::to_string(n), generer_code_barre(db, longue));
    EXPECT_THROW(generer_code_barre(db, longue), ErreurMetier);
}

TEST_P(GenerateurCodes, codes_barres_128) {
    options({{"type_code_barres", "CODE128"}});
    EXPECT_EQ(generer_code_barre(db), "00000000000000000001");
    article("A", "2000000000015");
    // Without a check digit the whole existing code is the number: 2000000000015 + 1, padded with
    // zeros to twenty characters.
    EXPECT_EQ(generer_code_barre(db), "00000002000000000016");
    EXPECT_EQ(generer_code_barre(db, famille({{"racine_code_barres", "PRD"}})), "PRD00000000000000001");
    // A root that fills the code is shortened so that four digits still fit. The cut must fall
    // between letters, although É takes two bytes in UTF-8.
    EXPECT_EQ(generer_code_barre(db, famille({{"racine_code_barres", "ÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉ"}})), "ÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉÉ0001");
}

TEST_P(GenerateurCodes, chaque_article_recoit_le_sien) {
    for (const char* code : {"A", "B", "C"}) article(code);
    RbacSession patron;
    patron.login(db, *db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'"));
    const SousSession au_bureau(patron);
    const auto bilan = codes_barres::attribuer(db, codes_barres::cibles(db, codes_barres::Portee::SANS_CODE));
    EXPECT_EQ(bilan.attribues, 3);
    EXPECT_THAT(bilan.echecs, testing::IsEmpty());
    EXPECT_TRUE(codes_barres::cibles(db, codes_barres::Portee::SANS_CODE).empty());
}

TEST_P(GenerateurCodes, codes_de_tiers) {
    EXPECT_FALSE(generation_auto_active(db, Entite::CLIENT));
    proposer_les_codes(db);
    for (const Entite entite : {Entite::CLIENT, Entite::FOURNISSEUR, Entite::EMPLOYE})
        EXPECT_TRUE(generation_auto_active(db, entite));
    options({{"generation_auto_code_client", 0}});
    // A length of 0 falls back to a default width, three digits for employees, and the supplier
    // root replaces the whole prefix, dash included.
    options({{"generation_auto_code_client", 1}, {"longueur_code_employe", 0}, {"racine_code_fournisseur", "F"}});
    EXPECT_TRUE(generation_auto_active(db, Entite::CLIENT));
    EXPECT_EQ(generer_code_tiers(db, Entite::CLIENT), "CLI-000001");
    EXPECT_EQ(generer_code_tiers(db, Entite::FOURNISSEUR), "F000001");
    EXPECT_EQ(generer_code_tiers(db, Entite::EMPLOYE), "EMP-001");
    // The prefix is compared without regard to case on each engine, so cli-000007 counts and 8
    // comes next.
    creer(CLIENTS, {{"code", "cli-000007"}, {"raison_sociale", "Awa"}});
    EXPECT_EQ(generer_code_tiers(db, Entite::CLIENT), "CLI-000008");
}

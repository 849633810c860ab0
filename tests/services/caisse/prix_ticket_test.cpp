// What a counter asks for an article: prices that coins can pay, and taxes that make the whole.

#include "services/caisse/caisse_de_test.h"
#include "services/caisse/catalogue_pos.h"

using testing::HasSubstr;

namespace {

class PrixAuComptoir : public CaisseDeTest {
protected:
    PrixAuComptoir() {
        creer(TYPES_TAXES, {{"code", "T1925"}, {"libelle", "Taxe"}, {"taux_defaut", 19.25}, {"s_applique_vente", 1}});
        option("taxe_defaut_vente", "T1925");
    }
    void decimales(int n) { db.update("parametres_societe", {{"nb_decimales_montant", n}}, "1 = 1"); }
    /// "HT + taxes = TTC" of a line.
    std::string ligne(const LignePanier& demande, const std::string& client = {}) {
        const LigneCalculee l = PrixTicket(db, client).ligne(demande);
        double taxes = 0;
        for (const auto& t : l.taxes) taxes += t.montant_taxe;
        // The detail by tax must add up to the line's own tax total; as the check sits in this
        // helper, each line priced through it is checked too.
        EXPECT_NEAR(taxes, l.total_taxes_ligne, 0.0001);
        return nombre_en_texte(l.total_ligne_ht) + " + " + nombre_en_texte(l.total_taxes_ligne) + " = " +
               nombre_en_texte(l.total_ligne_ttc);
    }
};
SUR_SQLITE(PrixAuComptoir);

}  // namespace

TEST_P(PrixAuComptoir, se_paie_en_pieces) {
    article("RIZ", 1000);
    article("CAFE", 83.86);
    // The rounded price leads and the net is worked back from it: 1192 / 1.1925 = 999.58, and the
    // tax is the remainder, 192.42.
    EXPECT_EQ(ligne({"RIZ"}), "999.58 + 192.42 = 1192");  // 1192.5, to the even coin
    // The unit price is rounded before it is multiplied: 3 x 1192 = 3576, where 3 x 1192.5 would
    // have given 3577.5.
    EXPECT_EQ(ligne({"RIZ", 3}), "2998.74 + 577.26 = 3576");
    // 83.86 with tax is 100.003, so the unit costs 100 and 0.3 of it costs 30.
    EXPECT_EQ(ligne({"CAFE", 0.3}), "25.16 + 4.84 = 30");
    decimales(2);
    EXPECT_EQ(ligne({"RIZ"}), "1000 + 192.5 = 1192.5");
    db.update("clients", {{"est_exonere", 1}}, "code = ?", {"BINTA"});
    EXPECT_EQ(ligne({"RIZ"}, "BINTA"), "1000 + 0 = 1000");
}

TEST_P(PrixAuComptoir, les_remises_ont_un_plafond) {
    article("RIZ", 1000);
    article("PROMO", 1000);
    // The end date in 2999 keeps the promotion from running out under the test.
    creer(PROMOTIONS, {{"code", "P"},
                       {"libelle", "Rentrée"},
                       {"type_remise", "POURCENTAGE"},
                       {"portee", "ARTICLES"},
                       {"valeur", 20},
                       {"date_debut", "2026-01-01"},
                       {"date_fin", "2999-01-01"},
                       {"cumulable_remises_client", 0}});
    creer(PROMOTIONS_ARTICLES, {{"promotion_code", "P"}, {"article_code", "PROMO"}});
    role("VENDEUR", {{"tickets_pos", {"CREATE"}}});
    connecter("issa", {"VENDEUR"});
    option("remise_libre_max", 10);
    EXPECT_EQ(PrixTicket(db).ligne({"RIZ"}).taux_remise, 0);
    // The discount is taken on the line, not on the unit: 3576 less 10 % is 3218.4, rounded to
    // 3218. The ceiling itself is accepted; 10.01 just below is not.
    EXPECT_EQ(ligne({.article_code = "RIZ", .quantite = 3, .remise = 10}), "2698.53 + 519.47 = 3218");
    EXPECT_EQ(refus([&] { ligne({.article_code = "RIZ", .remise = 10.01}); }),
              "Remise de 10,01 % refusée sur « RIZ » : le maximum est de 10 %.");
    // 1192 less 20 % is 953.6, rounded to 954, which is 800 net. As this promotion does not
    // combine with other discounts, the ceiling left to the seller is 0.
    EXPECT_EQ(ligne({"PROMO"}), "800 + 154 = 954");
    EXPECT_THAT(refus([&] { ligne({.article_code = "PROMO", .remise = 1}); }), HasSubstr("le maximum est de 0 %"));
}

TEST_P(PrixAuComptoir, un_prix_ne_se_tape_que_s_il_en_manque) {
    article("RIZ", 1000);
    article("SERVICE", 0, 0, {{"type_article", "SERVICE"}});
    role("VENDEUR", {{"tickets_pos", {"CREATE"}}});
    connecter("issa", {"VENDEUR"});
    EXPECT_EQ(refus([&] { ligne({"SERVICE"}); }), "« SERVICE » n'a pas de prix : saisissez-le.");
    EXPECT_EQ(ligne({.article_code = "SERVICE", .prix_ttc = 500}), "419.29 + 80.71 = 500");
    // A typed price that equals the article's own to the cent is no change: 1192.004 passes as
    // 1192, while 1192.006 is already another price.
    EXPECT_EQ(ligne({.article_code = "RIZ", .prix_ttc = 1192.004}), "999.58 + 192.42 = 1192");
    EXPECT_EQ(refus([&] { ligne({.article_code = "RIZ", .prix_ttc = 1192.006}); }),
              "Le prix de « RIZ » ne se modifie pas au comptoir.");
    // NAN compares false with any number, so a plain "not above zero" test written as quantity <=
    // 0 would let it through. 1e-9 is positive but too small to be a quantity.
    for (const double quantite : std::initializer_list<double>{0, -1, NAN, INFINITY, 1e-9})
        EXPECT_EQ(refus([&] { ligne({"RIZ", quantite}); }), "La quantité doit être supérieure à zéro.") << quantite;
    db.update("articles", {{"disponible_pos", 0}}, "code = ?", {"RIZ"});
    EXPECT_EQ(refus([&] { ligne({"RIZ"}); }), "L'article « RIZ » n'est pas disponible au point de vente.");
    db.update("clients", {{"est_bloque", 1}}, "code = ?", {"BINTA"});
    EXPECT_EQ(refus([&] { ligne({"RIZ"}, "BINTA"); }), "Le client « Binta » est bloqué.");
}

TEST_P(PrixAuComptoir, un_code_barre_passe_avant_un_code) {
    article("619", 1);
    article("RIZ", 1, 0, {{"code_barre", "619"}});
    article("Sel", 1);
    article("CACHE", 1, 0, {{"code_barre", "700"}, {"disponible_pos", 0}});
    // 619 is the code of one article and the barcode of RIZ, and the barcode wins. Spaces around
    // the input and letter case do not matter, % is not a wildcard, and 700 finds nothing because
    // its article is not sold at the counter.
    const struct {
        const char *saisie, *article;
    } cas[] = {{" 619 ", "RIZ"}, {"SEL", "Sel"}, {"riz", "RIZ"}, {"700", ""}, {"%", ""}, {"", ""}};
    for (const auto& [saisie, article] : cas) {
        const auto scanne = catalogue_pos::article_scanne(db, saisie);
        EXPECT_EQ(scanne ? scanne->code : "", article) << saisie;
    }
}

// The taxes of articles and of lines.

#include "services/tarification/taxes_service.h"

#include "modules/modeles.h"
#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

using namespace taxes_service;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Adds three active taxes to TVA18, which the database already holds as the default. RIZ and its
// family have no tax of their own until a test links one.
class Taxes : public DroitsDeTest {
protected:
    Taxes() {
        connecter("awa", {"ADMIN"});
        for (const auto& [code, taux] : {std::pair{"TVA10", 10}, {"TSIL", 5}, {"CSS", 1}})
            creer(TYPES_TAXES, {{"code", code}, {"libelle", code}, {"taux_defaut", taux}});
        creer(FAMILLES_ARTICLES, {{"code", "EPICERIE"}, {"libelle", "Épicerie"}});
        creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}, {"famille_code", "EPICERIE"}});
    }
    void de_l_article(const char* taxe, const Row& autres = {}) {
        creer(TAXES_ARTICLES, Row{{"article_code", "RIZ"}, {"taxe_code", taxe}}.mettre(autres));
    }
    void de_la_famille(const char* taxe, const Row& autres = {}) {
        creer(TAXES_FAMILLES, Row{{"famille_code", "EPICERIE"}, {"taxe_code", taxe}}.mettre(autres));
    }
    /// "CODE rate" of each tax that the article bears.
    std::vector<std::string> taxes(Sens sens = Sens::VENTE) {
        // A resolver is made for each call, so that it reads the links, flags and regime as they
        // are now.
        TaxeResolver resolver(db, sens);
        std::vector<std::string> liste;
        for (const Taxe& taxe : resolver.taxes_pour("RIZ")) liste.push_back(taxe.code + " " + Value(taxe.taux).texte());
        return liste;
    }
    void regime(const Regime& r) { enregistrer_regime(db, r); }
};
SUR_CHAQUE_MOTEUR(Taxes);

// The amounts are listed in the order in which they are calculated, which may differ from the
// order of the taxes given.
struct Cas {
    double net;
    std::vector<Taxe> taxes;
    std::vector<double> montants;
    double coefficient;
};
// One of each kind: a plain rate, a rate on the amount with the other taxes, a fixed sum whose
// taux is an amount, and a rate on half of the base.
const Taxe TVA = {.code = "TVA", .taux = 18}, CSS = {.code = "CSS", .taux = 1, .sur_ttc = true},
           TIMBRE = {.code = "TIMBRE", .taux = 50, .montant_fixe = true}, DEMI = {.code = "DEMI", .taux = 18, .assiette = 50};

}  // namespace

TEST_P(Taxes, l_article_puis_sa_famille_puis_le_defaut) {
    EXPECT_THAT(taxes(), ElementsAre("TVA18 18"));
    // Linked for sales only, so purchases keep the default tax.
    de_la_famille("TVA10", {{"s_applique_achat", 0}});
    EXPECT_THAT(taxes(), ElementsAre("TVA10 10"));
    EXPECT_THAT(taxes(Sens::ACHAT), ElementsAre("TVA18 18"));
    // A custom rate of 0 is a rate and must not give way to the default of 5. Taxes of the article
    // replace those of the family and do not add to them.
    de_l_article("TSIL", {{"taux_personnalise", 0}});
    de_l_article("CSS");
    EXPECT_THAT(taxes(), ElementsAre("CSS 1", "TSIL 0"));
    // With its own taxes inactive, the article counts as having none and the family's apply again.
    db.update("types_taxes", {{"est_actif", 0}}, "code IN ('CSS', 'TSIL')");
    EXPECT_THAT(taxes(), ElementsAre("TVA10 10"));
    db.update("articles", {{"non_soumis_taxes", 1}}, "code = ?", {"RIZ"});
    EXPECT_THAT(taxes(), IsEmpty());
}

TEST_P(Taxes, le_regime_de_la_societe_passe_avant_tout) {
    de_l_article("TVA10");
    regime({.regime = EXONERE});
    EXPECT_THAT(taxes(), IsEmpty());

    // The only tax kept applies to sales, so purchases bear none, and the article's own TVA10 is
    // ignored both ways.
    regime({.regime = EXONERE_SAUF, .taxe_code = "CSS", .domaine = "VENTE"});
    EXPECT_THAT(taxes(), ElementsAre("CSS 1"));
    EXPECT_THAT(taxes(Sens::ACHAT), IsEmpty());
    EXPECT_EQ(motif_taxes_grisees(db), "Société exonérée sauf CSS (Paramètres ▸ Taxes) : cette configuration est ignorée.");

    regime({.regime = ASSUJETTI});
    EXPECT_THAT(taxes(), ElementsAre("TVA10 10"));
    EXPECT_EQ(motif_taxes_grisees(db), "");
    // Going back to the ordinary regime does not erase the tax chosen before.
    EXPECT_EQ(regime_taxes(db).taxe_code, "CSS");

    const auto refus = [&](const Regime& r) {
        try {
            regime(r);
        } catch (const ErreurMetier& e) {
            return std::string(e.what());
        }
        return std::string();
    };
    EXPECT_EQ(refus({.regime = "LIBRE"}), "Assujettissement aux taxes inconnu.");
    EXPECT_EQ(refus({.regime = EXONERE_SAUF, .domaine = ""}), "Choisissez le domaine d'application de la taxe.");
    EXPECT_EQ(refus({.regime = EXONERE_SAUF, .taxe_code = "TVA99"}), "Choisissez la taxe active à appliquer.");
}

TEST_P(Taxes, une_fiche_porte_celles_de_sa_famille_avant_d_etre_enregistree) {
    // A link that is switched off for sales counts as no link, so the family's taxes apply, or the
    // default tax when the family has none. The rows are passed as typed, without being saved.
    const std::vector<Row> aucune = {{{"taxe_code", "TSIL"}, {"s_applique_vente", 0}}};
    EXPECT_EQ(en_clair(taxes_liees(db, Sens::VENTE, aucune, "EPICERIE")), "TVA 18\u00A0%");
    de_la_famille("TVA10");
    EXPECT_EQ(en_clair(taxes_liees(db, Sens::VENTE, aucune, "EPICERIE")), "TVA10 10\u00A0%");
    EXPECT_EQ(en_clair(taxes_liees(db, Sens::VENTE, {{{"taxe_code", "TSIL"}, {"s_applique_vente", 1}}}, "EPICERIE")),
              "TSIL 5\u00A0%");
}

TEST_P(Taxes, la_taxe_de_tous_ne_s_arrete_pas_sans_remplacante) {
    const ActeLibre acte;
    // Returns the first field at fault, or an empty text once saved.
    const auto changer = [&](const char* taxe, const Row& valeurs) {
        BaseModel fiche = *modeles::par_code(db, TYPES_TAXES, taxe);
        return fiche.mettre(valeurs).save() ? "" : fiche.errors().begin()->first;
    };
    // TVA18 is the default, so it can be neither stopped nor withdrawn from sales, though its rate
    // may change. CSS is nobody's default and stops freely.
    EXPECT_EQ(changer("TVA18", {{"est_actif", 0}}), "est_actif");
    EXPECT_EQ(changer("TVA18", {{"s_applique_vente", 0}}), "s_applique_vente");
    EXPECT_EQ(changer("TVA18", {{"taux_defaut", 19}}), "");
    EXPECT_EQ(changer("CSS", {{"est_actif", 0}}), "");
    // Once no default names TVA18, nothing holds it back.
    db.execute("UPDATE options_logiciel SET taxe_defaut_vente = NULL, taxe_defaut_achat = 'TVA10'");
    EXPECT_EQ(changer("TVA18", {{"est_actif", 0}}), "");
}

TEST_P(Taxes, une_lecture_manquee_n_est_pas_une_exoneration) {
    db.execute("DROP TABLE taxes_articles");
    // A failed read has to throw: an empty list would mean that the article bears no tax, and it
    // would be sold without any.
    EXPECT_THROW(taxes(), ErreurBase);
}

TEST(MontantsTaxes, d_une_ligne) {
    // CSS comes last although it is given first, as it needs the others: 1% of 1000 + 180 + 50 is
    // 12.3. The coefficient is 1.18 x 1.01 = 1.1918 and leaves out the fixed stamp, which is due
    // even on a net of 0. DEMI takes 18% of 500. A negative line gives negative taxes, and 0.125
    // is rounded to 0.12.
    for (const auto& [net, taxes, montants, coefficient] : {
             Cas{1000, {}, {}, 1},
             Cas{1000, {CSS, TVA, TIMBRE}, {180, 50, 12.3}, 1.1918},
             Cas{1000, {DEMI}, {90}, 1.09},
             Cas{0, {TVA, TIMBRE}, {0, 50}, 1.18},
             Cas{-1000, {TVA, CSS}, {-180, -11.8}, 1.1918},
             Cas{0.625, {{.code = "T", .taux = 20}}, {0.12}, 1.2},
         }) {
        std::vector<double> calcules;
        for (const auto& taxe : calculer_taxes_ligne(net, taxes)) calcules.push_back(taxe.montant_taxe);
        EXPECT_EQ(calcules, montants) << net;
        // Coefficients are products of decimals, so they are compared with a small tolerance,
        // whereas the amounts above are rounded and must match exactly.
        EXPECT_DOUBLE_EQ(coefficient_ttc(taxes), coefficient) << net;
    }
}

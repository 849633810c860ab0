// What lines and documents come to.

#include "services/documents/ligne_document.h"

#include "base/nombres.h"

#include <gmock/gmock.h>

using taxes_service::Taxe;
using testing::ElementsAre;
using testing::Pair;

namespace {

// Builds a line as the tests need it, with both discounts in percent. Price and discounts are set
// before the taxes are handed over.
LigneDocument ligne(double quantite, double pu_ht, double remise = 0, double pied = 0, std::vector<Taxe> taxes = {}) {
    LigneDocument l;
    l.quantite = quantite;
    l.pu_ht = pu_ht;
    l.remise_pct = remise;
    l.pied_pct = pied;
    l.taxer(taxes);
    return l;
}
// CSS is taken on the amount with TVA included: 1 % of 256.50 + 46.17 is 3.03, not 2.57.
const Taxe TVA = {.code = "TVA", .taux = 18}, CSS = {.code = "CSS", .taux = 1, .sur_ttc = true};

}  // namespace

TEST(MontantsLigne, arrondit_au_pair_sur_la_valeur_exacte) {
    // As doubles, 1.005 and 2.675 lie just below the half and go down. 0.125 is exact, so the even
    // digit decides.
    EXPECT_EQ(ligne(1, 1.005).montant_brut_ht(), 1.0);
    EXPECT_EQ(ligne(1, 2.675).montant_ht(), 2.67);
    EXPECT_EQ(ligne(1, 0.125).montant_ht(), 0.12);
    EXPECT_EQ(ligne(1000, 12.34565).montant_ht(), 12345.6);  // of the unit price to 4 decimals
}

TEST(MontantsLigne, remise_de_la_ligne_puis_remise_de_pied) {
    // 300 less 10 % is 270, and the 5 % is taken on those 270: 13.5. Together the discounts make
    // 43.5, not 15 % of 300.
    const LigneDocument l = ligne(3, 100, 10, 5, {TVA, CSS});
    EXPECT_EQ(l.pu_net(), 90);
    EXPECT_EQ(l.montant_brut_ht(), 300);
    EXPECT_EQ(l.montant_avant_pied(), 270);
    EXPECT_EQ(l.montant_ht(), 256.5);
    EXPECT_EQ(l.montant_remise(), 43.5);
    EXPECT_EQ(l.montant_remise_pied(), 13.5);
    EXPECT_EQ(l.montant_taxes(), 49.2);  // 46.17 + 3.03
    EXPECT_EQ(l.montant_ttc(), 305.7);
}

TEST(MontantsLigne, un_prix_avec_taxes_se_retrouve_avec_elles) {
    const Taxe timbre = {.code = "TIMBRE", .taux = 50, .montant_fixe = true};
    // With 20 000 pieces at 25, a unit price cut to 21.1864 would come to 499 999.04 with TVA.
    // prix_ttc must bring back 500 000, plus the fixed 50.
    for (const auto& [quantite, prix] : {std::pair{1.0, 24.35}, {20'000.0, 25.0}, {3.0, 1500.0}}) {
        LigneDocument l = ligne(quantite, arrondi(prix / 1.18, 6));
        l.prix_ttc = true;
        l.taxer({timbre, TVA});
        EXPECT_EQ(l.montant_ttc(), arrondi(quantite * prix + 50, 2)) << prix;
        EXPECT_EQ(l.taxes.front().montant_taxe, 50);
    }
}

TEST(MontantsLigne, le_document_est_la_somme_de_ses_lignes) {
    // The title adds nothing. Taxes are rounded on each line before they are summed: 17.10 + 0.01.
    LigneDocument titre;
    titre.niveau_section = 1;
    const TotauxDocument t = totaux({titre, ligne(3, 33.335, 0, 5, {TVA}), ligne(1, 0.07, 0, 5, {TVA, CSS})});
    EXPECT_EQ(t.total_ht, 100.07);  // 100 + 0.07: 100.005 lies just below the half
    EXPECT_EQ(t.total_net_ht, 95.07);
    EXPECT_EQ(t.total_remise, 5);
    EXPECT_EQ(t.montant_remise_global, 5);
    EXPECT_EQ(t.total_taxes, 17.11);
    EXPECT_EQ(t.total_ttc, 112.18);
    // A tax that rounds to zero keeps its entry.
    EXPECT_THAT(t.taxes, ElementsAre(Pair(Pair("CSS", 1), 0), Pair(Pair("TVA", 18), 17.11)));
    EXPECT_EQ(totaux({}).total_ttc, 0);
}

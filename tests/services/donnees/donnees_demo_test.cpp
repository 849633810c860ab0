/*
 * Checks that the demonstration data behaves like real entries and can be withdrawn without
 * harming them. Tests call inserer with a small jeu_demo::Taille, mix real and test records, then
 * call retirer with the same Taille, whose mark and letter tell which rows belong to the set.
 * Stock, invoices and payments are compared before and after, and verifier_la_base closes the
 * larger scenarios. The last test creates a whole demonstration company in a file of its own.
 */
#include "services/donnees/donnees_demo.h"

#include "aide/dossier.h"
#include "services/documents/pieces_de_test.h"
#include "services/reglements/reglements_service.h"

using namespace reglements_service;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class JeuDeTest : public PiecesDeTest {
protected:
    /// Enough of everything, in little time.
    static constexpr jeu_demo::Taille PETIT{.marque = "DONNEES_TEST_MAX",
                                            .lettre = 'X',
                                            .familles = 3,
                                            .articles = 20,
                                            .articles_lots = 4,
                                            .depots = 3,
                                            .clients = 5,
                                            .fournisseurs = 3,
                                            .devis = 5,
                                            .ventes = 30,
                                            .achats = 5,
                                            .paiements = 30,
                                            .mouvements = 20,
                                            .employes = 4,
                                            .mois_paie = 2,
                                            .depenses = 10};
    Row paiement(const std::string& numero) { return db.table("reglements").where("numero", "=", numero).first().value(); }
};
SUR_CHAQUE_MOTEUR(JeuDeTest);

}  // namespace

TEST_P(JeuDeTest, se_tient_comme_si_le_logiciel_l_avait_ecrit) {
    const auto n = donnees_demo::inserer(db, PETIT);
    EXPECT_EQ(n.articles, 20);
    EXPECT_EQ(n.factures_vente, 30);
    EXPECT_GE(n.paiements, 30);
    // The number of lots is not fixed here, only its tie to the purchase invoices: 9 invoices, for
    // example, would go with 4 lots.
    EXPECT_EQ(n.lots, n.factures_achat - 5);
    EXPECT_GE(n.paiements_salaire, 4);
    EXPECT_EQ(n.mouvements_divers, 20);
    verifier_la_base();
    EXPECT_THAT(db.fetch_all("SELECT id FROM stocks WHERE quantite_reelle < 0"), IsEmpty());
    // A second set on top of the first is refused, not added to it.
    EXPECT_THROW(donnees_demo::inserer(db, PETIT), ErreurMetier);
}

TEST_P(JeuDeTest, s_en_va_et_rend_aux_vrais_ce_qu_il_leur_avait_pris) {
    article("RIZ", 1000, 10);
    // A real advance, there before the test data, which may draw on it; its full amount must be
    // available again once the set is withdrawn.
    const std::string avance = regler(db, AVANCE, {.tiers_code = "BINTA", .montant = 100'000'000, .mode_code = "CHQ"});
    donnees_demo::inserer(db, PETIT);
    // A real client buys a real article and a test one, and a test client a real one; a test payment pays a real invoice.
    const std::string melee = enregistrer(
        "FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}, {{"article_code", "ARTX-000001"}, {"quantite", 1}}}, true);
    const std::string vraie = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 3}}}, true);
    const double du = entete(vraie).reel("total_ttc");
    const std::string faux =
        regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = du, .mode_code = "CHQ", .facture_numero = vraie});
    // The mark in the notes turns this payment into one of the set, so retirer must delete it and
    // leave the real invoice unpaid again.
    db.update("reglements", {{"notes", PETIT.marque}}, "numero = ?", {faux});
    // The opposite case: a real payment on an invoice that will disappear. The payment must stay,
    // with its money available.
    const std::string vrai =
        regler(db, ENCAISSEMENT,
               {.tiers_code = "BINTA", .montant = entete(melee).reel("total_ttc"), .mode_code = "ESP", .facture_numero = melee});
    // A real article now points at a test depot and a test family; withdrawing these must not take
    // RIZ with them.
    db.execute("UPDATE articles SET depot_defaut_code = 'DEPX-001', famille_code = 'FAMX-001' WHERE code = 'RIZ'");
    // 10 in stock, less 2 on the mixed invoice and 3 on the real one.
    ASSERT_EQ(stock("RIZ"), 5);
    ASSERT_EQ(entete(vraie).reel("montant_restant"), 0);

    donnees_demo::retirer(db, PETIT);
    EXPECT_EQ(jeu_demo::compter(db, PETIT).total(), 0);
    // The mixed invoice goes away and gives its 2 back: 5 + 2 = 7. The real sale of 3 stands.
    EXPECT_EQ(stock("RIZ"), 7);
    EXPECT_EQ(entete(vraie).reel("montant_restant"), du);
    EXPECT_GT(paiement(vrai).reel("montant_disponible"), 0);
    EXPECT_EQ(paiement(avance).reel("montant_disponible"), 100'000'000);
    EXPECT_THAT(db.fetch_all("SELECT id FROM entetes_documents WHERE numero = ?", {melee}), IsEmpty());
    // The whole table can be expected empty because this test creates no lot of its own.
    EXPECT_THAT(db.fetch_all("SELECT id FROM lots_articles"), IsEmpty());
    verifier_la_base();
}

TEST_P(JeuDeTest, retire_ses_mouvements_de_caisse_et_le_journal_reste_garde) {
    creer(CAISSES, {{"code", "CAI-01"}, {"libelle", "Comptoir"}, {"est_par_defaut", 1}});
    donnees_demo::inserer(db, PETIT);
    const auto mouvements = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM mouvements_caisse").entier(); };
    regler(db, ENCAISSEMENT, {.tiers_code = "BINTA", .montant = 500, .mode_code = "ESP"});
    // The payment bears no mark; it belongs to the set through its client code.
    regler(db, ENCAISSEMENT, {.tiers_code = "CLIX-0001", .montant = 700, .mode_code = "ESP"});
    // Exactly the two payments above: inserting the set wrote no cash movement, so the count after
    // retirer speaks of these two alone.
    ASSERT_EQ(mouvements(), 2);
    donnees_demo::retirer(db, PETIT);
    EXPECT_EQ(mouvements(), 1);
    // retirer had to delete a line from a journal that refuses deletions, so the refusal must be
    // in force again afterwards. The remaining movement gives both statements a row to act on.
    EXPECT_THROW(db.execute("DELETE FROM mouvements_caisse"), ErreurBase);
    EXPECT_THROW(db.execute("UPDATE mouvements_caisse SET montant = 0"), ErreurBase);
}

TEST(SocieteDeDemonstration, ne_prend_la_place_d_aucune_autre) {
    const DossierDeTest dossier;
    const auto fichier = dossier / "probar.vnl";
    {
        const auto db = donnees_demo::creer_societe(fichier);
        EXPECT_TRUE(donnees_demo::est_societe_demo(*db));
        EXPECT_EQ(jeu_demo::compter(*db, jeu_demo::REDUIT).articles, 50);
    }
    EXPECT_THROW(donnees_demo::creer_societe(fichier), ErreurMetier);
    // The failed creation must not remove the file that was already there.
    EXPECT_TRUE(std::filesystem::exists(fichier));
}

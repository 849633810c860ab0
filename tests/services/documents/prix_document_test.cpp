// The discounts and the stored lines of a document.

#include "services/documents/prix_document.h"
#include "services/documents/pieces_de_test.h"

#include "aide/societe_de_test.h"
#include "base/nombres.h"
#include "modules/modeles.h"

#include <gmock/gmock.h>

namespace {

// Built on PiecesDeTest because its test needs an invoice recorded by the service, with the tax
// that the service gave it.
class PrixDocumentTaxes : public PiecesDeTest {};
SUR_CHAQUE_MOTEUR(PrixDocumentTaxes);

// Works on lines computed in memory by prix. They reach the base only when a test calls
// enregistrer(), under the quote D1 that the constructor creates.
class PrixDeDocument : public SocieteDeTest {
protected:
    PrixDeDocument() {
        creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}, {"prix_vente_ht", 1000}});
        creer(PROMOTIONS, {{"code", "SOLDES"}, {"libelle", "Soldes"}, {"date_debut", "2026-01-01"}, {"date_fin", "2026-01-31"}});
        creer(ENTETES_DOCUMENTS, {{"numero", "D1"},
                                  {"type_document", "DEVIS_PROFORMA"},
                                  {"sens", "VENTE"},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", "Awa"}});
    }

    // taxer() comes last, once the quantity, price and discount it works from are set.
    LigneDocument ligne(double quantite, double pu_ht, double remise = 0) {
        LigneDocument l;
        l.document_numero = "D1";
        l.article_code = l.designation = "RIZ";
        l.quantite = quantite;
        l.pu_ht = pu_ht;
        l.remise_pct = remise;
        prix.taxer(l);
        return l;
    }
    // Replaces every stored line and renumbers from 1. The taxes are stored apart, under the id
    // that the insert returns, so the line has to be written first.
    void enregistrer(const std::vector<LigneDocument>& lignes) {
        db.execute("DELETE FROM lignes_documents");
        int numero = 0;
        for (const auto& l : lignes) {
            const Value id = db.insert("lignes_documents", l.vers_base().mettre("numero_ligne", ++numero));
            taxes_service::persister_taxes_ligne(db, id, l.taxes);
        }
    }

    // A member initialiser runs before the constructor's body, so this object exists before RIZ,
    // SOLDES and D1 do. Its date falls within SOLDES.
    PrixDocument prix{db, Sens::VENTE, {"CLI-CASH"}, "2026-01-15"};
};
SUR_SQLITE(PrixDeDocument);

}  // namespace

TEST_P(PrixDeDocument, la_remise_de_pied_remplace_celles_des_lignes) {
    std::vector<LigneDocument> lignes = {ligne(3, 1000, 10), ligne(1, 500), ligne(2, 900)};
    lignes[2].cumulable = false;
    // One line has a discount of its own, 10% of 3000 = 300. The foot would give 5% of 3000 + 500
    // = 175, leaving out the 1800 of the line that is not cumulable.
    const auto choix = comparer_remises(lignes, 5);
    EXPECT_EQ(choix.lignes, 1);
    EXPECT_EQ(choix.remises_lignes, 300);
    EXPECT_EQ(choix.remise_pied, 175);

    // The foot replaces the line's 10% and is not added to it: 3000 less 5% is 2850, taxed at 18%
    // = 513. The line that is not cumulable keeps its 1800.
    prix.appliquer_pied(lignes, 5);
    EXPECT_EQ(lignes[0].montant_ht(), 2850);
    EXPECT_EQ(lignes[0].montant_taxes(), 513);
    EXPECT_EQ(lignes[2].montant_ht(), 1800);
    EXPECT_EQ(totaux(lignes).montant_remise_global, 175);
    // Once a foot discount is set, no line discount is proposed or allowed any more.
    EXPECT_EQ(prix.remise_proposee("RIZ"), 0);
    EXPECT_EQ(prix.plafond_remise("RIZ"), 0);
}

TEST_P(PrixDeDocument, un_document_rouvert_garde_ses_montants) {
    std::vector<LigneDocument> lignes = {ligne(3, 33.335), ligne(1, 500), LigneDocument()};
    lignes[1].cumulable = false;
    lignes[1].promotion_code = "SOLDES";
    lignes[2].niveau_section = 1;
    lignes[2].article_code = "";
    prix.appliquer_pied(lignes, 5);
    // The title was built without ligne(), so it has no document number yet, and
    // charger_lignes("D1") could not find it.
    lignes[2].document_numero = "D1";
    enregistrer(lignes);
    const auto avant = totaux(lignes);

    // Neither the taxes nor the prices of today reach it.
    db.execute("UPDATE types_taxes SET taux_defaut = 20");
    db.execute("UPDATE articles SET prix_vente_ht = 1");
    // A new object, so that nothing prix has kept in memory can hide a value missing from the
    // base.
    PrixDocument rouvert(db, Sens::VENTE, {"CLI-CASH"}, "2026-01-15");
    // The foot is given before the lines are loaded; the first line then shows 5 and the one that
    // is not cumulable 0.
    rouvert.definir_pied(5);
    const auto relues = rouvert.charger_lignes("D1");
    ASSERT_EQ(relues.size(), 3);
    EXPECT_EQ(relues[0].pied_pct, 5);
    EXPECT_EQ(relues[1].pied_pct, 0);
    EXPECT_FALSE(relues[1].cumulable);
    EXPECT_TRUE(relues[2].est_titre());
    const auto apres = totaux(relues);
    EXPECT_EQ(apres.total_ttc, avant.total_ttc);
    EXPECT_EQ(apres.montant_remise_global, avant.montant_remise_global);
    EXPECT_EQ(apres.taxes, avant.taxes);
}

// 12.35 is 12.345679 rounded to two decimals, so it counts as unchanged and the exact price comes
// back. 12.40 is a real change and is kept, as is 12.35 when there is no exact price to compare
// with.
TEST(PrixHtSaisi, garde_le_prix_exact_tant_qu_il_n_est_pas_change) {
    EXPECT_EQ(prix_ht_saisi(12.35, 12.345679), 12.345679);
    EXPECT_EQ(prix_ht_saisi(12.40, 12.345679), 12.40);
    EXPECT_EQ(prix_ht_saisi(12.35, {}), 12.35);
}

TEST_P(PrixDocumentTaxes, une_ligne_enregistree_garde_son_taux) {
    article("RIZ", 1000, 10);
    option("taxe_defaut_vente", "TVA18");
    const std::string numero = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 1}}});
    // Changed after the invoice is recorded: its line must still read 1180, not 1200.
    db.execute("UPDATE types_taxes SET taux_defaut = 20 WHERE code = 'TVA18'");
    PrixDocument prix(db, Sens::VENTE, {"BINTA"}, "2026-03-15");
    auto lignes = prix.charger_lignes(numero);
    EXPECT_EQ(lignes[0].pu_ttc(), 1180);
    // 10% off leaves 900, and 18% of that is 162; the new rate would have given 180.
    prix.appliquer_pied(lignes, 10);
    EXPECT_EQ(lignes[0].montant_taxes(), 162) << "a discount is no reason to tax otherwise";
    prix.changer_client({"BINTA", true});
    prix.taxer(lignes[0]);
    EXPECT_EQ(lignes[0].montant_taxes(), 0);
    prix.changer_client({"BINTA"});
    // Going back to a taxed client and dropping what prix remembers makes taxer() use the current
    // rate. The 180 expected below is 20% of the discounted 900, not 18% of 1000.
    prix.invalidate();
    prix.taxer(lignes[0]);
    EXPECT_EQ(lignes[0].montant_taxes(), 180) << "as the user asked";
}

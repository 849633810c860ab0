// What a document hands on to those that are made of it, and what it keeps.

#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"

using documents_service::dupliquer;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

// Copies documents into other types and checks what goes along: components, lots, taxes, notes,
// project. Each test sets up a stock it can count, makes an original, copies it with dupliquer(),
// then reads the lines of the copy and the stock that remains. The carton of 12 from the
// constructor makes a line of 1 stand for 12 units, so a mistake between packs and units shows at
// once.
class Copies : public PiecesDeTest {
protected:
    Copies() { carton = creer(CONDITIONNEMENTS, {{"code", "CRT"}, {"libelle", "Carton"}, {"quantite_contenu", 12}}).cle(); }

    Value carton;
};
SUR_CHAQUE_MOTEUR(Copies);

}  // namespace

TEST_P(Copies, un_devis_d_un_carton_de_kits_sort_tous_leurs_composants) {
    article("LAMPE", 500, 40);
    article("PILE", 50, 0, {{"gere_lots", 1}});
    // The lots are entered with the later expiry first, so that taking them in order of entry
    // would give B and not A.
    lot("PILE", "B", 10, "2999-03-31");
    lot("PILE", "A", 60, "2999-01-31");
    kit("COFFRET", 2000, {{.code = "LAMPE"}, {.code = "PILE", .quantite = 4}});
    const std::string devis = enregistrer("DEVIS_PROFORMA", {{{"article_code", "COFFRET"}, {"conditionnement_id", carton}}});
    const std::string facture = dupliquer(db, devis, "FACTURE_VENTE");
    // One carton is 12 kits, each with 1 lamp and 4 batteries: 12 and 48. The 48 all come from A,
    // which expires first and holds 60.
    EXPECT_THAT(lignes(facture), ElementsAre("COFFRET × 1", "LAMPE × 12", "PILE × 48 (A)"));
    EXPECT_EQ(stock("LAMPE"), 28);
    // The components are listed but add nothing to the price of the kit.
    EXPECT_EQ(entete(facture)["total_ttc"], entete(devis)["total_ttc"]);

    // From one to another: the components follow, are left out, or come back.
    const std::string commande = dupliquer(db, facture, "BON_COMMANDE_CLI", {.liee = false});
    // The order keeps the components but not the lot.
    EXPECT_THAT(lignes(commande), ElementsAre("COFFRET × 1", "LAMPE × 12", "PILE × 48"));
    // 28 lamps in stock less the 12 that the order holds. The stock itself does not move.
    EXPECT_EQ(disponible("LAMPE"), 16);
    EXPECT_THAT(lignes(dupliquer(db, facture, "DEVIS_PROFORMA")), ElementsAre("COFFRET × 1"));

    // Short of its last component, it leaves nothing, and spends no number.
    documents_service::annuler(db, commande, "Erreur");
    // The cancelled order has freed its lamps, so 28 are there for the 12 needed. But only 12 + 10
    // = 22 batteries remain for 48, and the refusal comes after the first component has been
    // found.
    EXPECT_THAT(refus([&] { dupliquer(db, devis, "FACTURE_VENTE"); }), HasSubstr("Quantité demandée : 48"));
    EXPECT_THAT(refus([&] { dupliquer(db, devis, "BON_RECEPTION"); }), HasSubstr("« COFFRET » est un article composé"));
    // The second invoice gets the second number, so the refused copy took none.
    EXPECT_THAT(enregistrer("FACTURE_VENTE", {{{"article_code", "LAMPE"}}}), EndsWith("000002"));
    verifier_la_base();
}

TEST_P(Copies, une_ligne_se_partage_entre_ses_lots_au_centime_pres) {
    // The unit price is not rounded, so a carton of 12 comes back to 1000, and to 900 after the 10
    // percent discount.
    article("LAIT", 1000.0 / 12, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 5, "2999-01-31");
    lot("LAIT", "B", 20, "2999-03-31");
    const std::string devis =
        enregistrer("DEVIS_PROFORMA", {{{"article_code", "LAIT"}, {"conditionnement_id", carton}, {"remise", 10}}});
    // Stores a tax one cent above 18 percent of 900, which is 162. A copy that worked it out
    // afresh would lose that cent.
    db.execute("UPDATE taxes_lignes_documents SET montant_taxe = 162.01");  // as an older version rounded it
    db.execute("UPDATE lignes_documents SET total_taxes_ligne = 162.01, total_ligne_ttc = 1062.01");

    const auto parts = [&](const std::string& numero) {
        std::vector<std::string> textes;
        for (const Row& l : db.fetch_all("SELECT * FROM lignes_documents WHERE document_numero = ? ORDER BY id", {numero}))
            textes.push_back(l.texte("quantite_livree") + " de " + l.texte("lot_numero") + " : " + l.texte("total_ligne_ht") +
                             " + " + l.texte("total_taxes_ligne"));
        return textes;
    };
    // A has only 5 of the 12, B gives 7. 900 is split into 375 and 525. The tax of A is 162.01 x 5
    // / 12, rounded to 67.5, and B bears the other 94.51, so the parts still add up to 162.01.
    EXPECT_THAT(parts(dupliquer(db, devis, "FACTURE_VENTE")), ElementsAre("5 de A : 375 + 67.5", "7 de B : 525 + 94.51"));
    // A is used up and B has 13 left, enough for the whole carton. The line is not split, and so
    // keeps its quantity of 1 carton.
    EXPECT_THAT(parts(dupliquer(db, devis, "FACTURE_VENTE")), ElementsAre("1 de B : 900 + 162.01"));  // a carton of one lot
    // 25 came in and two cartons went out: 25 - 24 = 1.
    EXPECT_EQ(stock("LAIT"), 1);
}

TEST_P(Copies, ce_qui_est_propre_a_l_origine_y_reste) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    // Its goods left with the tickets of a till.
    db.execute("UPDATE lignes_documents SET depot_code = NULL");
    db.execute("UPDATE entetes_documents SET impact_stock = 0, depot_code = NULL");
    EXPECT_EQ(stock("RIZ"), 10);
    db.insert("projets", {{"code", "P1"}, {"libelle", "Clos"}, {"cloture", 1}});
    db.insert("projets", {{"code", "P2"}, {"libelle", "Ouvert"}});
    db.execute("UPDATE entetes_documents SET notes_internes = 'Fragile'");
    // The original has no effect on stock, so its cancellation must not bring goods back.
    documents_service::annuler(db, facture, "Erreur");
    // A closed project is not handed on to the copy, which is left without any; an open one is.
    for (const auto& [projet, attendu] : {std::pair("P1", ""), {"P2", "P2"}}) {
        db.update("entetes_documents", {{"projet_code", projet}}, "numero = ?", {facture});
        const Row copie = entete(dupliquer(db, facture, "FACTURE_VENTE"));
        EXPECT_EQ(copie.texte("notes_internes"), "Fragile");
        EXPECT_EQ(copie.texte("projet_code"), attendu);
    }
    // 10 less two copies of 2 each. The copies take their goods from the stock, although the
    // original was marked as not doing so.
    EXPECT_EQ(stock("RIZ"), 6);
    verifier_la_base();
}

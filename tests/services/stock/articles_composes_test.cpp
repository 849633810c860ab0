// Kits: their composition, what they take out of the stock, and how documents copy them.

#include "services/stock/articles_composes_service.h"

#include "services/stock/stock_de_test.h"
#include "services/tarification/taxes_service.h"

using namespace articles_composes_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Checks what a kit does to stock, cost and documents by way of its components. The tests build
// kits with kit(), inner kits first, because a component not yet known is created there as a plain
// article. Copies go through copier(), which writes the header and the lines in one block, so that
// a refused copy can be shown to leave no lines and no stock change. Later steps of a test build
// on the stock and documents left by the earlier ones, so their order matters.
class Kits : public StockDeTest {
protected:
    void kit(const std::string& code, const std::vector<Composant>& composants) {
        // An article that already exists keeps its settings, so a test can first create a
        // component of a special kind, such as the service POSE. The missing ones must be there
        // before the composition is saved, since saving throws on an unknown code.
        if (!modeles::par_code(db, ARTICLES, code)) article(code, {{"type_article", "COMPOSE"}});
        for (const auto& c : composants)
            if (!modeles::par_code(db, ARTICLES, c.code)) article(c.code);
        enregistrer_composition(db, code, composants);
    }
    std::string besoins(const std::string& code, double quantite = 1) {
        std::vector<std::string> textes;
        for (const auto& b : exploser(db, code, quantite)) textes.push_back(b.code + " " + nombre_en_texte(b.quantite));
        return joindre(textes, ", ");
    }
    /// What transforming a document does of its lines.
    void copier(const std::string& source, const std::string& cible, const std::string& type) {
        db.bloc([&] {
            piece(cible, type);
            copier_lignes_document(db, db.fetch_all("SELECT * FROM lignes_documents WHERE document_numero = ?", {source}), cible,
                                   type);
        });
    }
    std::vector<std::string> contenu(const std::string& numero, const std::string& colonnes) {
        return lignes("SELECT " + colonnes + " FROM lignes_documents WHERE document_numero = ? ORDER BY numero_ligne", {numero});
    }
};
SUR_CHAQUE_MOTEUR(Kits);

}  // namespace

TEST_P(Kits, un_kit_sort_ses_composants_jusqu_au_dernier) {
    kit("PILES", {{.code = "PILE", .quantite = 3}});
    kit("COFFRET", {{.code = "PILES", .quantite = 2}, {.code = "PILE"}, {.code = "RUBAN", .est_optionnel = true}});
    // The 2 PILES hold 3 each and one more PILE is added directly: 2 × 3 + 1 = 7. RUBAN is
    // optional and takes no part.
    EXPECT_EQ(besoins("COFFRET"), "PILE 7");
    EXPECT_EQ(besoins("COFFRET", 2), "PILE 14");
    EXPECT_EQ(besoins("PILE", 3), "PILE 3");
    // Both calls look one level away, without exploding: the optional RUBAN is listed, and PILE is
    // found directly in PILES and in COFFRET.
    EXPECT_THAT(composants(db, "COFFRET"), SizeIs(3));
    EXPECT_THAT(parents(db, "PILE"), SizeIs(2));

    for (const auto& [stock, kits] : {std::pair{6, 0}, {7, 1}, {20, 2}}) {
        // Brings the stock to the wanted level by entering the difference: 6, then 1, then 13.
        // With 7 to a kit, 20 makes 2 kits and leaves 6. The loop variable hides the method
        // stock(), hence this->.
        entrer("PILE", stock - this->stock("PILE"), 10);
        EXPECT_EQ(quantite_assemblable(db, "COFFRET"), kits) << stock;
    }
    EXPECT_EQ(quantite_assemblable(db, "COFFRET", D2), 0);
    db.update("articles", {{"prix_achat_ht", 10.5}}, "code = 'PILE'");
    // 7 × 10.5 from the purchase price; the average cost of the entries, 10, would give 70.
    EXPECT_EQ(cout_revient(db, "COFFRET"), 73.5);

    // A fitting never runs out.
    article("POSE", {{"type_article", "SERVICE"}});
    kit("POSE-PILE", {{.code = "PILE", .quantite = 0.1}, {.code = "POSE"}});
    // The 20 PILE left, at 0.1 each, make 200 kits. POSE has no stock and must not bring this down
    // to 0.
    EXPECT_EQ(quantite_assemblable(db, "POSE-PILE"), 200);

    article("VIDE", {{"type_article", "COMPOSE"}});
    EXPECT_THAT(lignes_composants(db, "VIDE", 1), IsEmpty());
    // With no component to run short, the answer must still be 0 and not an unlimited number.
    EXPECT_EQ(quantite_assemblable(db, "VIDE"), 0);
    // Stored by an import: a kit within itself.
    db.insert("articles_composes", {{"article_compose_code", "VIDE"}, {"composant_code", "VIDE"}, {"quantite", 1}});
    // The row is inserted directly because enregistrer_composition refuses a kit within itself.
    // The explosion must come to an end on such a loop and give no line.
    EXPECT_THAT(lignes_composants(db, "VIDE", 1), IsEmpty());
}

TEST_P(Kits, une_composition_refusee_reste_comme_elle_etait) {
    kit("C", {{.code = "D"}});
    kit("B", {{.code = "C"}});
    kit("A", {{.code = "PILE", .quantite = 2}});
    const auto refus_de = [&](const char* code, const std::vector<Composant>& composants) {
        return refus([&] { enregistrer_composition(db, code, composants); });
    };
    // B holds C, so putting B into C would close the loop C, B, C.
    EXPECT_EQ(refus_de("C", {{.code = "D"}, {.code = "B"}}),
              "Composition circulaire : « B » contient déjà « C », directement ou indirectement.");
    EXPECT_EQ(refus_de("A", {{.code = "D"}, {.code = "D"}}), "« D » figure deux fois dans la composition.");
    EXPECT_EQ(refus_de("A", {{.code = "A"}}), "Un article ne peut pas être son propre composant.");
    // NaN compares false with everything, so a plain test for quantite <= 0 would let it through.
    // The valid D comes first, to show that a good line is not kept when a later one is refused.
    EXPECT_EQ(refus_de("A", {{.code = "D"}, {.code = "PILE", .quantite = std::nan("")}}),
              "La quantité doit être strictement positive.");
    EXPECT_ANY_THROW(enregistrer_composition(db, "A", {{.code = "D"}, {.code = "INCONNU"}}));
    EXPECT_EQ(besoins("A"), "PILE 2");

    EXPECT_EQ(motif_verrou_composition(db, "A"), "");
    piece("DEV-1", "DEVIS_PROFORMA");
    ligne("DEV-1", "A", 1);
    // An empty text means that the composition may still be changed: a quote does not lock it,
    // whereas the order below does.
    EXPECT_EQ(motif_verrou_composition(db, "A"), "");
    piece("BC-1", "BON_COMMANDE_CLI");
    ligne("BC-1", "A", 1);
    EXPECT_THAT(motif_verrou_composition(db, "A"), HasSubstr("figure sur 1 ligne(s)"));
    entrer("PILE", 1, 1);
    EXPECT_THAT(motif_verrou_composition(db, "PILE"), HasSubstr("L'article a 1 mouvement(s)"));
}

TEST_P(Kits, un_devis_d_un_carton_de_kits_sort_tous_leurs_composants) {
    kit("COFFRET", {{.code = "LAMPE"}, {.code = "PILE", .quantite = 4}});
    // Lots are switched on after kit() has created PILE and before the entries that name a lot.
    db.update("articles", {{"gere_lots", 1}}, "code = 'PILE'");
    entrer("LAMPE", 20, 500);
    entrer("PILE", 10, 10, "B", jour(60));
    entrer("PILE", 30, 10, "A", jour(30));
    piece("DEV-1", "DEVIS_PROFORMA");
    // One carton of 6 kits with 4 PILE each needs 1 × 6 × 4 = 24.
    ligne("DEV-1", "COFFRET", 1, {{"coefficient_stock", 6}, {"prix_unitaire_ht", 9000}, {"total_ligne_ht", 9000}});
    const auto devis = db.fetch_all("SELECT * FROM lignes_documents");
    EXPECT_EQ(besoins_sortie(db, devis)["PILE"], 24);

    copier("DEV-1", "FAV-1", "FACTURE_VENTE");
    // The kit keeps the whole price and has no depot or lot, while its components carry the stock
    // at a total of 0, so the amount is not counted twice. Lot B was entered first, yet the 24
    // come from A: the order of entry does not decide.
    EXPECT_THAT(
        contenu("FAV-1", "designation, quantite_livree, total_ligne_ht, COALESCE(depot_code, '-'), COALESCE(lot_numero, '-')"),
        ElementsAre("COFFRET | 1 | 9000 | - | -", "  ↳ LAMPE | 6 | 0 | DEPOT-PRINCIPAL | -",
                    "  ↳ PILE | 24 | 0 | DEPOT-PRINCIPAL | A"));
    EXPECT_EQ(stock("LAMPE"), 14);
    EXPECT_EQ(stock("PILE"), 16);

    // From one to another: the components follow, are left out, or come back.
    copier("FAV-1", "BC-1", "BON_COMMANDE_CLI");
    EXPECT_THAT(contenu("BC-1", "article_code, quantite_livree"), ElementsAre("COFFRET | 0", "LAMPE | 0", "PILE | 0"));
    // The order now holds both the kit and its component lines. The need stays 24; counting both
    // would give 48.
    EXPECT_EQ(besoins_sortie(db, db.fetch_all("SELECT * FROM lignes_documents WHERE document_numero = 'BC-1'"))["PILE"], 24);
    copier("FAV-1", "DEV-2", "DEVIS_PROFORMA");
    EXPECT_THAT(contenu("DEV-2", "article_code"), ElementsAre("COFFRET"));
    copier("DEV-2", "BC-2", "BON_COMMANDE_CLI");
    // Each of the two orders reserves 6 LAMPE and 24 PILE. The 48 reserved go beyond the 16 in
    // stock, so a reservation is not limited by what is there.
    EXPECT_THAT(lignes("SELECT article_code, quantite_reservee FROM stocks ORDER BY article_code"),
                ElementsAre("LAMPE | 12", "PILE | 48"));

    // The last component is short: nothing of the copy stays.
    EXPECT_THAT(refus([&] { copier("DEV-1", "FAV-2", "FACTURE_VENTE"); }),
                HasSubstr("Stock des lots insuffisant pour « PILE » : 16 couverts sur 24."));
    EXPECT_THAT(refus([&] { copier("DEV-1", "BR-1", "BON_RECEPTION"); }), HasSubstr("« COFFRET » est un article composé"));
    EXPECT_THAT(contenu("FAV-2", "id"), IsEmpty());
    EXPECT_THAT(contenu("BR-1", "id"), IsEmpty());
    // FAV-2 had enough LAMPE, 6 out of 14, and failed on PILE alone. An unchanged 14 shows that no
    // exit of LAMPE survived.
    EXPECT_EQ(stock("LAMPE"), 14);
}

TEST_P(Kits, une_ligne_copiee_se_partage_entre_ses_lots_au_centime_pres) {
    article("LAIT", {{"gere_lots", 1}});
    entrer("LAIT", 5, 50, "A", jour(30));
    entrer("LAIT", 20, 50, "B", jour(60));
    piece("DEV-1", "DEVIS_PROFORMA");
    // 18 % of 900 is 162; the tax is set to 162.01 so that a stray centime has to land somewhere
    // when the line is split.
    const Value id = ligne("DEV-1", "LAIT", 1,
                           {{"coefficient_stock", 12},
                            {"prix_unitaire_ht", 1000},
                            {"prix_net_ht", 900},
                            {"montant_remise", 100},
                            {"total_ligne_ht", 900},
                            {"total_taxes_ligne", 162.01},
                            {"total_ligne_ttc", 1062.01}});
    const auto taxe = db.fetch_scalar("SELECT code FROM types_taxes ORDER BY code").texte();
    taxes_service::persister_taxes_ligne(db, id, {{taxe, 18, 900, 162.01}});

    copier("DEV-1", "FAV-1", "FACTURE_VENTE");
    // Lot A covers 5 of the 12, which is no whole carton, so both parts are written in units at
    // 1000 / 12. The net amount splits into 900 × 5 / 12 = 375 and 525. The first tax share rounds
    // to 67.5 and the second takes the remaining 94.51, so the totals add up to 1062.01 again.
    EXPECT_THAT(
        contenu("FAV-1", "lot_numero, quantite_livree, coefficient_stock, prix_unitaire_ht, total_ligne_ht, total_ligne_ttc"),
        ElementsAre("A | 5 | 1 | 83.333333 | 375 | 442.5", "B | 7 | 1 | 83.333333 | 525 | 619.51"));
    // The tax detail has its own table and must be shared out too. The original line is left out
    // of the sum, or it would double it.
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(montant_taxe) FROM taxes_lignes_documents WHERE ligne_document_id <> ?", {id}).reel(),
              162.01);

    // One lot covers the next one, which stays a carton.
    copier("DEV-1", "FAV-2", "FACTURE_VENTE");
    // Lot B still has 20 - 7 = 13, enough for the 12, so the line is not split and keeps its
    // coefficient and its full amount.
    EXPECT_THAT(contenu("FAV-2", "lot_numero, quantite_livree, coefficient_stock, total_ligne_ttc"),
                ElementsAre("B | 1 | 12 | 1062.01"));
    EXPECT_EQ(stock("LAIT"), 1);
}

// Kits: their composition, and what they take out of the stock.

#include "services/documents/articles_composes_service.h"

#include "modules/articles_model.h"
#include "services/stock/stock_de_test.h"

using namespace articles_composes_service;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Builds kits, some made of other kits, and checks what they come down to: components, number that
// can be assembled, cost. The tests describe a composition with kit(), read it back as text with
// besoins(), and move the stock of the plain articles to see the kits follow. The last test tries
// compositions that must be refused and checks that the old one is still there.
class Kits : public StockDeTest {
protected:
    // Creates only the articles that are missing. A kit used inside another must therefore be
    // described first: otherwise it would be created here as a plain article.
    void kit(const std::string& code, const std::vector<Composant>& composants) {
        if (!modeles::par_code(db, ARTICLES, code)) article(code, {{"type_article", "COMPOSE"}});
        for (const auto& c : composants)
            if (!modeles::par_code(db, ARTICLES, c.code)) article(c.code);
        enregistrer_composition(db, code, composants);
    }
    // Puts the exploded needs into one line of text, so that a single comparison checks articles,
    // quantities and order.
    std::string besoins(const std::string& code, double quantite = 1) {
        std::vector<std::string> textes;
        for (const auto& b : exploser(db, code, quantite)) textes.push_back(b.code + " " + nombre_en_texte(b.quantite));
        return joindre(textes, ", ");
    }
};
SUR_CHAQUE_MOTEUR(Kits);

}  // namespace

TEST_P(Kits, un_kit_sort_ses_composants_jusqu_au_dernier) {
    kit("PILES", {{.code = "PILE", .quantite = 3}});
    kit("COFFRET", {{.code = "PILES", .quantite = 2}, {.code = "PILE"}, {.code = "RUBAN", .est_optionnel = true}});
    // Two PILES of 3 make 6, and the single PILE makes 7. The ribbon is optional and is not
    // counted.
    EXPECT_EQ(besoins("COFFRET"), "PILE 7");
    EXPECT_EQ(besoins("COFFRET", 2), "PILE 14");
    // A plain article comes down to itself, so callers need not ask first whether they have a kit.
    EXPECT_EQ(besoins("PILE", 3), "PILE 3");
    // Only the direct components are listed, the optional one included. In the same way PILE has
    // two parents, PILES and COFFRET.
    EXPECT_THAT(composants(db, "COFFRET"), SizeIs(3));
    EXPECT_THAT(parents(db, "PILE"), SizeIs(2));

    // One kit takes 7: with 6 none can be made, with 7 just one, and with 20 two, the remaining 6
    // being too few.
    for (const auto& [stock, kits] : {std::pair{6, 0}, {7, 1}, {20, 2}}) {
        // Adds only the difference, since entries pile up. The loop variable hides the method of
        // the same name, hence this->.
        entrer("PILE", stock - this->stock("PILE"), 10);
        EXPECT_EQ(quantite_assemblable(db, "COFFRET"), kits) << stock;
    }
    EXPECT_EQ(quantite_assemblable(db, "COFFRET", D2), 0);
    db.update("articles", {{"prix_achat_ht", 10.5}}, "code = ?", {"PILE"});
    // 7 x 10.5 = 73.5, again without the ribbon. A plain article costs its own purchase price.
    EXPECT_EQ(cout_revient(db, "COFFRET"), 73.5);
    EXPECT_EQ(cout_revient(db, "PILE"), 10.5);

    // A fitting never runs out.
    article("POSE", {{"type_article", "SERVICE"}});
    kit("POSE-PILE", {{.code = "PILE", .quantite = 0.1}, {.code = "POSE"}});
    // 20 / 0.1 = 200. The service has no stock and sets no limit, and the inexact 0.1 must not
    // cost a kit when rounding down.
    EXPECT_EQ(quantite_assemblable(db, "POSE-PILE"), 200);

    article("VIDE", {{"type_article", "COMPOSE"}});
    EXPECT_THAT(lignes_composants(db, "VIDE", 1), IsEmpty());
    // Nothing in it sets a limit, yet the answer is 0 and not an endless number.
    EXPECT_EQ(quantite_assemblable(db, "VIDE"), 0);
    EXPECT_EQ(cout_revient(db, "VIDE"), 0);
    // Stored by an import: a kit within itself.
    db.insert("articles_composes", {{"article_compose_code", "VIDE"}, {"composant_code", "VIDE"}, {"quantite", 1}});
    // The explosion has to end in spite of the loop, and gives no line.
    EXPECT_THAT(lignes_composants(db, "VIDE", 1), IsEmpty());
}

TEST_P(Kits, ils_ne_disent_rien_des_depots_des_autres) {
    kit("PILES", {{.code = "PILE", .quantite = 3}});
    entrer("PILE", 30, 10);
    // The same stock seen without restriction: 30 / 3 = 10.
    EXPECT_EQ(quantite_assemblable(db, "PILES"), 10);
    role("VENDEUR", {{"articles", {"LIST"}}});
    const Row awa = connecter("awa", {"VENDEUR"});
    // From here on awa is connected, and her only depot is D2, while the goods were entered
    // elsewhere.
    db.insert("droits_depots_utilisateurs", {{"utilisateur_id", awa["id"]}, {"depot_code", D2}, {"droit", "CONSULTATION"}});
    EXPECT_EQ(quantite_assemblable(db, "PILES"), 0);
    db.update("articles", {{"vendre_en_negatif", 0}}, "code = ?", {"PILE"});
    // The message must say 0 and not the 30 held in a depot she may not see.
    EXPECT_THAT(lots_service::controle_vente_negative(db, {{"PILE", 50}}), testing::HasSubstr("Stock disponible  : 0"));
}

TEST_P(Kits, une_composition_refusee_reste_comme_elle_etait) {
    kit("C", {{.code = "D"}});
    kit("B", {{.code = "C"}});
    kit("A", {{.code = "PILE", .quantite = 2}});
    const auto refus_de = [&](const char* code, const std::vector<Composant>& composants) {
        return refus([&] { enregistrer_composition(db, code, composants); });
    };
    // C would contain B, which already contains C. The valid D beside it does not save the
    // composition.
    EXPECT_EQ(refus_de("C", {{.code = "D"}, {.code = "B"}}),
              "Composition circulaire : « B » contient déjà « C », directement ou indirectement.");
    EXPECT_EQ(refus_de("A", {{.code = "D"}, {.code = "D"}}), "« D » figure deux fois dans la composition.");
    EXPECT_EQ(refus_de("A", {{.code = "A"}}), "Un article ne peut pas être son propre composant.");
    // A NaN is neither above nor below zero, so a mere test for zero or less would let it through.
    EXPECT_EQ(refus_de("A", {{.code = "D"}, {.code = "PILE", .quantite = std::nan("")}}),
              "La quantité doit être strictement positive.");
    EXPECT_ANY_THROW(enregistrer_composition(db, "A", {{.code = "D"}, {.code = "INCONNU"}}));
    // Most of the refused lists began with a valid D. It would show here if a composition were
    // stored line by line before the refusal.
    EXPECT_EQ(besoins("A"), "PILE 2");

    // An empty text means that nothing prevents a change. The quote below leaves it empty; the
    // customer order does not.
    EXPECT_EQ(articles_model::motif_nature_figee(db, "A"), "");
    piece("DEV-1", "DEVIS_PROFORMA");
    ligne("DEV-1", "A", 1);
    EXPECT_EQ(articles_model::motif_nature_figee(db, "A"), "");
    piece("BC-1", "BON_COMMANDE_CLI");
    ligne("BC-1", "A", 1);
    const auto fige = HasSubstr("figure sur 1 ligne(s)");
    EXPECT_THAT(articles_model::motif_nature_figee(db, "A"), fige);
    EXPECT_THAT(refus_de("A", {{.code = "D"}}), fige);
    EXPECT_THAT(refus([&] { supprimer_composition(db, "A"); }), fige);
    auto a = *modeles::par_code(db, ARTICLES, "A");
    // The change of type is refused by the model itself, with the reason filed under the field
    // concerned.
    EXPECT_FALSE(a.mettre("type_article", "BIEN").save());
    EXPECT_THAT(a.errors().at("type_article"), fige);
    entrer("PILE", 1, 1);
    // No document bears PILE here: one stock movement is enough to fix its nature.
    EXPECT_THAT(articles_model::motif_nature_figee(db, "PILE"), HasSubstr("L'article a 1 mouvement(s)"));
}

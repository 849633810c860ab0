// Goods that a purchase takes back after they were sold, and lots whose number comes later.

#include "services/documents/reprises.h"

#include "base/dates.h"
#include "base/nombres.h"
#include "services/documents/document_en_cours.h"
#include "services/documents/documents_service.h"
#include "services/documents/pieces_de_test.h"
#include "services/stock/inventaire_service.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Each test strings together purchases, sales, corrections and counts through these helpers, then
// compares the stock with a figure worked out by hand. The helpers return document numbers because
// the tests go back to an earlier document and undo or change it.
class Reprises : public PiecesDeTest {
protected:
    // Without `lot` the row still carries an empty lot_numero: these are the goods whose number is
    // given later.
    std::string acheter(const std::string& code, double quantite, const std::string& lot = {}) {
        return enregistrer("FACTURE_ACHAT", {{{"article_code", code}, {"quantite", quantite}, {"lot_numero", lot}}});
    }
    std::string vendre(const std::string& code, double quantite) {
        return enregistrer("FACTURE_VENTE", {{{"article_code", code}, {"quantite", quantite}}});
    }
    /// The only line of a document changes.
    void corriger(const std::string& numero, const Row& valeurs, bool confirmer = false) {
        // The id is looked up by document number alone, with no article and no order, so this
        // helper is fit only for documents that have a single line.
        const Value ligne = db.fetch_scalar("SELECT id FROM lignes_documents WHERE document_numero = ?", {numero});
        documents_recus::Recu recue;
        recue.numero = numero;
        // Only the id and the changed columns are sent. The tests count on the rest staying as it
        // was: giving a lot number must leave the quantity alone.
        recue.lignes = {Row{{"id", ligne}}.mettre(valeurs)};
        if (confirmer) recue.accord.malgre.insert(RefusDocument::ALERTE_STOCK);
        documents_recus::enregistrer(db, recue);
    }
    // Gives texts such as "A 4", sorted by lot number. Rows at zero are left out, so a lot that
    // was emptied by a renumbering disappears from the list.
    std::vector<std::string> lots(const std::string& code) {
        std::vector<std::string> textes;
        for (const Row& l : db.fetch_all("SELECT lot_numero, quantite FROM stocks_lots WHERE article_code = ? AND quantite <> 0"
                                         " ORDER BY lot_numero",
                                         {code}))
            textes.push_back(l.texte("lot_numero") + " " + nombre_en_texte(l.reel("quantite")));
        return textes;
    }
};
SUR_CHAQUE_MOTEUR(Reprises);

}  // namespace

// Both articles have 10 bought and 8 sold, so 2 are left. RIZ may not go below zero, and taking
// back more than 2 is refused; SEL may, and there it takes a confirmation.
TEST_P(Reprises, ce_qui_est_vendu_ne_se_reprend_pas_sans_qu_on_le_dise) {
    article("RIZ", 1000);
    article("SEL", 100, 0, {{"vendre_en_negatif", 1}});
    const std::string riz = acheter("RIZ", 10), sel = acheter("SEL", 10);
    vendre("RIZ", 8);
    vendre("SEL", 8);

    // Cancelling and deleting take back 10, the correction to 7 takes back 3: each is more than
    // the 2 that are left.
    for (const auto& reprise : std::vector<std::function<void()>>{[&] { documents_service::annuler(db, riz, "Erreur"); },
                                                                  [&] { documents_service::supprimer(db, riz); },
                                                                  [&] { corriger(riz, {{"quantite", 7}}); }})
        EXPECT_THAT(refus(reprise), HasSubstr("sont déjà sorties"));
    EXPECT_EQ(stock("RIZ"), 2);
    // From 10 to 8 takes back exactly the 2 that are left, which is still allowed.
    corriger(riz, {{"quantite", 8}});
    EXPECT_EQ(stock("RIZ"), 0);
    EXPECT_EQ(reprises::alerte(db, riz), "");  // refused anyway

    EXPECT_THAT(reprises::alerte(db, sel), HasSubstr("SEL"));
    EXPECT_THAT(refus([&] { corriger(sel, {{"quantite", 1}}); }), HasSubstr("ALERTE_STOCK"));
    // From 10 to 1 takes back 9 where 2 are left: 2 - 9 = -7. The same correction was refused just
    // before, without the agreement.
    corriger(sel, {{"quantite", 1}}, true);
    EXPECT_EQ(stock("SEL"), -7);
    // Cancelling takes the last one bought as well, and the stock ends at the 8 sold with no
    // purchase behind them.
    documents_service::annuler(db, sel, "Erreur");
    EXPECT_EQ(stock("SEL"), -8);

    creer(DEPOTS, {{"code", "HANGAR"}, {"libelle", "Hangar"}});
    article("SUCRE", 100, 0, {{"vendre_en_negatif", 1}});
    const std::string sucre = acheter("SUCRE", 10);
    // Nothing is sold here and 10 still exist, but only 2 are in the depot that the purchase
    // filled. What is missing is therefore counted per depot: 10 - 2 = 8.
    mouvements_service::creer_transfert(
        db, {.article_code = "SUCRE", .depot_source = DEPOT, .depot_destination = "HANGAR", .quantite = 8});
    EXPECT_THAT(reprises::alerte(db, sucre), HasSubstr("il en manque 8"));
    verifier_la_base();
}

// A count settles the stock at its moment. Undoing a document that is older than the count must
// not move the counted article again, while an article that was not counted moves as usual.
TEST_P(Reprises, un_inventaire_dit_ce_qu_il_y_a_quoi_qu_on_annule) {
    article("RIZ", 1000);
    article("SEL", 100);
    const std::string achat = acheter("RIZ", 10);
    acheter("SEL", 10);
    const std::string vente =
        enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 6}}, {{"article_code", "SEL"}, {"quantite", 1}}});
    const auto revenir = [&] { return reprises::annonce(db, vente); };
    EXPECT_THAT(revenir(), HasSubstr("reviennent comme avant elle."));
    // Nine are found, and their cost is put right too.
    inventaire_service::enregistrer(db, DEPOT, {{"RIZ", 4, 500, 9, 120}});
    EXPECT_THAT(revenir(), testing::AllOf(HasSubstr("sauf"), HasSubstr("RIZ"), testing::Not(HasSubstr("SEL"))));
    vendre("RIZ", 8);

    // After the count 9 - 8 = 1 is left. Taking back ten would look like a shortage of nine if the
    // count did not already stand for them.
    EXPECT_EQ(reprises::alerte(db, achat), "");
    documents_service::annuler(db, achat, "Erreur");  // not refused: its ten are not missing
    // The 6 of RIZ don't come back, since the count came after their sale. The 1 of SEL does: 9 +
    // 1 = 10.
    documents_service::annuler(db, vente, "Erreur");
    EXPECT_EQ(stock("RIZ"), 1);
    EXPECT_EQ(stock("SEL"), 10);
    verifier_la_base();
}

// Lines that are written anew must keep their place before the count, or their goods would move a
// second time. Each step therefore expects the same 40 until really new goods come.
TEST_P(Reprises, une_ligne_ecrite_de_nouveau_garde_sa_place_devant_l_inventaire) {
    article("LAMPE", 500, 60);
    kit("COFFRET", 2000, {{.code = "LAMPE", .quantite = 2}});
    const std::string vente = enregistrer("FACTURE_VENTE", {{{"article_code", "COFFRET"}, {"quantite", 5}}});
    const std::string achat = acheter("LAMPE", 162);
    // 60 - 5 × 2 + 162 = 212 are expected and 48 are found; the sale of 8 that follows leaves 40.
    inventaire_service::enregistrer(db, DEPOT, {{"LAMPE", 212, 250, 48, 250}});
    const std::string ensuite = vendre("LAMPE", 8);

    // Another price, at the desk as from a phone, writes the components anew; another quantity does so too.
    DocumentEnCours vendue(db, entete(vente));
    LigneDocument coffret = vendue.lignes().front();
    // The first round changes the price alone, the second the quantity too. The sixth set would
    // take 2 more lamps, but it was sold before the count, so 40 stays.
    for (const double quantite : {5, 6}) {
        coffret.pu_ht = 1900;
        coffret.quantite = quantite;
        vendue.poser(coffret);
        vendue.enregistrer();
        EXPECT_EQ(stock("LAMPE"), 40);
    }
    const Value ligne = vendue.lignes().front().id;
    documents_recus::enregistrer(db, {.numero = vente, .lignes = {{{{"id", ligne}, {"quantite", 7}}}}});
    EXPECT_EQ(stock("LAMPE"), 40);

    // Deleted, then typed again.
    DocumentEnCours achetee(db, entete(achat));
    LigneDocument lampes = achetee.lignes().front();
    EXPECT_THAT(reprises::annonce_ligne(db, achat, lampes.id), HasSubstr("comptées depuis"));
    // This sale was typed after the count, so there is nothing to announce. charger_lignes serves
    // only to find the id of its line.
    EXPECT_EQ(reprises::annonce_ligne(db, ensuite, PrixDocument(db, Sens::VENTE, {}, aujourdhui()).charger_lignes(ensuite)[0].id),
              "");
    achetee.retirer(lampes.id);
    achetee.enregistrer();
    EXPECT_EQ(stock("LAMPE"), 40);
    // Without its id the line counts as a new one, not as a change to the one that was removed.
    lampes.id = 0;
    // The first time the line takes back the place of the one removed, before the count. The
    // second time that place is taken, and 40 + 162 = 202.
    for (const double attendu : {40, 202}) {  // the second time these are new goods
        achetee.poser(lampes);
        achetee.enregistrer();
        EXPECT_EQ(stock("LAMPE"), attendu);
    }

    // A phone is told afterwards.
    EXPECT_THAT(documents_recus::enregistrer(db, {.numero = vente, .lignes = std::vector<Row>()}).avertissements,
                ElementsAre(HasSubstr("COFFRET — Ces marchandises ont été comptées depuis")));
    // The emptied sale held 7 sets, so 14 lamps, all from before the count: none come back.
    EXPECT_EQ(stock("LAMPE"), 202);
    verifier_la_base();
}

TEST_P(Reprises, des_marchandises_sans_lot_se_vendent_et_recoivent_leur_lot_plus_tard) {
    article("LAIT", 100, 0, {{"gere_lots", 1}});
    const std::string achat = acheter("LAIT", 10);
    EXPECT_EQ(lots_service::quantite_sans_lot(db, "LAIT"), 10);
    EXPECT_THAT(lignes(vendre("LAIT", 3)), ElementsAre("LAIT × 3"));
    vendre("LAIT", 3);
    // Goods without a number still limit the sale: 10 - 3 - 3 leaves 4.
    EXPECT_THAT(refus([&] { vendre("LAIT", 5); }), HasSubstr("Stock insuffisant"));

    // The sales follow the number that is given, then corrected.
    corriger(achat, {{"lot_numero", "A"}});
    // The lot receives the 10 bought less the 6 already sold without a number.
    EXPECT_THAT(lots("LAIT"), ElementsAre("A 4"));
    mouvements_service::creer_sortie(db, {.article_code = "LAIT", .depot_code = DEPOT, .quantite = 1});
    // The renumbering moves what is left after the stock exit too, 4 - 1 = 3, and not only what
    // documents have sold.
    corriger(achat, {{"lot_numero", "B"}});
    EXPECT_THAT(lots("LAIT"), ElementsAre("B 3"));
    EXPECT_EQ(lots_service::quantite_sans_lot(db, "LAIT"), 0);

    // With another purchase in the lot, its own goods serve first.
    const std::string autre = acheter("LAIT", 5, "B");
    // Lot B holds 3 + 5 here. Moving this purchase to C takes its own 5 and leaves the 3 of the
    // other one.
    corriger(autre, {{"lot_numero", "C"}});
    EXPECT_THAT(lots("LAIT"), ElementsAre("B 3", "C 5"));
    // From 10 to 6 takes back 4, but lot B holds 3. The 5 in lot C don't help, although the
    // article has 8 in all.
    EXPECT_THAT(refus([&] { corriger(achat, {{"quantite", 6}}); }), HasSubstr("lot B"));
    // B and C: the number A, which was corrected, is gone.
    EXPECT_EQ(db.fetch_scalar("SELECT COUNT(*) FROM lots_articles").entier(), 2);

    // Sold without a number, they are not missing from the lots.
    article("MIEL", 100, 0, {{"gere_lots", 1}});
    const std::string sans_lot = acheter("MIEL", 5);
    vendre("MIEL", 4);
    acheter("MIEL", 9, "M");
    // One is left without a number and five would go back; the 9 of lot M can't stand in for them.
    EXPECT_THAT(refus([&] { documents_service::annuler(db, sans_lot, "Erreur"); }), HasSubstr("sont déjà sorties"));
    verifier_la_base();
}

// The expiry date belongs to the lot and not to the purchase lines: a line changes it only when
// its own date is what is being corrected.
TEST_P(Reprises, un_lot_n_a_qu_une_peremption_et_garde_celle_qu_on_a_corrigee) {
    article("LAIT", 750, 0, {{"gere_lots", 1}});
    // Hides the fixture's method, because these tests need the date and the warnings that the save
    // returns.
    const auto acheter = [&](double quantite, const char* peremption) {
        return documents_recus::enregistrer(
            db, recu("FACTURE_ACHAT",
                     {{{"article_code", "LAIT"}, {"quantite", quantite}, {"lot_numero", "A"}, {"date_expiration", peremption}}}));
    };
    const auto peremption = [&] { return lots_service::peremption(db, "LAIT", "A").value_or("aucun lot"); };
    const std::string achat = acheter(10, "2999-01-31").document.entete.texte("numero");
    lots_service::corriger_peremption(db, "LAIT", "A", "2999-03-31");
    // The line was typed with 2999-01-31. Changing its quantity must not bring that date back over
    // the corrected one.
    corriger(achat, {{"quantite", 12}});
    EXPECT_EQ(peremption(), "2999-03-31");

    vendre("LAIT", 6);
    corriger(achat, {{"date_expiration", "2999-06-30"}});
    EXPECT_EQ(peremption(), "2999-06-30") << "half of it is sold";
    EXPECT_THAT(acheter(5, "2999-12-31").avertissements,
                ElementsAre("Le lot « A » était déjà connu : il garde sa péremption du 30/06/2999."));
    EXPECT_EQ(peremption(), "2999-06-30");
    // 12 - 6 + 5: the second purchase joins the lot although its date was not taken.
    EXPECT_THAT(lots("LAIT"), ElementsAre("A 11"));
}

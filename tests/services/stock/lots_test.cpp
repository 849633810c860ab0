// What may leave the stock, and from which lot.

#include "db/query_builder.h"
#include "services/articles/recherche_articles.h"
#include "services/stock/depots.h"
#include "services/stock/stock_de_test.h"

using namespace lots_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The helpers turn lots into short texts in the order the service returns them, so one comparison
// checks both the choice and the order.
class Lots : public StockDeTest {
protected:
    std::vector<std::string> disponibles(const FiltreLots& filtre = {}) {
        std::vector<std::string> numeros;
        for (const Lot& lot : lots_disponibles(db, "LAIT", filtre)) numeros.push_back(lot.lot_numero);
        return numeros;
    }
    /// "A 5, B 7 + 2" when 2 are not covered.
    std::string repartir(double quantite, const char* prioritaire = "") {
        // A remainder of 0 adds no suffix, so an expected text without "+" also proves that
        // everything was covered.
        const auto [parts, reste] = repartir_fefo(db, "LAIT", quantite, D1, prioritaire);
        std::vector<std::string> textes;
        for (const auto& p : parts) textes.push_back(p.lot_numero + " " + nombre_en_texte(p.quantite));
        return joindre(textes, ", ") + (reste ? " + " + nombre_en_texte(reste) : "");
    }
};
SUR_CHAQUE_MOTEUR(Lots);

}  // namespace

TEST_P(Lots, les_premiers_a_perimer_sortent_les_premiers) {
    article("LAIT", {{"gere_lots", 1}});
    entrer("LAIT", 5, 50, "SANS");
    entrer("LAIT", 10, 50, "L9", jour(10));
    // Same date as L9, entered later and still expected ahead of it: order of entry does not
    // settle a tie.
    entrer("LAIT", 1, 50, "L10", jour(10));
    entrer("LAIT", 5, 50, "HIER", jour(-1));
    entrer("LAIT", 5, 50, "CE-JOUR", jour(0));
    entrer("LAIT", 5, 50, "RAPPEL", jour(2));
    db.update("lots_articles", {{"statut", "BLOQUE"}}, "numero_lot = ?", {"RAPPEL"});
    EXPECT_THAT(disponibles(), ElementsAre("CE-JOUR", "L10", "L9", "SANS"));
    // The two flags bring back the expired lot and the blocked one, at their place by date; the
    // undated lot stays last.
    EXPECT_THAT(disponibles({D1, true, true}), ElementsAre("HIER", "CE-JOUR", "RAPPEL", "L10", "L9", "SANS"));
    EXPECT_THAT(disponibles({.depot_code = D2}), IsEmpty());

    EXPECT_EQ(repartir(12), "CE-JOUR 5, L10 1, L9 6");
    // The priority lot goes first although it has no date, then the usual order resumes: 5 + 5 + 1
    // + 1 = 12.
    EXPECT_EQ(repartir(12, "SANS"), "SANS 5, CE-JOUR 5, L10 1, L9 1");
    // A blocked lot gets no priority. 5.1 - 5 is not exactly 0.1 in binary, yet no remainder may
    // show.
    EXPECT_EQ(repartir(5.1, "RAPPEL"), "CE-JOUR 5, L10 0.1");
    // The four lots hold 5 + 1 + 10 + 5 = 21, so 2 stay uncovered.
    EXPECT_EQ(repartir(23), "CE-JOUR 5, L10 1, L9 10, SANS 5 + 2");
    EXPECT_EQ(repartir(-1), "");
    EXPECT_EQ(quantite_disponible(db, "LAIT", "RAPPEL"), 5);

    const auto alertes = resume_alertes(db);
    // Only HIER counts, 5 × 50 = 250: a lot dated today is not expired yet.
    EXPECT_EQ(alertes.perimes, 1);
    EXPECT_EQ(alertes.valeur_perimee, 250);
    EXPECT_THAT(lots_perimes(db), SizeIs(1));
}

TEST_P(Lots, un_stock_ne_devient_negatif_que_s_il_le_peut) {
    article("RIZ");
    article("SEL", {{"designation", "Sel fin"}, {"vendre_en_negatif", 1}});
    article("LAIT", {{"gere_lots", 1}});
    article("POSE", {{"type_article", "SERVICE"}});
    article("SABLE", {{"suivi_stock", 0}});
    db.execute("UPDATE articles SET vendre_en_negatif = 1 WHERE code = 'LAIT'");  // as an import may leave it
    entrer("RIZ", 5, 100);

    // Each pair passes for its own reason: exactly the stock, negative sales allowed, a service,
    // no stock tracking, an unknown code, a zero quantity.
    EXPECT_EQ(controle_vente_negative(db, {{"RIZ", 5}, {"SEL", 3}, {"POSE", 9}, {"SABLE", 9}, {"BLE", 9}, {"LAIT", 0}}), "");
    // Lines of one article are added first: 2.5 + 2.6 = 5.1 against 5, although either alone would
    // fit. LAIT is short too, but the message is about RIZ, the first in the list.
    EXPECT_EQ(controle_vente_negative(db, {{"RIZ", 2.5}, {"LAIT", 1}, {"RIZ", 2.6}}),
              "Stock insuffisant pour l'article «\u00a0RIZ\u00a0».\n\n  Stock disponible  : 5\n  Quantité demandée : 5,1\n\n"
              "Le stock négatif n'est pas autorisé pour cet article.");
    // Tracking by lot wins over vendre_en_negatif, set to 1 above.
    EXPECT_THAT(controle_vente_negative(db, {{"LAIT", 1}}), HasSubstr("LAIT"));
    EXPECT_EQ(alerte_stock_insuffisant(db, {{"SEL", 1200}, {"POSE", 9}}),
              "Stock nul, négatif ou insuffisant pour :\n\n  «\u00a0Sel fin\u00a0» (SEL) : stock disponible 0, quantité demandée "
              "1\u202F200\n\nLe stock de ces articles deviendra négatif.");

    // An order that reserved the last pieces can be invoiced; another sale can't take them.
    piece("BC-1", "BON_COMMANDE_CLI");
    // 2 with a coefficient of 2 reserves 4 of the 5 pieces. Another sale sees 5 - 4 = 1; the
    // invoice of this order passes its own 4 as the last argument and sees 5 again.
    ligne("BC-1", "RIZ", 2, {{"coefficient_stock", 2}});
    EXPECT_EQ(controle_vente_negative(db, {{"RIZ", 5}}, {{"RIZ", 4}}), "");
    EXPECT_THAT(controle_vente_negative(db, {{"RIZ", 5}}), HasSubstr("disponible  : 1\n"));
    EXPECT_THAT(controle_vente_negative(db, {{"RIZ", 6}}, {{"RIZ", 4}}), HasSubstr("disponible  : 5\n"));
}

TEST_P(Lots, ce_qui_sort_du_stock) {
    std::vector<std::string> sortent;
    for (const Row& type : db.table("types_documents").order_by("code").get())
        if (document_sort_du_stock(db, type["code"].vue())) sortent.push_back(type.texte("code"));
    EXPECT_THAT(sortent, ElementsAre("BON_LIVRAISON_CLI", "FACTURE_VENTE", "MVT_SORTIE", "MVT_TRANSFERT", "RETOUR_ACHAT"));
    EXPECT_FALSE(document_sort_du_stock(db, "FACTURE_VENTE", false));
}

TEST_P(Lots, une_date_de_peremption_ne_s_invente_pas) {
    article("LAIT", {{"gere_lots", 1}, {"gere_peremption", 1}, {"duree_conservation_jours", 30}});
    article("RIZ", {{"duree_conservation_jours", 30}});
    // 28 days lead from 31 January to 28 February 2026, and 2 more to 2 March. The time of day is
    // dropped.
    EXPECT_EQ(date_peremption_proposee(db, "LAIT", "2026-01-31 08:00"), "2026-03-02");
    EXPECT_EQ(date_peremption_proposee(db, "LAIT"), jour(30));
    // A shelf life alone is not enough: RIZ tracks neither lots nor expiry, so nothing is
    // proposed.
    EXPECT_EQ(date_peremption_proposee(db, "RIZ"), "");
}

TEST_P(Lots, un_lot_perime_sort_en_entier_de_tous_les_depots) {
    // The longest lot number accepted; movement numbers must still fit in 50 characters.
    const std::string long_numero(50, 'L');
    for (const char* code : {"LAIT", "CREME"}) {
        article(code, {{"gere_lots", 1}});
        entrer(code, 5, 50, long_numero, jour(-1));
        entrer(code, 2, 80, long_numero, jour(-1), D2);
    }
    // Two articles share this number, so the lookup may give either lot; both hold goods, which is
    // enough to refuse.
    auto lot = *modeles::par_code(db, LOTS_ARTICLES, long_numero);
    EXPECT_THROW(std::ignore = lot.delete_(), ErreurMetier) << "its goods would lose their date";
    const auto sorties = destocker_lot(db, "LAIT", long_numero);
    ASSERT_THAT(sorties, SizeIs(2));
    EXPECT_THAT(destocker_lot(db, "CREME", long_numero), SizeIs(2)) << "the same second, the same lot number";
    // One sortie per depot, each at its own depot's cost: 2 × 80 = 160 and 5 × 50 = 250.
    EXPECT_THAT(lignes("SELECT depot_source_code, quantite, valeur_totale_ht, stock_avant, stock_apres FROM mouvements_stock"
                       " WHERE article_code = 'LAIT' AND sens = 'SORTIE' ORDER BY id"),
                ElementsAre("BOUTIQUE | 2 | 160 | 2 | 0", "DEPOT-PRINCIPAL | 5 | 250 | 5 | 0"));
    EXPECT_THAT(lignes("SELECT article_code, statut, quantite_en_stock FROM view_lots_peremption ORDER BY article_code"),
                ElementsAre("CREME | RETIRE | 0", "LAIT | RETIRE | 0"));
    for (const auto& s : sorties) EXPECT_THAT(s.numero, SizeIs(50));

    // Made ACTIF again with no stock left, the lot yields no movement and must keep its status.
    db.update("lots_articles", {{"statut", "ACTIF"}}, "article_code = ?", {"LAIT"});
    EXPECT_THAT(destocker_lot(db, "LAIT", long_numero), IsEmpty());
    EXPECT_EQ(db.fetch_scalar("SELECT statut FROM lots_articles WHERE article_code = 'LAIT'"), Value("ACTIF"));
}

TEST_P(Lots, qui_voit_un_depot_n_apprend_pas_ce_que_les_autres_ont) {
    article("LAIT", {{"gere_lots", 1}});
    // L1 lies in both depots, 5 + 70 = 75, and each lot named after a depot only there. This tells
    // a quantity cut down to one depot from a lot hidden altogether.
    for (const auto& [depot, quantite] : {std::pair{D1, 5}, {D2, 70}}) {
        entrer("LAIT", quantite, 50, "L1", jour(-1), depot);
        entrer("LAIT", quantite, 50, depot, jour(-1), depot);
    }
    const auto lire = [&] {
        std::string lus;
        for (const Row& lot : lots_perimes(db))
            lus += lot.texte("numero_lot") + " " + nombre_en_texte(lot.reel("quantite_en_stock")) + ", ";
        auto articles = db.fetch_all("SELECT * FROM view_stock_articles");
        depots::ramener_aux_siens(db, articles);
        return lus + nombre_en_texte(articles.front().reel("stock_reel_total")) + ", " +
               nombre_en_texte(recherche_articles::rechercher_articles(db, {.texte = "LAIT"}).front().stock_disponible);
    };
    EXPECT_THAT(lire(), HasSubstr("L1 75, "));
    db.update("lots_articles", {{"date_peremption", jour(9)}}, "numero_lot = 'L1'");
    role("MAGASIN", {{"articles", {"LIST"}}, {"lots_articles", {"LIST"}}});
    connecter("koffi", {"MAGASIN"});
    db.insert("droits_depots_utilisateurs",
              {{"utilisateur_id", rbac().user_id()}, {"depot_code", D1}, {"droit", "CONSULTATION"}});
    // In D1, 5 in L1 and 5 in the expired lot make 10 real; only L1, whose date was moved forward,
    // stays available.
    EXPECT_EQ(lire(), std::string(D1) + " 5, 10, 5");
}

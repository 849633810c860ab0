/*
 * Checks the figures that go with the movement list: its totals must match a sum over the rows of
 * the same search, and the stock shown after each line must follow the dates. Both tests type
 * movements out of date order, then read them back through the search built by liste_mouvements.
 * One adds the same rows in two ways; the other has stock_apres rewritten in the rows and compares
 * it with fixed figures.
 */
#include "services/stock/liste_mouvements.h"

#include "services/stock/stock_de_test.h"

using stock_model::FiltreMouvements;

namespace {

class ListeMouvements : public StockDeTest {};
SUR_CHAQUE_MOTEUR(ListeMouvements);

}  // namespace

TEST_P(ListeMouvements, les_totaux_sont_ceux_de_toutes_les_lignes_meme_quand_un_jour_passe_change) {
    article("RIZ", {{"vendre_en_negatif", 1}});
    // -3 is the one offset that 20 doesn't divide: its entry goes to D2 while its sortie still
    // leaves D1.
    for (const int dans : {-400, -60, -40, -40, -3, 0}) {
        mouvements_service::creer_entree(db, {"RIZ", dans % 20 ? D2 : D1, 10, 100.0 - dans}, {.jour = jour(dans)});
        mouvements_service::creer_sortie(db, {"RIZ", D1, 4}, {.jour = jour(dans)});
    }
    mouvements_service::creer_transfert(db, {"RIZ", D1, D2, 5}, {.jour = jour(-40)});

    const std::vector<FiltreMouvements> filtres = {
        {},
        {.depot_code = D2},
        {.sens = "SORTIE", .date_debut = jour(-60), .date_fin = jour(-3)},
        {.type_mouvement = "MVT_ENTREE", .date_fin = jour(-40)},
        {.date_debut = jour(-1)},
        {.article_code = "RIZ", .depot_code = D1},
        {.depots_permis = std::vector<std::string>{D2}},
        {.depots_permis = std::vector<std::string>()},
    };
    const auto verifier = [&] {
        for (std::size_t i = 0; i < filtres.size(); ++i) {
            SCOPED_TRACE(i);
            const auto lus = modeles::search(db, MOUVEMENTS_STOCK, liste_mouvements::recherche(db, filtres[i]));
            const auto attendus = stock_model::totaux(lus), totaux = liste_mouvements::totaux(db, filtres[i]);
            EXPECT_EQ(totaux.nombre, attendus.nombre);
            EXPECT_DOUBLE_EQ(totaux.quantite, attendus.quantite);
            EXPECT_DOUBLE_EQ(totaux.valeur, attendus.valeur);
            EXPECT_EQ(totaux.sens.size(), attendus.sens.size());
        }
    };
    verifier();
    // The first check has already read these days, so totals kept from it would miss the late
    // sortie, the rows moved to day -500 and the new value.
    mouvements_service::creer_sortie(db, {"RIZ", D1, 1}, {.jour = jour(-60)});
    db.update("mouvements_stock", {{"date_mouvement", jour(-500)}}, "date_mouvement = ?", {jour(-400)});
    db.update("mouvements_stock", {{"valeur_totale_ht", 7}}, "date_mouvement = ? AND sens = 'ENTREE'", {jour(-40)});
    verifier();
}

TEST_P(ListeMouvements, le_stock_apres_suit_les_dates_meme_de_ce_qui_est_saisi_tard) {
    article("RIZ");
    const auto entrer = [&](int dans, double quantite, const char* depot = D1) {
        mouvements_service::creer_entree(db, {"RIZ", depot, quantite, 100}, {.jour = jour(dans)});
    };
    const auto sortir = [&](int dans, double quantite) {
        mouvements_service::creer_sortie(db, {"RIZ", D1, quantite}, {.jour = jour(dans)});
    };
    entrer(-9, 100);
    entrer(-9, 50, D2);
    sortir(-2, 10);
    sortir(-5, 20);  // typed late
    mouvements_service::creer_transfert(db, {"RIZ", D1, D2, 5}, {.jour = jour(-7)});
    sortir(-1, 1);
    entrer(-3, 7, D2);
    const auto apres = [&](std::int64_t taille, std::int64_t debut) {
        auto lignes = modeles::search(db, MOUVEMENTS_STOCK, liste_mouvements::recherche(db, {}), {taille, debut});
        liste_mouvements::suivre_les_dates(db, lignes);
        std::vector<double> stocks;
        for (const Row& m : lignes) {
            stocks.push_back(m.reel("stock_apres"));
            EXPECT_GT(stock_model::quantite_de_base(m), 0);
        }
        return stocks;
    };
    // Newest first, each line for its own depot. D1: 100 - 5 = 95, 75, 65, 64. D2: 50, then 50 + 5
    // + 7 = 62. The transfer shows what its source keeps, 95.
    const std::vector<double> attendus = {64, 65, 62, 75, 95, 50, 100};
    EXPECT_EQ(apres(10, 0), attendus);
    // A page of one line must show the same figure, so movements outside the page have to be
    // counted.
    for (std::size_t i = 0; i < attendus.size(); ++i) EXPECT_EQ(apres(1, std::int64_t(i)), std::vector{attendus[i]}) << i;
}

#include "services/stock/liste_mouvements.h"

#include "services/stock/stock_de_test.h"

using stock_model::FiltreMouvements;

namespace {

class ListeMouvements : public StockDeTest {};
SUR_CHAQUE_MOTEUR(ListeMouvements);

}  // namespace

TEST_P(ListeMouvements, les_totaux_sont_ceux_de_toutes_les_lignes_meme_quand_un_jour_passe_change) {
    article("RIZ", {{"vendre_en_negatif", 1}});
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
    mouvements_service::creer_sortie(db, {"RIZ", D1, 1}, {.jour = jour(-60)});
    db.update("mouvements_stock", {{"date_mouvement", jour(-500)}}, "date_mouvement = ?", {jour(-400)});
    db.update("mouvements_stock", {{"valeur_totale_ht", 7}}, "date_mouvement = ? AND sens = 'ENTREE'", {jour(-40)});
    verifier();
}

// The database sums the journal up as the service reads it, row by row.

#include "services/stock/flux_stock.h"
#include "services/stock/stock_de_test.h"

using namespace flux_stock;

namespace {
// Checks that the totals which flux_stock gets from the database equal those grand_livre_stock
// gets by reading the journal line by line. The test first writes dated entries, exits and a
// transfer, then documents and counts that fall in another month, because the order of the months
// and their sums are compared at the end.
class FluxDeStock : public StockDeTest {};
SUR_CHAQUE_MOTEUR(FluxDeStock);
}  // namespace

TEST_P(FluxDeStock, les_sommes_sont_celles_des_lignes) {
    article("RIZ", {{"prix_achat_ht", 90}});
    const auto le = [](const char* jour) { return mouvements_service::Precisions{.jour = jour}; };
    mouvements_service::creer_entree(db, {"RIZ", D1, 10, 100}, le("2026-03-02"));
    mouvements_service::creer_sortie(db, {"RIZ", D1, 3}, le("2026-03-05"));
    mouvements_service::creer_transfert(db, {"RIZ", D1, D2, 2}, le("2026-03-06"));
    piece("ACH1", "FACTURE_ACHAT");
    // Two cartons of 6 bring in 12 units, so a sum that forgot the coefficient would show here.
    ligne("ACH1", "RIZ", 2, {{"quantite_livree", 2}, {"prix_unitaire_ht", 600}, {"prix_net_ht", 600}, {"coefficient_stock", 6}});
    piece("VEN1", "FACTURE_VENTE");
    ligne("VEN1", "RIZ", 4, {{"quantite_livree", 4}, {"prix_unitaire_ht", 500}, {"prix_net_ht", 500}});
    // Writes a count directly as a movement. D1 holds 10 - 3 - 2 + 12 - 4 = 13, so the count of 11
    // is an exit of 2. An equal stock counts as an entry of 0. The numero includes the cost
    // because two counts share the stock 15.
    const auto compter = [&](double stock, double cout) {
        const auto avant = mouvements_service::etat_stock(db, "RIZ", D1);
        db.insert("mouvements_stock", {{"numero", "INV-" + nombre_en_texte(stock) + "-" + nombre_en_texte(cout)},
                                       {"article_code", "RIZ"},
                                       {"depot_destination_code", D1},
                                       {"type_mouvement", "INVENTAIRE"},
                                       {"sens", stock < avant.quantite ? "SORTIE" : "ENTREE"},
                                       {"quantite", std::abs(stock - avant.quantite)},
                                       {"prix_moyen_avant", avant.prix_moyen},
                                       {"prix_moyen_apres", cout},
                                       {"stock_avant", avant.quantite},
                                       {"stock_apres", stock}});
    };
    compter(11, 120);
    compter(15, 120);
    compter(15, 130);  // a cost alone: no line

    const auto journal = grand_livre_stock::journal(db);
    // Both sides must leave out the count that changes a cost alone.
    EXPECT_EQ(modeles::count_search(db, MOUVEMENTS_STOCK, flux_stock::journal()), std::ssize(journal.lignes));
    const auto mois = par_mois(db, flux_stock::journal());
    ASSERT_EQ(mois.size(), 2u);
    EXPECT_EQ(mois[0].mois, "2026-03");
    // The transfer of 2 between depots is not an exit: March shows just the 3 taken out.
    EXPECT_EQ(mois[0].flux.sortie, 3);
    grand_livre_stock::Flux total;
    for (const auto& m : mois) total += m.flux;
    // The months are added up in another order than the journal, so the comparison allows for the
    // last digits of a double.
    EXPECT_DOUBLE_EQ(total.entree, journal.totaux.entree);
    EXPECT_DOUBLE_EQ(total.sortie, journal.totaux.sortie);
    EXPECT_DOUBLE_EQ(total.valeur_entree, journal.totaux.valeur_entree);
    EXPECT_DOUBLE_EQ(total.valeur_sortie, journal.totaux.valeur_sortie);
}

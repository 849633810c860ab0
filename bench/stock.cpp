// What stock movements cost, and what their reports do, among three million of them.

#include "base/dates.h"
#include "base/nombres.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/stock/mouvements_service.h"

using namespace mouvements_service;

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts

    int i = 0;
    const auto article = [&] { return "ART-" + avec_zeros(std::to_string(1 + ++i * 7919 % 50'000), 6); };
    figure("entree_stock", duree([&] { creer_entree(db, {article(), "BOUTIQUE", 10, 100}); }) * 1000, "ms");
    figure("sortie_stock", duree([&] { creer_sortie(db, {article(), "BOUTIQUE", 1}); }) * 1000, "ms");
    figure("controle_20_articles", duree([&] {
                                       Besoins besoins;
                                       for (int n = 0; n < 20; ++n) besoins.ajouter(article(), 5);
                                       garder(lots_service::controle_vente_negative(db, besoins));
                                   }) * 1000,
           "ms");

    const std::string fin = aujourdhui(), debut = Date::aujourdhui().plus_jours(-30).texte();
    figure("journal_du_jour", duree([&] { garder(journal_stock(db, {.debut = fin, .fin = fin})); }) * 1000, "ms");
    figure("journal_du_mois", duree([&] { garder(journal_stock(db, {.debut = debut, .fin = fin})); }) * 1000, "ms");
    figure("grand_livre_du_mois", duree([&] { garder(grand_livre_stocks(db, {.debut = debut, .fin = fin})); }) * 1000, "ms");
    figure("grand_livre_article",
           duree([&] { garder(grand_livre_stocks(db, {.debut = debut, .fin = fin, .article_code = article()})); }) * 1000, "ms");
}

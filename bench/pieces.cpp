// What a document asks for while it is entered.

#include "base/dates.h"
#include "base/nombres.h"
#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/documents/lignes_recues.h"

namespace {

/// Another article each time: prices already known would measure nothing.
std::string article(int i) {
    return "ART-" + avec_zeros(std::to_string(1 + i * 7919 % 50'000), 6);
}

}  // namespace

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts

    int i = 0;
    PrixDocument prix(db, Sens::VENTE, {"CLI-000042"}, aujourdhui());
    std::vector<std::string> avertissements;
    figure("prix_ligne", duree([&] {
                             garder(lignes_recues::planifier(db, prix, 0, {{"article_code", article(++i)}}, {}, avertissements));
                         }) * 1000,
           "ms");

    for (const auto& [nom, texte] : {std::pair{"recherche_article_code", "ART-0345"},
                                     {"recherche_article_code_barres", "6180000345"},
                                     {"recherche_article_nom", "parfumé"},
                                     {"recherche_article_introuvable", "zzz"}})
        figure(nom, duree([&] { garder(recherche_articles::rechercher_articles(db, {.texte = texte})); }) * 1000, "ms");
    figure("article_scanne",
           duree([&] { garder(recherche_articles::chercher_article(db, "618" + avec_zeros(std::to_string(++i), 10))); }) * 1000,
           "ms");
}

#include "ui/outils/fiche_saisie.h"

#include <gmock/gmock.h>

using namespace fiche;
using testing::ElementsAre;

TEST(Parcours, lit_la_recherche_par_fenetres) {
    std::vector<std::pair<std::int64_t, std::int64_t>> lectures;
    LazyNavList clients(
        [&](std::int64_t offset, std::int64_t limit) {
            lectures.emplace_back(offset, limit);
            std::vector<Row> page;
            // Ten were deleted since the list was opened.
            for (auto i = offset; i < std::min<std::int64_t>(offset + limit, 110); ++i) page.push_back({{"id", i}});
            return page;
        },
        120);

    EXPECT_EQ(clients.at(0).entier("id"), 0);
    EXPECT_EQ(clients.at(60).entier("id"), 60);
    EXPECT_EQ(clients.at(109).entier("id"), 109);
    EXPECT_EQ(clients.at(84).entier("id"), 84);
    EXPECT_THAT(lectures, ElementsAre(std::pair(0, 50), std::pair(35, 50), std::pair(70, 50)));
    EXPECT_EQ(clients.trouver(-1), nullptr);
    EXPECT_EQ(clients.trouver(120), nullptr);
    EXPECT_THROW(clients.at(115), std::out_of_range);
}

static const ModelDef PRODUITS = {
    .table = "produits",
    .libelle = "nom",
    .colonnes{{"nom", modele::texte(20)},
              {"prix", modele::nombre},
              {"delai", modele::entier},
              {"taux", modele::nombre, modele::nul},
              {"vu", modele::instant}},
};

TEST(Saisie, un_nombre_se_tape_a_la_francaise_et_ne_devient_jamais_zero) {
    const auto champ = [](const char* colonne, const auto&... mots) {
        return completer(ChampDef("", colonne, mots...), PRODUITS);
    };
    struct Cas {
        ChampDef champ;
        const char* texte;
        Value valeur;
        bool refuse;
    };
    for (const auto& [def, texte, valeur, refuse] : {Cas{champ("prix"), " 1 500,50 ", 1500.5, false},
                                                     {champ("prix"), "", 0, false},
                                                     {champ("taux"), "", nullptr, false},
                                                     {champ("delai", si_vide(6)), "", 6, false},
                                                     {champ("prix"), "12 kg", nullptr, true},
                                                     {champ("delai"), "30,9", 30, false},
                                                     {champ("delai", exact), "30,9", nullptr, true},
                                                     {champ("delai", exact), "1 250", 1250, false},
                                                     {champ("nom"), "  Thé ", "Thé", false}}) {
        const auto lu = lire(def, texte);
        EXPECT_EQ(lu.valeur, valeur) << texte;
        EXPECT_EQ(!lu.erreur.empty(), refuse) << texte;
    }
    EXPECT_EQ(afficher(champ("prix"), 2.50), "2,5");
    EXPECT_EQ(afficher(champ("prix", montant), 5000000), "5\u202F000\u202F000");
    EXPECT_EQ(afficher(champ("prix", sans_zero), 0), "");
    EXPECT_EQ(afficher(champ("vu"), "2024-03-05 14:07:09"), "05/03/2024 14:07");
    EXPECT_TRUE(champ("vu").affiche);
}

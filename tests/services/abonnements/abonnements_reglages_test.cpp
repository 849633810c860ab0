// The settings of subscriptions, and what their articles cost by duration.

#include "services/abonnements/abonnements_reglages.h"

#include "services/abonnements/abonnements_de_test.h"
#include "services/abonnements/abonnements_durees.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Checks that options and price grids come back corrected or are refused, on a database filled by
// the fixture's helpers. Options written raw are read back through reglages, while enregistrer
// rejects bad values with a message. Grids and the discount scale are saved first, because
// proposer works its prices out from what is stored.
class ReglagesAbonnements : public AbonnementsDeTest {};
SUR_SQLITE(ReglagesAbonnements);

}  // namespace

TEST_P(ReglagesAbonnements, restent_dans_leurs_bornes) {
    using namespace abonnements_reglages;
    // Raw values bypass the checks of enregistrer, so reading has to cope: 5000 comes back as 999,
    // and an unknown term as A_ECHOIR.
    option("abo_intervalle", 5000);
    option("abo_terme", "X");
    EXPECT_EQ(reglages(db).entier("intervalle"), 999);
    EXPECT_EQ(reglages(db).texte("terme"), "A_ECHOIR");
    // The batch is all or nothing: rappel_jours 9 is valid, but 400 for its neighbour refuses
    // both, hence the 5 still read below.
    EXPECT_EQ(refus([&] { abonnements_reglages::enregistrer(db, {{"rappel_jours", 9}, {"preavis_jours", 400}}); }),
              "« preavis_jours » doit être un nombre entier de 0 à 365.");
    EXPECT_EQ(refus([&] { abonnements_reglages::enregistrer(db, {{"prix_unite", "SIECLE"}}); }), "Périodicité inconnue.");
    EXPECT_EQ(reglages(db).entier("rappel_jours"), 5);
    EXPECT_EQ(abonnements_reglages::enregistrer(db, {{"preavis_jours", 60}}).entier("preavis_jours"), 60);
    // Even an empty change is refused to a user without the right.
    connecter("issa");
    EXPECT_EQ(refus([&] { abonnements_reglages::enregistrer(db, {}); }),
              "Vous n'avez pas le droit de modifier les options des abonnements.");
}

TEST_P(ReglagesAbonnements, ou_s_ouvrent_les_ecrans_de_ventes) {
    const auto choix = [&] {
        std::vector<std::string> libelles;
        for (const auto& c : abonnements_reglages::perimetres(db)) libelles.push_back(c.libelle);
        return libelles;
    };
    // ElementsAre compares order too, so the first label matters as much as the set.
    EXPECT_THAT(choix(), ElementsAre("Toutes les ventes", "Abonnements", "Ventes hors abonnements"));
    option("abo_activite_principale", 1);
    option("abo_ventes_classiques", "SEPAREES");
    EXPECT_THAT(choix(), ElementsAre("Abonnements", "Ventes accessoires", "Toutes les ventes"));
    option("module_abonnements_actif", 0);
    EXPECT_THAT(choix(), IsEmpty());
}

TEST_P(ReglagesAbonnements, grilles_et_bareme) {
    using namespace abonnements_durees;
    creer(FAMILLES_ARTICLES, {{"code", "FORFAITS"}, {"libelle", "Forfaits"}, {"est_abonnement", 1}});
    article("NET", 30000, 0, {{"famille_code", "FORFAITS"}});
    article("RIZ", 500);
    EXPECT_EQ(refus([&] { enregistrer_grille(db, "RIZ", {}); }),
              "Les durées et prix se règlent sur un article d'une famille d'abonnement.");
    // One year and twelve months are the same length, so they count as a duplicate, reported under
    // the name « Année ».
    const std::tuple<Lignes, const char*> refusees[] = {
        {{{{"ANNEE", 1}, 1, {}}, {{"MOIS", 12}, 1, {}}}, "La durée « Année » figure deux fois."},
        {{{{"TRIMESTRE", 1}, 1, {}}}, "Durée incorrecte : un nombre de 1 à 999 et une unité."},
        {{{{"MOIS", 1}, -1, {}}}, "Prix incorrect pour la durée « Mois »."},
        {{{{"MOIS", 1}, 1, {"MOIS", 1000}}}, "Engagement incorrect pour la durée « Mois »."},
    };
    for (const auto& [lignes, message] : refusees) EXPECT_EQ(refus([&] { enregistrer_grille(db, "NET", lignes); }), message);
    // Saving normalises and sorts: 14 days become 2 weeks, a commitment of 0 years becomes 0
    // months, and the single day moves ahead.
    enregistrer_grille(db, "NET", {{{"JOUR", 14}, 14000, {"ANNEE", 0}}, {{"JOUR", 1}, 1000, {"MOIS", 12}}});
    EXPECT_EQ(grille(db, "NET"), (Lignes{{{"JOUR", 1}, 1000, {"MOIS", 12}}, {{"SEMAINE", 2}, 14000, {"MOIS", 0}}}));

    // Here the second value is a percentage taken off, not a price.
    enregistrer_bareme(db, {{{"JOUR", 1}, 0, {}},
                            {{"SEMAINE", 1}, 0, {}},
                            {{"MOIS", 1}, 0, {}},
                            {{"MOIS", 3}, 5, {}},
                            {{"MOIS", 6}, 8, {}},
                            {{"ANNEE", 1}, 15, {}}});
    EXPECT_EQ(refus([&] { enregistrer_bareme(db, {}); }), "Le barème demande au moins une durée.");
    std::vector<double> prix;
    // Prices start from the article's 30000 a month, not from its grid. A month counts 365.25 / 12
    // = 30.4375 days, so a day gives 985.6, rounded to 986, and a week 6899. Three months give
    // 90000 less 5 %, or 85500.
    for (const Ligne& l : proposer(db, "NET")) prix.push_back(l.valeur);
    EXPECT_THAT(prix, ElementsAre(986, 6899, 30000, 85500, 165600, 306000));
}

// What lists show and offer.

#include "aide/societe_de_test.h"
#include "base/dates.h"
#include "modules/abonnements_model.h"
#include "modules/modeles.h"
#include "modules/paie_model.h"
#include "modules/projets_model.h"
#include "modules/stock_model.h"
#include "modules/tarification_model.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Checks what lists show and in which order: employees, stock movements, articles, lots, prices
// and projects, along with the wording of durations. Each database test writes a few rows chosen
// to differ on one point, such as a shared name or a past date, then compares the codes or labels
// returned with an exact sequence. Most of them build a filter, turn it into a search and run it,
// so both the filter and the sort are under test. Durations are plain values and need no database.
class Listes : public SocieteDeTest {
protected:
    static std::vector<std::string> libelles(const std::vector<modeles::Choix>& choix) {
        std::vector<std::string> tous;
        for (const auto& c : choix) tous.push_back(c.libelle);
        return tous;
    }
    // de and vers may be nullptr, which is stored as null: an entry has no source and an exit no
    // destination. Quantities are passed unsigned, with the direction in sens, and each unit is
    // worth 10.
    void mouvement(const char* numero, const char* type, const char* sens, const char* de, const char* vers, double quantite,
                   const char* date) {
        db.insert("mouvements_stock", {{"numero", numero},
                                       {"article_code", "RIZ"},
                                       {"type_mouvement", type},
                                       {"sens", sens},
                                       {"depot_source_code", de ? Value(de) : Value()},
                                       {"depot_destination_code", vers ? Value(vers) : Value()},
                                       {"quantite", quantite},
                                       {"valeur_totale_ht", quantite * 10},
                                       {"date_mouvement", date}});
    }
};
SUR_CHAQUE_MOTEUR(Listes);

}  // namespace

TEST_P(Listes, un_employe_se_choisit_par_son_nom) {
    for (const auto& [code, nom, prenom, actif] :
         {std::tuple{"E001", "ONDO", "Paul", 1}, {"E002", "ONDO", "Paul", 0}, {"E003", "NZE", "Marie", 1}})
        creer(EMPLOYES, {{"code", code}, {"nom", nom}, {"prenom", prenom}, {"est_actif", actif}});
    const auto offerts = [&](const paie_model::FiltreEmployes& f) { return libelles(paie_model::choix_employes(db, f)); };
    // Two employees share a name, so their labels carry the code to tell them apart; NZE Marie
    // needs none.
    EXPECT_THAT(offerts({}), ElementsAre("NZE Marie", "ONDO Paul (E001)", "ONDO Paul (E002)"));
    EXPECT_THAT(offerts({.actifs = true, .avec_code = true}), ElementsAre("E003 — NZE Marie", "E001 — ONDO Paul"));

    const paie_model::FiltreEmployes vendeurs{.actifs = true, .profil = paie_model::PROFIL_COMMERCIAL};
    // Nobody has the profile yet, and the filter then offers both active employees rather than an
    // empty list.
    EXPECT_EQ(offerts(vendeurs).size(), 2u);
    modeles::reecrire(db, EMPLOYES_PROFILS, {{"employe_code", "E002"}}, {{{"profil_code", "COMMERCIAL"}}});
    EXPECT_EQ(offerts(vendeurs).size(), 2u);  // he has left
    modeles::reecrire(db, EMPLOYES_PROFILS, {{"employe_code", "E003"}}, {{{"profil_code", "COMMERCIAL"}}});
    EXPECT_THAT(offerts(vendeurs), ElementsAre("NZE Marie"));
    // The refused rewrite must leave the earlier profile in place. Were it lost, two names would
    // be offered again.
    EXPECT_THROW(modeles::reecrire(db, EMPLOYES_PROFILS, {{"employe_code", "E003"}}, {{{"profil_code", ""}}}), ErreurMetier);
    EXPECT_THAT(offerts(vendeurs), ElementsAre("NZE Marie"));
}

TEST_P(Listes, les_mouvements_se_filtrent_et_s_additionnent) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz parfumé"}});
    creer(DEPOTS, {{"code", "D2"}, {"libelle", "Nord"}});
    mouvement("ENT-1", "MVT_ENTREE", "ENTREE", nullptr, "DEPOT-PRINCIPAL", 5, "2024-03-30");
    // A transfer is stored with sens SORTIE, so totals must tell it from a real exit by its type.
    // The 17:00 checks that an end date takes in its whole day.
    mouvement("TRF-1", "MVT_TRANSFERT", "SORTIE", "DEPOT-PRINCIPAL", "D2", 3, "2024-03-31 17:00");
    mouvement("SOR-1", "MVT_SORTIE", "SORTIE", "D2", nullptr, 2, "2024-04-01");

    using F = stock_model::FiltreMouvements;
    // PARFUM matches through the article's designation, whatever the case. A depot matches as
    // source or as destination, hence TRF-1 under D2.
    const std::pair<F, std::vector<std::string>> cas[] = {
        {F{}, {"SOR-1", "TRF-1", "ENT-1"}},
        {F{.texte = "PARFUM", .date_fin = "2024-03-31"}, {"TRF-1", "ENT-1"}},
        {F{.depot_code = "D2"}, {"SOR-1", "TRF-1"}},
        {F{.type_mouvement = "MVT_SORTIE", .date_debut = "2024-03-31"}, {"SOR-1"}},
    };
    for (const auto& [filtre, numeros] : cas) {
        EXPECT_EQ(trouver(MOUVEMENTS_STOCK, stock_model::recherche(filtre), "numero"), numeros);
        EXPECT_EQ(modeles::count_search(db, MOUVEMENTS_STOCK, stock_model::recherche(filtre)),
                  static_cast<std::int64_t>(numeros.size()));
    }
    const auto tous = stock_model::recherche(F{});
    // Totals come either from the search or from rows already loaded, and the two must agree.
    for (const auto& t : {stock_model::totaux(db, tous), stock_model::totaux(modeles::search(db, MOUVEMENTS_STOCK, tous))}) {
        EXPECT_EQ(t.nombre, 3);
        // 5 - 2 = 3: the transfer moves goods between depots and leaves the overall quantity
        // alone.
        EXPECT_EQ(t.quantite, 3);  // what came in, less what went out
        EXPECT_EQ(t.sens.at("TRANSFERT").quantite, 3);
        // 2 x 10 = 20. Counting the transfer as an exit would give 50.
        EXPECT_EQ(t.sens.at("SORTIE").valeur, 20);
    }
    EXPECT_THAT(stock_model::types_presents(db), ElementsAre("MVT_ENTREE", "MVT_SORTIE", "MVT_TRANSFERT"));
}

TEST_P(Listes, le_stock_se_trie_et_dit_ses_alertes) {
    // With stock_mini at 10, a stock of 9 is critical, 0 is a shortage and 50 is neither. A
    // critical article still counts as in stock.
    for (const auto& [code, quantite] : {std::pair{"A", 9}, {"B", 0}, {"C", 50}}) {
        creer(ARTICLES, {{"code", code},
                         {"code_barre", std::string("61811") + code},
                         {"designation", code},
                         {"stock_mini", 10},
                         {"fournisseur_principal_code", "FOU-CASH"}});
        db.insert("stocks", {{"article_code", code}, {"depot_code", "DEPOT-PRINCIPAL"}, {"quantite_reelle", quantite}});
    }
    using F = stock_model::FiltreArticles;
    const auto codes = [&](const F& filtre) { return trouver(STOCK_ARTICLES, stock_model::recherche(filtre), "code_article"); };
    EXPECT_THAT(codes({.disponibilite = "EN_STOCK"}), ElementsAre("A", "C"));
    EXPECT_THAT(codes({.disponibilite = "CRITIQUE"}), ElementsAre("A"));
    EXPECT_THAT(codes({.fournisseur_code = "FOU-CASH", .disponibilite = "RUPTURE"}), ElementsAre("B"));
    // Code and designation are a single letter here, so the match has to come from the barcode,
    // whatever the case.
    EXPECT_THAT(codes({.texte = "61811c"}), ElementsAre("C"));
    EXPECT_THAT(trouver(STOCK_ARTICLES, {.tri = "stock_disponible", .decroissant = true}, "code_article"),
                ElementsAre("C", "A", "B"));
}

TEST_P(Listes, le_premier_lot_est_celui_qui_expire) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}, {"gere_lots", 1}});
    const auto jour = [](int n) { return Date::aujourdhui().plus_jours(n).texte(); };
    // The first tuple spells out its types because the dates mix a literal with std::string.
    // Counting days from today keeps each lot in the same state whenever the test runs.
    for (const auto& [numero, date, quantite] : {std::tuple<const char*, std::string, int>{"SANS", "", 1},
                                                 {"LOIN", jour(300), 1},
                                                 {"VITE", jour(5), 1},
                                                 {"PASSE", jour(-1), 4},
                                                 {"VENDU", jour(-9), 0}}) {
        creer(LOTS_ARTICLES,
              {{"numero_lot", numero}, {"article_code", "RIZ"}, {"date_peremption", date}, {"prix_achat_ht", 100}});
        // VENDU gets no movement, so it exists as a lot with nothing in stock.
        if (quantite)
            db.insert("mouvements_stock", {{"numero", numero},
                                           {"article_code", "RIZ"},
                                           {"lot_numero", numero},
                                           {"type_mouvement", "MVT_ENTREE"},
                                           {"sens", "ENTREE"},
                                           {"depot_destination_code", "DEPOT-PRINCIPAL"},
                                           {"quantite", quantite},
                                           {"date_mouvement", jour(0)}});
    }
    const auto lots = [&](const stock_model::FiltreLots& f) {
        return trouver(LOTS_ARTICLES, stock_model::recherche(f), "numero_lot");
    };
    // The earliest expiry comes first, even for a lot with no stock, and the undated lot comes
    // last.
    EXPECT_THAT(lots({}), ElementsAre("VENDU", "PASSE", "VITE", "LOIN", "SANS"));
    EXPECT_THAT(lots({.statut_peremption = "PERIME", .en_stock = true}), ElementsAre("PASSE"));
    const auto figures = stock_model::figures_lots(db);
    // VENDU is out of stock, so 4 lots of 5 are in stock and 1 is expired, not 2. The alert is
    // VITE, 5 days away; LOIN, at 300, doesn't raise one.
    EXPECT_THAT((std::vector<std::int64_t>{figures.total, figures.en_stock, figures.perimes, figures.alertes, figures.bloques}),
                ElementsAre(5, 4, 1, 1, 0));
    // The 4 units of PASSE at 100 each; VENDU has no quantity to add.
    EXPECT_EQ(figures.valeur_perimee, 400);
}

TEST_P(Listes, un_article_montre_ses_prix_en_vigueur) {
    creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}});
    for (const auto& [code, libelle, defaut, actif] :
         {std::tuple{"A", "Avant", 0, 1}, {"Z", "Zone", 1, 1}, {"X", "Ancien", 0, 0}}) {
        creer(TYPES_TARIFS, {{"code", code}, {"libelle", libelle}, {"est_defaut", defaut}, {"actif", actif}});
        creer(TARIFS_ARTICLES, {{"code_tarif", code}, {"code_article", "RIZ"}, {"prix_ht", 10}});
    }
    std::vector<std::string> noms;
    for (const auto& prix : tarification_model::tarifs_de_l_article(db, "RIZ")) noms.push_back(prix.texte("libelle_tarif"));
    // The default price list leads, although Zone sorts after Avant by code and by label. The
    // inactive one is left out.
    EXPECT_THAT(noms, ElementsAre("Zone", "Avant"));
    // An inactive price list can still be read when asked for by its code.
    EXPECT_EQ(tarification_model::articles_du_tarif(db, "X").front().texte("designation"), "Riz");
    EXPECT_THAT(libelles(modeles::choix(db, TARIFS_ARTICLES, "code_tarif")), ElementsAre("Zone", "Avant"));
}

TEST_P(Listes, un_projet_clos_reste_sur_ses_pieces) {
    for (const auto& [code, cloture] : {std::pair{"P1", 0}, {"P2", 1}, {"P3", 0}})
        creer(PROJETS, {{"code", code}, {"libelle", "Toit"}, {"cloture", cloture}, {"createur_login", cloture ? "" : "admin"}});
    EXPECT_THAT(libelles(projets_model::choix_actifs(db)), ElementsAre("P3 — Toit", "P1 — Toit"));
    // Naming P2 keeps it on offer although it is closed and its createur_login isn't admin, so a
    // document already tied to it can still show it.
    EXPECT_THAT(libelles(projets_model::choix_actifs(db, "P2", "admin")), ElementsAre("P3 — Toit", "P2 — Toit", "P1 — Toit"));
}

TEST(Durees, se_disent_comme_on_parle) {
    using namespace abonnements_model;
    // Whole years and weeks are folded into the larger unit: 24 / 12 = 2 and 84 / 7 = 12. 18
    // months isn't a whole number of years, so it stays.
    EXPECT_EQ(normaliser_duree({"mois", 24}), (Duree{"ANNEE", 2}));
    EXPECT_EQ(normaliser_duree({"MOIS", 18}), (Duree{"MOIS", 18}));
    EXPECT_EQ(normaliser_duree({"JOUR", 84}), (Duree{"SEMAINE", 12}));
    // An unknown unit becomes MOIS and a negative count becomes 0.
    EXPECT_EQ(normaliser_duree({"DECADE", -3}), (Duree{"MOIS", 0}));
    // 2 x 6 = 12, left in months. The way back isn't symmetrical: 12 months stay as they are,
    // while 6 become one SEMESTRE.
    EXPECT_EQ(composer_duree(2, "SEMESTRE"), (Duree{"MOIS", 12}));
    EXPECT_EQ(decomposer_duree({"MOIS", 12}), (Duree{"MOIS", 12}));
    EXPECT_EQ(decomposer_duree({"MOIS", 6}), (Duree{"SEMESTRE", 1}));
    EXPECT_EQ(libelle_periodicite({"MOIS", 2}) + libelle_periodicite({"MOIS", 5}), "BimestrielleTous les 5 mois");
    // Labels are joined to be compared in one go. A length of zero gives an empty label, so
    // nothing follows "2 ans".
    EXPECT_EQ(libelle_duree({"JOUR", 7}) + libelle_duree({"MOIS", 24}) + libelle_duree({"MOIS", 0}), "Semaine2 ans");
    // Unlike libelle_duree, this keeps the unit it is given: 12 months read "12 mois", not "1 an",
    // and zero has a word of its own.
    EXPECT_EQ(libelle_engagement({"ANNEE", 1}) + libelle_engagement({"MOIS", 12}) + libelle_engagement({"MOIS", 0}),
              "1 an12 moisaucun");
}

// What sets the price of a sale: tariffs, promotions, discounts.

#include "aide/societe_de_test.h"
#include "db/lectures_groupees.h"
#include "modules/modeles.h"
#include "services/droits/droits_de_test.h"
#include "services/tarification/promotions_service.h"
#include "services/tarification/remises_service.h"
#include "services/tarification/tarifs_service.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// RIZ belongs to EPICERIE, itself under VIVRES, which gives tests a family and a parent family to
// inherit from. AWA is a client with neither tariff nor discount at the start.
class Tarification : public DroitsDeTest {
protected:
    Tarification() {
        connecter("awa", {"ADMIN"});
        // The parent comes first, since EPICERIE names it.
        for (const auto& [code, parente] : {std::pair{"VIVRES", ""}, {"EPICERIE", "VIVRES"}})
            creer(FAMILLES_ARTICLES, {{"code", code}, {"libelle", code}, {"famille_parente_code", parente}});
        creer(ARTICLES, {{"code", "RIZ"}, {"designation", "Riz"}, {"famille_code", "EPICERIE"}});
        creer(CLIENTS, {{"code", "AWA"}, {"raison_sociale", "Awa"}});
    }

    // A price of 0 creates the tariff without any price for RIZ. The price with taxes is always
    // one more than the price without, so a result tells which of the two was read: 71 for a
    // tariff of 70 means the one with taxes.
    void tarif(const char* code, double prix, const Row& autres = {}) {
        creer(TYPES_TARIFS, Row{{"code", code}, {"libelle", code}}.mettre(autres));
        if (prix > 0)
            creer(TARIFS_ARTICLES, {{"code_tarif", code}, {"code_article", "RIZ"}, {"prix_ht", prix}, {"prix_ttc", prix + 1}});
    }
    /// The category and the price that a client is asked for rice, which costs 100 without any.
    std::string prix(const char* client = "AWA") {
        // The record's price of 100 and its coefficient of 1.18 are given by hand. A result
        // without a code means that no tariff was retained.
        const auto p = tarifs_service::prix_vente(db, "RIZ", {.ht = 100, .coefficient_ttc = 1.18}, client);
        return (p.tarif ? p.tarif->code + " " : "") + Value(p.prix).texte();
    }

    void promotion(const char* code, const char* portee, const Row& autres = {}) {
        creer(PROMOTIONS, Row{{"code", code},
                              {"libelle", code},
                              {"portee", portee},
                              {"valeur", 10},
                              {"date_debut", "2026-03-01"},
                              {"date_fin", "2026-03-31"}}
                              .mettre(autres));
    }
    // The default day is the last of the period that promotion() sets, so most checks also show
    // that the end date is included.
    std::string promue(const char* jour = "2026-03-31") {
        return promotions_service::PromotionResolver(db, jour).resoudre("RIZ", 1000).code;
    }

    // A new resolver each time, so that changes made between two calls are read. In order: the
    // rate for rice, the highest rate allowed on its line, and the highest allowed at the foot of
    // the document.
    std::vector<double> remises(const char* client = "AWA") {
        remises_service::RemiseResolver r(db, client);
        return {r.taux_pour_article("RIZ"), r.plafond_pour_article("RIZ"), r.plafond_pied()};
    }
};
SUR_CHAQUE_MOTEUR(Tarification);

}  // namespace

TEST_P(Tarification, le_tarif_le_plus_precis_qui_a_un_prix) {
    EXPECT_EQ(prix(), "100");
    tarif("APPLI", 90);
    tarifs_service::definir_defaut_appli(db, "APPLI");
    EXPECT_EQ(prix(), "APPLI 90");
    tarif("GROS", 80);
    // Set on the parent family, so the search has to climb from EPICERIE to VIVRES, and what it
    // finds there passes before the default of the application.
    db.update("familles_articles", {{"code_type_tarif_defaut", "GROS"}}, "code = ?", {"VIVRES"});
    EXPECT_EQ(prix(), "GROS 80");
    tarif("VIDE", 0);
    // The article's own tariff would come before the family's, but VIDE has no price for rice and
    // is passed over.
    db.update("articles", {{"code_type_tarif_defaut", "VIDE"}}, "code = ?", {"RIZ"});
    EXPECT_EQ(prix(), "GROS 80");
    tarif("DETAIL", 70, {{"est_ttc", 1}});
    db.update("clients", {{"code_type_tarif", "DETAIL"}}, "code = ?", {"AWA"});
    EXPECT_EQ(prix(), "DETAIL 71");
    // Without a client, DETAIL is out of reach and the family's tariff returns.
    EXPECT_EQ(prix(""), "GROS 80");
    db.execute("DELETE FROM tarifs_articles WHERE code_tarif = 'DETAIL'");
    EXPECT_EQ(prix(), "GROS 80");
    db.execute("DELETE FROM tarifs_articles WHERE code_tarif = 'GROS'");
    EXPECT_EQ(prix(), "APPLI 90");
    // Stays alive until the end of the test: prices deleted or added after it was built must still
    // be seen by the calls that follow.
    const LecturesGroupees ensemble(db, {"RIZ", "SEL"});
    db.execute("DELETE FROM tarifs_articles WHERE code_tarif = 'APPLI'");
    // No tariff has a price left, so the client's own is kept with the price of the record: DETAIL
    // includes taxes, hence 100 x 1.18 = 118.
    EXPECT_EQ(prix(), "DETAIL 118") << "le prix de la fiche, avec ses taxes";
    creer(TARIFS_ARTICLES, {{"code_tarif", "APPLI"}, {"code_article", "RIZ"}, {"prix_ht", 90}});
    creer(TARIFS_ARTICLES, {{"code_tarif", "GROS"}, {"code_article", "RIZ"}, {"prix_ht", 80}});
    // An inactive tariff no longer counts, even when the client's record still names it.
    db.update("types_tarifs", {{"actif", 0}}, "code = ?", {"DETAIL"});
    EXPECT_EQ(prix(), "GROS 80");

    // Families that are each other's parents.
    db.update("familles_articles", {{"famille_parente_code", "EPICERIE"}, {"code_type_tarif_defaut", nullptr}}, "code = ?",
              {"VIVRES"});
    // The climb through the families must end in spite of the loop, then fall back on the default
    // of the application.
    EXPECT_EQ(prix(), "APPLI 90");

    std::vector<std::string> choix;
    for (const auto& c : tarifs_service::choix_tarifs(db)) choix.push_back(c.libelle);
    // The list for choosing keeps inactive tariffs, marked as such, and those without a price.
    EXPECT_THAT(choix, ElementsAre("APPLI", "DETAIL (inactif)", "GROS", "VIDE"));
}

TEST_P(Tarification, un_client_affecte_obtient_le_tarif_jusqu_a_ce_qu_on_le_retire) {
    tarif("GROS", 80);
    tarif("DETAIL", 70);
    const auto affectes = [&] { return db.fetch_scalar("SELECT COUNT(*) FROM tarifs_clients").entier(); };
    tarifs_service::affecter_client(db, "GROS", "AWA");
    EXPECT_EQ(prix(), "GROS 80");
    // A second assignment replaces the first, which leaves a single row.
    tarifs_service::affecter_client(db, "DETAIL", "AWA");
    EXPECT_EQ(prix(), "DETAIL 70");
    EXPECT_EQ(affectes(), 1);
    // Removing a tariff that the client no longer has must not take away the current one.
    tarifs_service::retirer_client(db, "GROS", "AWA");
    EXPECT_EQ(prix(), "DETAIL 70");
    tarifs_service::retirer_client(db, "DETAIL", "AWA");
    EXPECT_EQ(prix(), "100");
    EXPECT_EQ(affectes(), 0);
}

TEST_P(Tarification, la_promotion_la_plus_forte_puis_la_plus_precise) {
    EXPECT_EQ(promue(), "");
    promotion("PARTOUT", "GLOBALE");
    // Both of the next promotions have a higher priority than PARTOUT; the period and the active
    // flag must rule them out before priorities are compared.
    promotion("AVRIL", "GLOBALE", {{"priorite", 9}, {"date_debut", "2026-04-01"}, {"date_fin", "2026-04-30"}});
    promotion("ARRETEE", "GLOBALE", {{"priorite", 9}, {"est_actif", 0}});
    EXPECT_EQ(promue(), "PARTOUT");
    EXPECT_EQ(promue("2026-02-28"), "");
    EXPECT_EQ(promue("2026-04-01"), "AVRIL");

    promotion("EPICERIE", "FAMILLES");
    creer(PROMOTIONS_FAMILLES, {{"promotion_code", "EPICERIE"}, {"famille_code", "EPICERIE"}});
    // At equal priority, a promotion on the family beats a global one, and below, one on the
    // article beats both.
    EXPECT_EQ(promue(), "EPICERIE");
    for (const auto& [code, debut] : {std::pair{"RIZ1", "2026-03-02"}, {"RIZ2", "2026-03-15"}}) {
        promotion(code, "ARTICLES", {{"date_debut", debut}});
        creer(PROMOTIONS_ARTICLES, {{"promotion_code", code}, {"article_code", "RIZ"}});
    }
    // Both article promotions run on the 31st, and the one that started last wins. On the 10th
    // RIZ2 has not begun, which leaves RIZ1.
    EXPECT_EQ(promue(), "RIZ2");
    EXPECT_EQ(promue("2026-03-10"), "RIZ1");
    // Priority passes before precision: 1 is enough for a global promotion to beat those on the
    // article.
    db.update("promotions", {{"priorite", 1}}, "code = ?", {"PARTOUT"});
    EXPECT_EQ(promue(), "PARTOUT");
}

TEST_P(Tarification, un_prix_fixe_en_donne_un_a_ce_qui_n_en_a_pas) {
    promotion("FIXE", "GLOBALE", {{"type_remise", "PRIX_FIXE"}, {"valeur", 500}});
    promotions_service::PromotionResolver promotions(db, "2026-03-31");
    // A fixed price fills in for a missing one and lowers a higher one, but never raises a lower
    // one: 400 stays 400.
    for (const auto& [prix, attendu] : {std::pair{0.0, 500.0}, {400.0, 400.0}, {600.0, 500.0}})
        EXPECT_EQ(promotions.resoudre("RIZ", prix).prix, attendu) << prix;
}

TEST_P(Tarification, le_tarif_en_vigueur_suit_un_prix_corrige_ailleurs) {
    tarif("DETAIL", 1000, {{"est_ttc", 1}});
    tarif("GROS", 900);
    tarifs_service::definir_defaut_appli(db, "DETAIL");
    // The record is changed behind the service's back, then suivre_fiche carries the price over to
    // the tariff in force: 1271.19 x 1.18 gives 1500 with taxes. GROS is not in force and keeps
    // its 900.
    db.update("articles", {{"prix_vente_ht", 1271.19}}, "code = ?", {"RIZ"});
    tarifs_service::suivre_fiche(db, "RIZ");
    EXPECT_EQ(prix(""), "DETAIL 1500");
    EXPECT_EQ(db.fetch_scalar("SELECT prix_ht FROM tarifs_articles WHERE code_tarif = 'GROS'"), Value(900));
}

TEST(Promotions, prix_net) {
    // The net price stops at zero for a percentage above 100 or an amount above the price, and is
    // rounded to four decimals. An unknown type changes nothing. A fixed price is returned even
    // above the current one; keeping the lower of the two is left to the resolver.
    for (const auto& [type, valeur, attendu] : {std::tuple{"POURCENTAGE", 10.0, 900.0},
                                                {"POURCENTAGE", 120.0, 0.0},
                                                {"MONTANT", 1500.0, 0.0},
                                                {"MONTANT", 1.0 / 3, 999.6667},
                                                {"PRIX_FIXE", 1200.0, 1200.0},
                                                {"CADEAU", 50.0, 1000.0}})
        EXPECT_EQ(promotions_service::prix_net_promotion({.type_remise = type, .valeur = valeur}, 1000), attendu) << type;
}

TEST_P(Tarification, remises_d_un_client_et_leurs_plafonds) {
    // Ceilings depend on who is signed in, as the end of this test shows, so the session of the
    // fixture is closed first.
    rbac().clear();
    EXPECT_THAT(remises(), ElementsAre(0, 0, 0));
    db.update("clients", {{"taux_remise_global", 10}}, "code = ?", {"AWA"});
    creer(REMISES_CLIENTS_FAMILLES, {{"client_code", "AWA"}, {"famille_code", "EPICERIE"}, {"taux_remise", 5}});
    creer(REMISES_CLIENTS_ARTICLES, {{"client_code", "AWA"}, {"article_code", "RIZ"}, {"taux_remise", 20}});
    // Without cascade the article's rate of 20 is used alone, not added to the family's 5 or the
    // client's 10. At the foot, only the client's global 10 counts.
    EXPECT_THAT(remises(), ElementsAre(20, 20, 10));
    db.execute("UPDATE options_logiciel SET mode_application_remises = 'CASCADE', remise_libre_max = 25");
    // In cascade, each rate applies to what the others leave: 0.90 x 0.95 x 0.80 = 0.684, hence
    // 31.6. The free discount of 25 raises the ceiling at the foot from 10, but does not lower the
    // 31.6 already granted on the article.
    EXPECT_THAT(remises(), ElementsAre(31.6, 31.6, 25));
    EXPECT_THAT(remises(""), ElementsAre(0, 25, 25));
    db.update("articles", {{"taux_remise_max", 15}}, "code = ?", {"RIZ"});
    // The article's own maximum cuts both the rate and the ceiling of the line, but not the foot.
    EXPECT_THAT(remises(), ElementsAre(15, 15, 25));

    RbacSession patron;
    patron.login(db, *db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'"));
    // Puts the other session in place for the rest of the block.
    const SousSession au_bureau(patron);
    EXPECT_THAT(remises(), ElementsAre(15, 15, 100));  // nobody passes the limit of the article
}

TEST(Remises, en_cascade) {
    // Half of a half remains, so 75 and not 100. Then 0.66667 squared is 0.4444489, hence 55.5551
    // with four decimals. A rate above 100 gives 100, whatever follows it.
    EXPECT_EQ(remises_service::cascade({0, 50, 50}), 75);
    EXPECT_EQ(remises_service::cascade({33.333, 33.333}), 55.5551);
    EXPECT_EQ(remises_service::cascade({120, 10}), 100);
    EXPECT_EQ(remises_service::cascade({}), 0);
}

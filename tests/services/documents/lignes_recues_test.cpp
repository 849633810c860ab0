// The price of a line that a phone sends.

#include "services/documents/lignes_recues.h"

#include "aide/societe_de_test.h"
#include "modules/modeles.h"
#include "services/documents/refus_document.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A test sets sens, client and pied, then calls planifier, which prices one line from the database
// with those values. Nothing is saved, so each call starts from what the test passes in.
class LignesRecues : public SocieteDeTest {
protected:
    // RIZ costs 8000 to sell and 500 to buy per base unit, with 12 units to its packaging. The
    // DETAIL tariff includes taxes but has no price for RIZ until au_detail gives one. Awa has a 5
    // % discount of her own, and the ONG pays no tax.
    LignesRecues() {
        creer(FAMILLES_ARTICLES, {{"code", "EPICERIE"}, {"libelle", "Épicerie"}});
        creer(ARTICLES, {{"code", "RIZ"},
                         {"designation", "Riz parfumé"},
                         {"famille_code", "EPICERIE"},
                         {"prix_vente_ht", 8000},
                         {"prix_achat_ht", 500},
                         {"coefficient_conversion", 12}});
        creer(TYPES_TARIFS, {{"code", "DETAIL"}, {"libelle", "Détail"}, {"est_ttc", 1}});
        creer(CLIENTS, {{"code", "AWA"}, {"raison_sociale", "Awa"}, {"code_type_tarif", "DETAIL"}, {"taux_remise_global", 5}});
        creer(CLIENTS, {{"code", "ONG"}, {"raison_sociale", "Une ONG"}, {"code_type_tarif", "DETAIL"}, {"est_exonere", 1}});
    }

    void au_detail(double prix_ttc) {
        creer(TARIFS_ARTICLES, {{"code_tarif", "DETAIL"}, {"code_article", "RIZ"}, {"prix_ttc", prix_ttc}});
    }
    // The dates surround the 15 March that planifier uses. When cumulable is false, the promotion
    // shuts out the client's other discounts.
    void promotion(double pourcentage, bool cumulable = true) {
        creer(PROMOTIONS, {{"code", "MARS"},
                           {"libelle", "Mars"},
                           {"valeur", pourcentage},
                           {"date_debut", "2026-03-01"},
                           {"date_fin", "2026-03-31"},
                           {"cumulable_remises_client", cumulable}});
    }
    // Values given by the caller are laid over the defaults of a carton of 12. The key comes back
    // as a Value, ready to be sent as conditionnement_id.
    Value conditionnement(const Row& valeurs) {
        auto carton =
            creer(CONDITIONNEMENTS, Row{{"code", "CRT"}, {"libelle", "Carton"}, {"quantite_contenu", 12}}.mettre(valeurs));
        db.update("conditionnements", {{"contenu_variable", valeurs["contenu_variable"].vrai()}}, "code = ?", {"CRT"});
        return carton.cle();
    }

    // An empty stockee stands for a new line. The index 2 is what messages show as lignes[2].
    // Warnings are cleared first, so a test sees those of its last call.
    LigneDocument planifier(const Row& recue, const Row& stockee = {}) {
        avertissements.clear();
        PrixDocument prix(db, sens, {client, client == "ONG"}, "2026-03-15");
        prix.definir_pied(pied);
        return lignes_recues::planifier(db, prix, 2, recue, stockee, avertissements);
    }
    // Puts code, first field and message in one string. A plain ErreurMetier has no field, so its
    // message stands alone, and an accepted line gives an empty string.
    std::string refus(const Row& recue, const Row& stockee = {}) {
        try {
            planifier(recue, stockee);
        } catch (const RefusDocument& e) {
            return std::string(e.code()) + " " + e.champs.begin()->first + " : " + e.what();
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return "";
    }

    Sens sens = Sens::VENTE;
    std::string client = "AWA";
    double pied = 0;
    std::vector<std::string> avertissements;
};
SUR_SQLITE(LignesRecues);

}  // namespace

TEST_P(LignesRecues, tarif_avec_taxes_et_promotion) {
    au_detail(11800);
    promotion(10);
    // 11 800 with 18 % of tax is 10 000 before it, and the promotion takes 10 % off: 9000. The
    // article is found in lower case too, and a discount of 0 sets aside Awa's 5 %.
    LigneDocument ligne = planifier({{"article_code", "riz"}, {"remise", 0}});
    EXPECT_EQ(ligne.pu_ht, 9000);
    EXPECT_EQ(ligne.montant_taxes(), 1620);
    EXPECT_EQ(ligne.montant_ttc(), 10620);
    EXPECT_EQ(ligne.tarif_code, "DETAIL");
    EXPECT_EQ(ligne.promotion_code, "MARS");
    EXPECT_EQ(ligne.designation, "Riz parfumé");

    // The exempt client pays the same 10 620 as the others: the tariff less 10 % becomes the
    // untaxed price instead of being divided by 1.18.
    client = "ONG";
    ligne = planifier({{"article_code", "RIZ"}});
    EXPECT_EQ(ligne.pu_ht, 10620);
    EXPECT_THAT(ligne.taxes, IsEmpty());
    EXPECT_EQ(ligne.montant_ttc(), 10620);
}

TEST_P(LignesRecues, un_prix_avec_taxes_reste_au_centime) {
    au_detail(24.35);
    const LigneDocument ligne = planifier({{"article_code", "RIZ"}, {"remise", 0}});
    EXPECT_EQ(ligne.montant_ttc(), 24.35);
    // The line goes through its stored form and back. Changing the designation alone must not lose
    // a cent on a price that does not divide evenly.
    const Row stockee = Row{{"id", 7}}.mettre(ligne.vers_base());
    EXPECT_EQ(planifier({{"id", 7}, {"designation", "Riz du jour"}}, stockee).montant_ttc(), 24.35);
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"remise", 0}, {"prix_unitaire_ttc", 99.99}}).montant_ttc(), 99.99);
}

TEST_P(LignesRecues, un_article_sans_aucun_prix_est_refuse) {
    EXPECT_EQ(planifier({{"article_code", "RIZ"}}).pu_ht, 8000) << "son tarif n'en a pas : celui de la fiche";
    // Neither the tariff nor the article has a price now, so one has to be typed. It may be sent
    // as text with a space in it, and 11 800 with taxes gives 10 000.
    db.execute("UPDATE articles SET prix_vente_ht = 0");
    EXPECT_EQ(refus({{"article_code", "RIZ"}}),
              "SAISIE lignes[2].prix_unitaire_ttc : « Riz parfumé » n'a pas de prix : saisissez-le.");
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"prix_unitaire_ttc", "11 800"}}).pu_ht, 10000);
}

TEST_P(LignesRecues, ce_qui_n_est_pas_envoye_reste_comme_avant) {
    au_detail(11800);
    promotion(10, false);
    const Row stockee = {{"id", 7},
                         {"article_code", "RIZ"},
                         {"designation", "Riz du jour"},
                         {"quantite_commandee", 3},
                         {"prix_unitaire_ht", 7500},
                         {"taux_remise", 0},
                         {"promotion_code", "MARS"},
                         {"coefficient_stock", 12}};
    // The article is no longer active, which would refuse a new line but must not block one that
    // is already stored.
    db.update("articles", {{"est_actif", 0}}, "code = ?", {"RIZ"});
    // Just the id is sent, so price, quantity and designation come from the stored line. Pricing
    // it anew would give 9000 instead of 7500, and 3 packs of 12 still make 36 units.
    LigneDocument ligne = planifier({{"id", 7}}, stockee);
    EXPECT_EQ(ligne.pu_ht, 7500);
    EXPECT_EQ(ligne.quantite, 3);
    EXPECT_EQ(ligne.quantite_base(), 36);
    EXPECT_EQ(ligne.designation, "Riz du jour");
    EXPECT_EQ(ligne.promotion_code, "MARS");
    // Read again from the promotion the line carries, so a discount it excluded stays excluded.
    EXPECT_FALSE(ligne.cumulable);

    // A price typed by hand is no longer that of the promotion, so the line drops it and may take
    // other discounts again.
    ligne = planifier({{"id", 7}, {"prix_unitaire_ht", 7000}}, stockee);
    EXPECT_EQ(ligne.promotion_code, "");
    EXPECT_TRUE(ligne.cumulable);

    // Repriced once it gets a packaging.
    EXPECT_EQ(planifier({{"id", 7}, {"conditionnement_id", 0}}, stockee).pu_ht, 9000);

    creer(ARTICLES, {{"code", "SUCRE"}, {"designation", "Sucre"}});
    // With another article the old designation no longer fits, so the new article supplies its
    // own.
    EXPECT_EQ(planifier({{"id", 7}, {"article_code", "SUCRE"}, {"prix_unitaire_ht", 900}}, stockee).designation, "Sucre");
}

TEST_P(LignesRecues, remises_ramenees_a_leur_plafond) {
    au_detail(11800);
    db.update("articles", {{"taux_remise_max", 12.5}}, "code = ?", {"RIZ"});
    // The client's usual 20 % is cut to 12.5 % without a word, as nobody typed it. The 30 % sent
    // by hand is cut too, but with a warning.
    db.execute("UPDATE clients SET taux_remise_global = 20 WHERE code = 'AWA'");
    EXPECT_EQ(planifier({{"article_code", "RIZ"}}).remise_pct, 12.5);
    EXPECT_THAT(avertissements, IsEmpty());
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"remise", 30}}).remise_pct, 12.5);
    EXPECT_THAT(avertissements, ElementsAre("Remise de « Riz parfumé » ramenée à 12.5 % (plafond)."));

    // The footer discount takes the place of the one typed on the line: 10 000 less 5 % is 9500.
    pied = 5;
    const LigneDocument ligne = planifier({{"article_code", "RIZ"}, {"remise", 10}});
    EXPECT_EQ(ligne.remise_pct, 0);
    EXPECT_EQ(ligne.montant_ht(), 9500);
    EXPECT_THAT(avertissements, ElementsAre("Remise de « Riz parfumé » ramenée à 0 % (remise de pied)."));

    // A promotion that allows no other discount keeps the footer one off as well: 9000, not 8550.
    // Nothing was typed, hence no warning.
    promotion(10, false);
    EXPECT_EQ(planifier({{"article_code", "RIZ"}}).montant_ht(), 9000);
    EXPECT_THAT(avertissements, IsEmpty());
}

TEST_P(LignesRecues, conditionnements) {
    // This client has no DETAIL tariff here, so prices come from the article itself.
    client = "CLI-CASH";
    const Value carton = conditionnement({});
    // The unit price becomes that of a whole carton, 8000 × 12, and 2.5 cartons hold 30 units. The
    // comma is accepted as a decimal sign.
    LigneDocument ligne = planifier({{"article_code", "RIZ"}, {"quantite", "2,5"}, {"conditionnement_id", carton}});
    EXPECT_EQ(ligne.pu_ht, 96000);
    EXPECT_EQ(ligne.quantite_base(), 30);
    EXPECT_EQ(ligne.vers_base().entier("conditionnement_id"), carton.entier());
    EXPECT_EQ(refus({{"article_code", "RIZ"}, {"conditionnement_id", carton}, {"quantite_base", 5}}),
              "SAISIE lignes[2].quantite_base : « Carton » a un contenu fixe : la quantité en unité de base ne se saisit pas.");

    // A price set for this article in this packaging wins over the 96 000 worked out from its
    // content.
    creer(CONDITIONNEMENTS_ARTICLES, {{"article_code", "RIZ"}, {"conditionnement_code", "CRT"}, {"prix_vente_ht", 90000}});
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"conditionnement_id", carton}}).pu_ht, 90000);

    db.update("conditionnements", {{"contenu_variable", 1}}, "code = ?", {"CRT"});
    // With variable content the weighed quantity decides: 7.5 / 3 = 2.5 units per carton, priced
    // 8000 × 2.5. The fixed price of 90 000 does not apply.
    ligne = planifier({{"article_code", "RIZ"}, {"quantite", 3}, {"conditionnement_id", carton}, {"quantite_base", 7.5}});
    EXPECT_EQ(ligne.coefficient_stock, 2.5);
    EXPECT_EQ(ligne.pu_ht, 20000);
    // Sending the same packaging again keeps the stored 2.5 and does not fall back to 12.
    EXPECT_EQ(planifier({{"conditionnement_id", carton}}, ligne.vers_base()).coefficient_stock, 2.5);

    sens = Sens::ACHAT;
    // A purchase without any packaging is counted in the article's own packs of 12: 500 × 12.
    EXPECT_EQ(planifier({{"article_code", "RIZ"}}).pu_ht, 6000);
    EXPECT_EQ(planifier({{"article_code", "RIZ"}}).quantite_base(), 12);
    // Zero asks for the base unit, and so for 500 each. An empty value is the same as sending
    // nothing, and keeps the pack of 12.
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"conditionnement_id", 0}}).pu_ht, 500);
    EXPECT_EQ(planifier({{"article_code", "RIZ"}, {"conditionnement_id", ""}}).quantite_base(), 12);
}

TEST_P(LignesRecues, refus) {
    creer(FAMILLES_ARTICLES, {{"code", "ABO"}, {"libelle", "Forfaits"}, {"est_abonnement", 1}});
    creer(ARTICLES, {{"code", "NET"}, {"designation", "Internet"}, {"famille_code", "ABO"}});
    creer(ARTICLES, {{"code", "VIEUX"}, {"designation", "Vieux"}, {"est_actif", 0}});
    // Every refusal must point at the field to correct. "nan" is refused as text, before any check
    // on its sign could let it through.
    for (const auto& [recue, attendu] : std::vector<std::pair<Row, std::string>>{
             {{}, "SAISIE lignes[2] : Ligne sans article ni désignation."},
             {{{"article_code", "VIEUX"}}, "INTROUVABLE article_code : Article VIEUX introuvable ou inactif."},
             {{{"article_code", "NET"}}, "« NET » est un article d'abonnement : il ne se facture que par un abonnement."},
             {{{"designation", "Port"}, {"quantite", 0}},
              "SAISIE lignes[2].quantite : Quantité de « Port » : elle doit être positive."},
             {{{"designation", "Port"}, {"quantite", "nan"}}, "SAISIE lignes[2].quantite : lignes[2].quantite : nombre attendu."},
             {{{"designation", "Port"}, {"prix_unitaire_ht", -1}},
              "SAISIE lignes[2].prix_unitaire_ht : Le prix ne peut pas être négatif."},
             {{{"designation", "Port"}, {"date_expiration", "31/12/2026"}},
              "SAISIE lignes[2].date_expiration : lignes[2].date_expiration : date AAAA-MM-JJ attendue."},
             {{{"designation", "Port"}, {"conditionnement_id", 99}},
              "SAISIE lignes[2].conditionnement_id : Conditionnement 99 introuvable."},
         })
        EXPECT_EQ(refus(recue), attendu);
    // A line may do without an article if it has a designation. No tax is added to it here, so
    // 1500 stays 1500.
    EXPECT_EQ(planifier({{"designation", "Port"}, {"prix_unitaire_ht", 1500}}).montant_ttc(), 1500);
}

// What is to be bought, how much of it, and from whom.

#include "services/documents/reapprovisionnement.h"
#include "db/query_builder.h"
#include "services/droits/rbac.h"
#include "services/stock/stock_de_test.h"

using namespace reapprovisionnement;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Articles are followed by a minimum and a maximum stock, and proposals are compared as short
// texts, so that one assertion covers article, quantity and supplier.
class Reapprovisionnement : public StockDeTest {
protected:
    Reapprovisionnement() {
        rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
        creer(FOURNISSEURS, {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
        creer(FOURNISSEURS, {{"code", "PORT"}, {"raison_sociale", "Port & fils"}});
    }
    // The session is reached through rbac() and does not belong to the fixture, so it would stay
    // open for the next test if it were not cleared.
    ~Reapprovisionnement() override { rbac().clear(); }
    // Creates the article without any stock. Its main supplier is GROS unless autres names another
    // one or removes it with nullptr.
    void suivi(const char* code, double mini, double maxi, const Row& autres = {}) {
        article(code,
                Row{{"stock_mini", mini}, {"stock_maxi", maxi}, {"prix_achat_ht", 100}, {"fournisseur_principal_code", "GROS"}}
                    .mettre(autres));
    }
    /// "RIZ 36 GROS", or the reason why it has no supplier.
    std::vector<std::string> proposes() {
        std::vector<std::string> textes;
        // A supplier without an id means that none was found, and motif then says why.
        for (const Proposition& p : propositions(db))
            textes.push_back(p.article_code + " " + nombre_en_texte(p.quantite) + " " +
                             (p.fournisseur.id ? p.fournisseur.nom : p.fournisseur.motif));
        return textes;
    }
};
SUR_CHAQUE_MOTEUR(Reapprovisionnement);

}  // namespace

TEST_P(Reapprovisionnement, propose_ce_qui_est_tombe_au_minimum) {
    db.insert("conditionnements", {{"code", "C12"}, {"libelle", "Carton"}, {"quantite_contenu", 20}});
    suivi("VIDE", 5, 25, {{"conditionnement_achat_defaut", "C12"}});
    // The content set for purchases, 12, wins over the one for all uses, 10, and over the
    // packaging's own 20. VIDE lacks 25, which takes three cartons: 36, where the others would
    // give 30 or 40.
    for (const auto& [usage, contenu] : {std::pair{"TOUS", 10}, {"ACHAT", 12}})
        db.insert(
            "conditionnements_articles",
            {{"article_code", "VIDE"}, {"conditionnement_code", "C12"}, {"type_usage", usage}, {"quantite_contenu", contenu}});
    suivi("JUSTE", 5, 20);
    suivi("SANS-MAXI", 5, 0);  // at its minimum, which is its target
    suivi("ASSEZ", 5, 20);
    suivi("SERVICE", 5, 20, {{"type_article", "SERVICE"}});
    suivi("ARRETE", 5, 20, {{"est_actif", 0}});
    suivi("SANS-MINI", 0, 20);
    // Reaching the minimum is enough: JUSTE holds 5 and is proposed 20 - 5 = 15, while SANS-MAXI
    // aims at 5 and lacks nothing. The last three articles stay at zero stock, so only their type,
    // their inactivity or their zero minimum keeps them out.
    for (const char* code : {"JUSTE", "SANS-MAXI"}) entrer(code, 5, 100);
    entrer("ASSEZ", 3, 100);
    // Each depot holds 3, below the minimum of 5, but the total of 6 is above it.
    entrer("ASSEZ", 3, 100, "", "", D2);  // all depots together
    EXPECT_THAT(proposes(), ElementsAre("VIDE 36 Le grossiste", "JUSTE 15 Le grossiste"));
}

TEST_P(Reapprovisionnement, achete_a_qui_vend_encore) {
    suivi("A-GROS", 5, 10);
    suivi("B-PORT", 5, 10, {{"fournisseur_principal_code", nullptr}});
    suivi("C-JAMAIS", 5, 10, {{"fournisseur_principal_code", nullptr}});
    piece("ACH1", "FACTURE_ACHAT");
    // The purchase is tied to PORT, which makes it the fallback supplier of the articles on its
    // lines.
    db.update("entetes_documents",
              {{"tiers_id", db.fetch_scalar("SELECT id FROM fournisseurs WHERE code = 'PORT'")}, {"date_document", "2026-01-05"}},
              "numero = ?", {"ACH1"});
    ligne("ACH1", "B-PORT", 1);
    ligne("ACH1", "A-GROS", 1);
    EXPECT_THAT(proposes(), ElementsAre("A-GROS 10 Le grossiste", "B-PORT 10 Port & fils",
                                        "C-JAMAIS 10 aucun fournisseur principal, jamais acheté"));
    // The main supplier comes first while it can sell. Once GROS is blocked, A-GROS goes to PORT,
    // which sold it in ACH1; once PORT is inactive too, only a reason is left.
    db.execute("UPDATE fournisseurs SET est_bloque = 1 WHERE code = 'GROS'");
    EXPECT_EQ(proposes().at(0), "A-GROS 10 Port & fils");
    db.execute("UPDATE fournisseurs SET est_actif = 0 WHERE code = 'PORT'");
    EXPECT_EQ(proposes().at(0), "A-GROS 10 fournisseur inactif ou bloqué");
}

TEST_P(Reapprovisionnement, une_commande_par_fournisseur_et_plus_rien_a_proposer) {
    suivi("BIERE", 24, 40, {{"coefficient_conversion", 24}, {"prix_achat_ht", 250}});
    suivi("RIZ", 5, 10);
    suivi("SEL", 5, 10, {{"fournisseur_principal_code", "PORT"}});
    // Reads the proposals again at each call, so it reflects the state of the base at that moment.
    const auto voulues = [&] {
        std::vector<Demande> demandes;
        for (const Proposition& p : propositions(db)) demandes.push_back({p.article_code, p.quantite});
        return demandes;
    };
    auto demandes = voulues();
    // The unknown article comes after valid ones, so the check that no document exists shows that
    // a refusal leaves none of the orders behind.
    demandes.push_back({"INCONNU", 1});
    EXPECT_THAT(refus([&] { creer_commandes(db, demandes, D1); }), HasSubstr("INCONNU"));
    EXPECT_THAT(refus([&] { creer_commandes(db, voulues(), "AILLEURS"); }), HasSubstr("dépôt de réception"));
    EXPECT_FALSE(db.table("entetes_documents").exists());

    const auto commandes = creer_commandes(db, voulues(), D1);
    ASSERT_EQ(commandes.size(), 2u);
    EXPECT_EQ(commandes[0].lignes, 2u);
    // BIERE is ordered by packs of 24: its target of 40 takes 2 packs, at 24 × 250 = 6000 each.
    // With the 10 × 100 of RIZ, the order to GROS comes to 13000.
    EXPECT_THAT(lignes("SELECT l.article_code, l.quantite_commandee, l.prix_unitaire_ht, l.coefficient_stock, l.quantite_livree"
                       " FROM lignes_documents l ORDER BY l.article_code"),
                ElementsAre("BIERE | 2 | 6000 | 24 | 0", "RIZ | 10 | 100 | 1 | 0", "SEL | 10 | 100 | 1 | 0"));
    EXPECT_THAT(lignes("SELECT type_document, statut, depot_code, tiers_nom, total_net_ht FROM entetes_documents ORDER BY id"),
                ElementsAre("BON_COMMANDE_FOU | SAISI | DEPOT-PRINCIPAL | Le grossiste | 13000",
                            "BON_COMMANDE_FOU | SAISI | DEPOT-PRINCIPAL | Port & fils | 1000"));
    // Nothing has been delivered and the stock is still zero, so what is on order has to count as
    // coming in; otherwise the same articles would be proposed again.
    EXPECT_THAT(proposes(), IsEmpty());
}

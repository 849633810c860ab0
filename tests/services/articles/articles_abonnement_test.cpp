// Subscription families and their articles.

#include "services/articles/articles_abonnement.h"

#include "modules/articles_model.h"
#include "modules/perimetre_ventes.h"
#include "services/droits/droits_de_test.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class ArticlesAbonnement : public DroitsDeTest {
protected:
    // Builds two separate branches: FORFAITS > MOBILE, holding the article NET, and EPICERIE,
    // holding RIZ. Parents come before children in the list so that the parent code exists when a
    // child names it.
    ArticlesAbonnement() {
        role("CHEF", {{"familles_articles", {"UPDATE"}}});
        connecter("awa", {"CHEF"});
        for (const auto& [code, parente] : {std::pair{"FORFAITS", ""}, {"MOBILE", "FORFAITS"}, {"EPICERIE", ""}})
            creer(FAMILLES_ARTICLES, {{"code", code}, {"libelle", code}, {"famille_parente_code", parente}});
        for (const auto& [code, famille] : {std::pair{"NET", "MOBILE"}, {"RIZ", "EPICERIE"}})
            creer(ARTICLES, {{"code", code}, {"designation", code}, {"famille_code", famille}});
    }
    // Only a reserved quantity is set, with no real one; the tests below expect that alone to
    // count as stock and block the change.
    void du_stock(const char* article) {
        db.insert("stocks", {{"article_code", article}, {"depot_code", "DEPOT-PRINCIPAL"}, {"quantite_reservee", 2}});
    }
    // Keeps the order in which familles returns its rows, and the ElementsAre checks depend on
    // that order.
    std::vector<std::string> marquees() {
        std::vector<std::string> codes;
        for (const auto& f : articles_abonnement::familles(db))
            if (f.est_abonnement) codes.push_back(f.code);
        return codes;
    }
    // Gives the message of the refusal, or an empty string when the call went through, so a
    // HasSubstr check also fails if nothing was refused. Only ErreurMetier is caught; an unrelated
    // exception still fails the test.
    template <typename Fonction>
    std::string refus(Fonction&& fonction) {
        try {
            fonction();
        } catch (const ErreurMetier& e) {
            return e.what();
        }
        return "";
    }
};
SUR_CHAQUE_MOTEUR(ArticlesAbonnement);

}  // namespace

TEST_P(ArticlesAbonnement, une_famille_entraine_celles_qui_en_dependent) {
    // Marking the top of the branch counts FORFAITS and MOBILE as two families, and NET, which
    // hangs from MOBILE, as one article. NET also loses its stock tracking.
    const auto n = articles_abonnement::definir(db, "FORFAITS", true);
    EXPECT_EQ(n.familles, 2);
    EXPECT_EQ(n.articles, 1);
    EXPECT_THAT(marquees(), ElementsAre("FORFAITS", "MOBILE"));
    EXPECT_FALSE(db.fetch_scalar("SELECT suivi_stock FROM articles WHERE code = 'NET'").vrai());
    // A child cannot leave on its own while its parent is still a subscription family; the message
    // names the parent to change first.
    EXPECT_THAT(refus([&] { articles_abonnement::definir(db, "MOBILE", false); }), HasSubstr("dépend de « FORFAITS »"));

    EXPECT_EQ(articles_abonnement::motif_reserve(db, "NET"),
              "« NET » est un article d'abonnement : il ne se facture que par un abonnement.");
    EXPECT_EQ(articles_abonnement::motif_reserve(db, "RIZ"), "");
    // This option lifts the reservation: the same article that was refused just above now gives an
    // empty reason.
    db.insert("options_logiciel", {{"id", 1}, {"abo_articles_visibles", 1}});
    EXPECT_EQ(articles_abonnement::motif_reserve(db, "NET"), "");

    // Clearing the mark on the parent clears MOBILE too, which could not be cleared by itself.
    articles_abonnement::definir(db, "FORFAITS", false);
    EXPECT_THAT(marquees(), IsEmpty());
}

TEST_P(ArticlesAbonnement, des_articles_en_stock_l_interdisent) {
    du_stock("NET");
    // NET sits one level down, in MOBILE, so the search for stock has to cover the whole branch
    // and not just the family named.
    EXPECT_THAT(refus([&] { articles_abonnement::definir(db, "FORFAITS", true); }), HasSubstr("1 article(s)"));
    // The set is accepted or refused as a whole: EPICERIE has no stock of its own, yet it must not
    // stay marked once FORFAITS is refused.
    EXPECT_THAT(refus([&] { articles_abonnement::definir_ensemble(db, {"EPICERIE", "FORFAITS"}); }),
                HasSubstr("FORFAITS — 1 article(s)"));
    EXPECT_THAT(marquees(), IsEmpty());

    // Nor may the family come under a subscription family, whatever saves it.
    articles_abonnement::definir(db, "EPICERIE", true);
    auto mobile = *modeles::par_code(db, FAMILLES_ARTICLES, "MOBILE");
    EXPECT_FALSE(mobile.mettre("famille_parente_code", "EPICERIE").save());
    EXPECT_THAT(mobile.errors().at("famille_parente_code"), HasSubstr("(NET)"));
    // Writes the parent straight to the table, past the check that has just refused save(), so
    // that aligner_famille meets the forbidden state and has to refuse it by itself.
    db.update("familles_articles", {{"famille_parente_code", "EPICERIE"}}, "code = ?", {"MOBILE"});
    const ActeLibre acte;  // the record of the family is being saved
    EXPECT_THAT(refus([&] { articles_abonnement::aligner_famille(db, "MOBILE"); }), HasSubstr("(NET)"));
    EXPECT_THAT(marquees(), ElementsAre("EPICERIE"));

    // With the stock gone nothing stands in the way, and MOBILE takes the mark of its new parent.
    // FORFAITS stays unmarked, as it is no longer above it.
    db.execute("DELETE FROM stocks");
    EXPECT_TRUE(articles_abonnement::aligner_famille(db, "MOBILE"));
    EXPECT_THAT(marquees(), ElementsAre("EPICERIE", "MOBILE"));
}

TEST_P(ArticlesAbonnement, choisir_l_ensemble_des_familles) {
    articles_abonnement::definir(db, "EPICERIE", true);
    // The argument is the complete wanted set, not a list of additions: EPICERIE was marked and is
    // not named, so it is removed.
    const auto c = articles_abonnement::definir_ensemble(db, {"MOBILE"});
    EXPECT_THAT(c.ajoutees, ElementsAre("MOBILE"));
    EXPECT_THAT(c.retirees, ElementsAre("EPICERIE"));

    // An empty set would unmark everything, so finding MOBILE still marked afterwards shows that
    // the refusal came before any write.
    rbac().clear();
    EXPECT_THROW(articles_abonnement::definir_ensemble(db, {}), DroitRefuse);
    EXPECT_THAT(marquees(), ElementsAre("MOBILE"));
}

TEST_P(ArticlesAbonnement, ventes_d_abonnements_et_autres) {
    const auto client = db.fetch_scalar("SELECT id FROM clients");
    const auto abonnement =
        creer(ABONNEMENTS, {{"numero", "ABO-1"}, {"libelle", "Net"}, {"tiers_id", client}, {"date_debut", "2026-01-01"}});
    // F1 will be tied to a subscription by its instalment, A1 only names F1 as its origin, and F2
    // has neither link. F1 comes before A1, which refers to it.
    for (const auto& [numero, origine] : {std::pair{"F1", ""}, {"F2", ""}, {"A1", "F1"}})
        creer(ENTETES_DOCUMENTS, {{"numero", numero},
                                  {"type_document", "FACTURE_VENTE"},
                                  {"sens", "VENTE"},
                                  {"tiers_type", "CLIENT"},
                                  {"tiers_nom", "Awa"},
                                  {"document_origine_numero", origine}});
    db.insert("echeances_abonnements", {{"abonnement_id", abonnement.cle()},
                                        {"periode_debut", "2026-01-01"},
                                        {"periode_fin", "2026-01-31"},
                                        {"document_numero", "F1"},
                                        {"statut", "FACTUREE"}});
    // The clause is pasted straight after WHERE, so it must be a valid condition for every scope,
    // TOUT included.
    const auto documents = [&](PerimetreVentes perimetre) {
        std::string numeros;
        for (const Row& e : db.fetch_all("SELECT e.numero FROM entetes_documents e WHERE " +
                                         perimetre_ventes::clause_perimetre(perimetre) + " ORDER BY e.numero"))
            numeros += e.texte("numero") + " ";
        return numeros;
    };
    // A1 has no instalment of its own and is counted through its origin F1. The first two scopes
    // share out the documents of the third, with none missing and none in both.
    EXPECT_EQ(documents(PerimetreVentes::ABONNEMENTS), "A1 F1 ");
    EXPECT_EQ(documents(PerimetreVentes::CLASSIQUES), "F2 ");
    EXPECT_EQ(documents(PerimetreVentes::TOUT), "A1 F1 F2 ");
}

// Average costs that can't be true, and what puts them right.

#include "services/stock/regularisation_pmp.h"
#include "db/query_builder.h"
#include "services/droits/rbac.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"
#include "services/stock/stock_de_test.h"

using namespace regularisation_pmp;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Every test starts from ten units of RIZ bought at 1000 in D1, so 1000 is both the average cost
// and the usual price until a test changes them.
class RegularisationPmp : public StockDeTest {
protected:
    RegularisationPmp() {
        rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
        article("RIZ", {{"prix_achat_ht", 900}});
        entrer("RIZ", 10, 1000);
    }
    // The session opened in the constructor sits in rbac(), outside the fixture, and would reach
    // the next test if it were not cleared.
    ~RegularisationPmp() override { rbac().clear(); }
    // Writes the cost straight into the row. The value follows for the ten units of the
    // constructor, so that the cost alone looks wrong; with another quantity in stock, the value
    // would no longer agree.
    void cout(double pmp) {
        db.update("stocks", {{"prix_moyen_pondere", pmp}, {"valeur_stock", pmp * 10}}, "article_code = 'RIZ' AND depot_code = ?",
                  {D1});
    }
    // Asks for healthy lines too, otherwise a line without anomaly could not be found and its
    // empty list could not be checked.
    LigneStock ligne_de(const std::string& code) {
        for (LigneStock& l : analyser(db, {.saines = true}))
            if (l.article_code == code) return l;
        ADD_FAILURE() << code;
        return {};
    }
};
SUR_CHAQUE_MOTEUR(RegularisationPmp);

}  // namespace

TEST_P(RegularisationPmp, compare_le_cout_au_prix_d_achat_habituel) {
    // Against a usual price of 1000, the limits are half and double, both still accepted: 500 and
    // 2000 pass, 499 and 2001 do not. Zero and negative costs have their own anomalies and are not
    // also reported as low.
    for (const auto& [pmp, attendue] :
         std::initializer_list<std::pair<double, std::optional<Anomalie>>>{{499, Anomalie::PMP_BAS},
                                                                           {500, {}},
                                                                           {2000, {}},
                                                                           {2001, Anomalie::PMP_ELEVE},
                                                                           {0, Anomalie::PMP_NUL},
                                                                           {-5, Anomalie::PMP_NEGATIF}}) {
        cout(pmp);
        EXPECT_EQ(ligne_de("RIZ").anomalies, attendue ? std::vector{*attendue} : std::vector<Anomalie>()) << pmp;
    }
    // The last case left the cost at -5; the proposal comes from the usual price.
    const LigneStock riz = ligne_de("RIZ");
    EXPECT_TRUE(riz.proposee());
    EXPECT_EQ(riz.pmp_propose, 1000);

    // Only the last five purchases make the usual price.
    for (const double prix : {10.0, 20.0, 30.0, 40.0, 50.0}) entrer("RIZ", 1, prix, "", "", D2);
    // The purchase at 1000 is now the sixth from the end and no longer counts: 30 is the middle of
    // 10 to 50.
    EXPECT_EQ(ligne_de("RIZ").prix.habituel, 30);
    EXPECT_EQ(ligne_de("RIZ").prix.dernier, 50);
}

TEST_P(RegularisationPmp, corrige_le_cout_sans_toucher_aux_quantites) {
    cout(0);
    const auto avant = analyser(db);
    ASSERT_EQ(avant.size(), 1u);
    // Four units leave between the analysis and the correction, so the value must come from the
    // six that remain, 6 x 1000, and not from the ten that were analysed.
    mouvements_service::creer_sortie(db, {"RIZ", D1, 4});  // meanwhile
    const Bilan bilan = regulariser(db, {{avant[0].stock_id, avant[0].pmp_propose}});
    EXPECT_EQ(bilan.pmp, 1);
    EXPECT_THAT(lignes("SELECT quantite_reelle, prix_moyen_pondere, valeur_stock FROM stocks WHERE article_code = 'RIZ'"),
                ElementsAre("6 | 1000 | 6000"));
    // Correcting a cost is not a count, so the date of the last inventory stays empty.
    EXPECT_EQ(db.fetch_scalar("SELECT date_dernier_inventaire FROM stocks WHERE article_code = 'RIZ'").texte(), "");
    EXPECT_THAT(
        lignes("SELECT quantite, prix_moyen_avant, prix_moyen_apres, motif FROM mouvements_stock WHERE document_numero = ?",
               {bilan.numero}),
        ElementsAre("0 | 0 | 1000 | Régularisation du PMP"));
    EXPECT_THAT(analyser(db), IsEmpty());
    // The same request a second time finds a line already put right and is refused.
    EXPECT_THAT(refus([&] { regulariser(db, {{avant[0].stock_id, 1000}}); }), HasSubstr("Rien à régulariser"));

    // A value alone is computed anew, without a movement.
    db.execute("UPDATE stocks SET valeur_stock = 1");
    EXPECT_EQ(analyser(db).at(0).anomalies, std::vector{Anomalie::VALEUR});
    EXPECT_EQ(regulariser(db, {{avant[0].stock_id, 1000}}).valeurs, 1);
    EXPECT_EQ(db.fetch_scalar("SELECT valeur_stock FROM stocks").reel(), 6000);
}

TEST_P(RegularisationPmp, laisse_un_depot_que_l_on_compte) {
    cout(0);
    const auto id = analyser(db).at(0).stock_id;
    Presence autre("autre-session");
    autre.connecter(db, {.login = "binta"});
    // Another session holds the inventory of D1. The line is then left out and reported with its
    // reason; the call itself does not fail.
    verrous::prendre(db, Piece::INVENTAIRE, D1, {}, autre.session_id());
    const Bilan bilan = regulariser(db, {{id, 1000}});
    EXPECT_EQ(bilan.pmp, 0);
    ASSERT_EQ(bilan.ignorees.size(), 1u);
    EXPECT_THAT(bilan.ignorees[0].second, HasSubstr("en cours sur un autre poste"));
}

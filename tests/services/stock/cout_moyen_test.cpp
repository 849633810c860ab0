// The average cost after corrections: as if everything had been typed right at once.

#include "services/stock/cout_moyen.h"

#include "db/query_builder.h"
#include "services/stock/inventaire_service.h"
#include "services/stock/stock_de_test.h"

#include <random>

using testing::ElementsAre;

namespace {

// Checks that correcting an old line gives the stock, average cost and movements that typing it
// right at once would have given. A correction changes a document line, then
// cout_moyen::remettre_a_jour recomputes in the same block; with a low limit it leaves costs for
// cout_moyen::poursuivre to finish. The first two tests follow worked figures through a sale, a
// mistyped quantity and a count. The last one plays random stories on two articles, one typed
// right and one corrected later, and compares them with differences().
class CoutMoyen : public StockDeTest {
protected:
    std::vector<std::string> etat(const std::string& code) {
        return lignes(
            "SELECT depot_code, quantite_reelle, prix_moyen_pondere, valeur_stock FROM stocks WHERE article_code = ?"
            " ORDER BY depot_code",
            {code});
    }
    // The change and the recomputation share one block, so a failure in the second takes the first
    // back as well.
    void corriger(const Value& ligne, const Row& valeurs) {
        db.bloc([&] {
            db.update("lignes_documents", valeurs, "id = ?", {ligne});
            cout_moyen::remettre_a_jour(db);
        });
    }
    /// What a query about an article says of one and not of the other; averages are rounded at each step.
    std::string differences(const std::string& sql, const std::string& a, const std::string& b) {
        // The query takes the article code as its one parameter. It must not select columns that
        // differ by nature between the two articles, such as their code or the numero of a
        // movement.
        const auto de_a = db.fetch_all(sql, {a}), de_b = db.fetch_all(sql, {b});
        if (de_a.size() != de_b.size()) return "rows: " + std::to_string(de_a.size()) + " / " + std::to_string(de_b.size());
        for (std::size_t i = 0; i < de_a.size(); ++i)
            for (std::size_t j = 0; j < de_a[i].size(); ++j) {
                const Value &x = de_a[i].valeur(j), &y = de_b[i].valeur(j);
                // The cell of the first article decides how to compare: if it reads as a number, a
                // gap under 0.05 is accepted, otherwise the texts must be the same.
                const bool egaux = lire_reel(x.texte()) ? std::abs(x.reel() - y.reel()) < 0.05 : x.texte() == y.texte();
                if (!egaux) return "row " + std::to_string(i) + ", " + de_a[i].nom(j) + ": " + x.texte() + " / " + y.texte();
            }
        return "";
    }
    // Sets the ordered and delivered quantities together, so the same row serves to type a line
    // and to correct it without leaving the two apart.
    static Row livree(double quantite, double prix) {
        return {{"quantite_commandee", quantite}, {"quantite_livree", quantite}, {"prix_net_ht", prix}};
    }
};
SUR_CHAQUE_MOTEUR(CoutMoyen);

}  // namespace

TEST_P(CoutMoyen, un_prix_corrige_apres_des_ventes_ne_touche_que_ce_qu_il_doit) {
    article("RIZ", {{"vendre_en_negatif", 1}});
    entrer("RIZ", 5, 100);
    piece("FA", "FACTURE_ACHAT");
    piece("FV", "FACTURE_VENTE");
    const Value achat = ligne("FA", "RIZ", 5, livree(5, 300));
    ligne("FV", "RIZ", 5, livree(5, 900));
    // (5 × 100 + 5 × 300) / 10 = 200. The sale takes 5 out at that cost, and its own price of 900
    // plays no part.
    EXPECT_THAT(etat("RIZ"), ElementsAre("DEPOT-PRINCIPAL | 5 | 200 | 1000"));
    corriger(achat, livree(5, 301));
    // The purchase is replayed before the sale: (500 + 1505) / 10 = 200.5, and the 5 left are
    // worth 1002.5.
    EXPECT_THAT(etat("RIZ"), ElementsAre("DEPOT-PRINCIPAL | 5 | 200.5 | 1002.5"));

    // A barcode scanned into the quantity, and cancelled at once.
    const Value erreur = ligne("FA", "RIZ", 1, livree(6'181'000'000, 7));
    corriger(erreur, {{"deleted", 1}});
    // The huge entry had pulled the average down to about 7. After the cancellation the exact
    // 200.5 must be back, with no rounding left over from the large figures.
    EXPECT_THAT(etat("RIZ"), ElementsAre("DEPOT-PRINCIPAL | 5 | 200.5 | 1002.5"));
    EXPECT_EQ(db.table("stocks_a_revoir").count(), 0);
}

TEST_P(CoutMoyen, ce_qui_fut_compte_ne_bouge_plus) {
    article("RIZ", {{"vendre_en_negatif", 1}});
    piece("FA", "FACTURE_ACHAT");
    const Value achat = ligne("FA", "RIZ", 12, livree(12, 100));
    // The screen showed 12 at 100; the count says 10 at 130.
    inventaire_service::enregistrer(db, D1, {{"RIZ", 12, 100, 10, 130}});
    corriger(achat, livree(10, 130));  // as counted: the count changes nothing any more
    // The stock before the count is now 7, so the count has to bring 3 instead of taking 2 away.
    // The result stays at 10 and 130, because the count fixed both.
    corriger(achat, livree(7, 90));
    EXPECT_THAT(etat("RIZ"), ElementsAre("DEPOT-PRINCIPAL | 10 | 130 | 1300"));

    // Too many movements for one block: the quantity is right at once, the cost a little later.
    db.bloc([&] {
        db.update("lignes_documents", {{"deleted", 1}}, "id = ?", {achat});
        // A limit of 0 puts the recomputation of the cost off, so the quantity is checked before
        // poursuivre has run.
        cout_moyen::remettre_a_jour(db, 0);
    });
    EXPECT_EQ(stock("RIZ"), 10);
    // The callback answers false in the first call and is absent in the second. The state is
    // checked after both, so the test does not say how far the first one gets.
    cout_moyen::poursuivre(db, [] { return false; });
    cout_moyen::poursuivre(db);
    EXPECT_THAT(etat("RIZ"), ElementsAre("DEPOT-PRINCIPAL | 10 | 130 | 1300"));
    EXPECT_EQ(db.table("stocks_a_revoir").count(), 0);
}

/// Two articles live the same story, one typed right at once, the other wrong and corrected later in any order.
TEST_P(CoutMoyen, une_histoire_corrigee_vaut_celle_qui_fut_tapee_juste) {
    for (const char* numero : {"FA", "RV"}) piece(numero, numero[0] == 'F' ? "FACTURE_ACHAT" : "RETOUR_VENTE");
    piece("FV", "FACTURE_VENTE");
    for (const char* depot : {D1, D2}) {
        piece(std::string("TR-") + depot, "MVT_TRANSFERT");
        // The transfer header sets both depots: TR- followed by a depot takes the goods out of
        // that depot and into the other.
        db.update("entetes_documents", {{"impact_stock", 1}, {"depot_code", depot}, {"depot_dest_code", depot == D1 ? D2 : D1}},
                  "numero = ?", {std::string("TR-") + depot});
    }
    const int histoires = db.est_sqlite() ? 60 : 8;
    for (int graine = 0; graine < histoires; ++graine) {
        SCOPED_TRACE(graine);
        // The seed is the number of the story, which SCOPED_TRACE prints, so a failing story can
        // be found and played again.
        std::mt19937 hasard(static_cast<unsigned>(graine));
        // Gives 0 to n - 1. The plain remainder is used because the results of the standard
        // distributions differ from one library to another.
        const auto tirer = [&](int n) { return static_cast<int>(hasard() % static_cast<unsigned>(n)); };
        const std::string juste = "J" + std::to_string(graine), corrige = "C" + std::to_string(graine);
        for (const auto& code : {juste, corrige}) article(code, {{"vendre_en_negatif", 1}, {"prix_achat_ht", 80}});

        struct Correction {
            Value ligne;
            Row valeurs;
        };
        std::vector<Correction> corrections;
        for (int i = 0; i < 14; ++i) {
            const int quoi = tirer(10);
            const std::string depot = tirer(3) ? D1 : D2;
            if (quoi == 0) {  // a count, of what each of them is believed to have
                const ActeLibre acte;
                // Both articles are given the same count, but each starts from its own stock. The
                // corrected one may still be wrong here, so its quantity and even its direction
                // can differ until the corrections are made.
                const double compte = tirer(20);
                for (const auto& code : {juste, corrige}) {
                    const auto [avant, cout] = mouvements_service::etat_stock(db, code, depot);
                    const bool entree = compte >= avant;
                    // The movement fixes the quantity alone: the cost is the same before and
                    // after, and must still follow later corrections. The numero includes the
                    // article code, which holds the story number, so it stays unique.
                    mouvements_service::inserer(db, {{{"numero", "INV" + std::to_string(i) + code},
                                                      {"article_code", code},
                                                      {"type_mouvement", "INVENTAIRE"},
                                                      {"sens", entree ? "ENTREE" : "SORTIE"},
                                                      {entree ? "depot_destination_code" : "depot_source_code", depot},
                                                      {"quantite", std::abs(compte - avant)},
                                                      {"prix_unitaire_ht", cout},
                                                      {"valeur_totale_ht", arrondi(std::abs(compte - avant) * cout, 2)},
                                                      {"prix_moyen_avant", cout},
                                                      {"prix_moyen_apres", cout},
                                                      {"stock_avant", avant},
                                                      {"stock_apres", compte},
                                                      {"document_numero", "INV" + std::to_string(i)},
                                                      {"fixe", "QUANTITE"}}});
                }
                continue;
            }
            // Out of ten draws, one is a count, four are purchases, three sales, one a return and
            // one a transfer.
            const std::string numero = quoi < 5 ? "FA" : quoi < 8 ? "FV" : quoi == 8 ? "RV" : "TR-" + depot;
            Row bonne = livree(1 + tirer(12), 50 + tirer(200));
            bonne.mettre("depot_code", depot);
            ligne(numero, juste, 1, bonne);
            Row fausse = bonne;
            // One case in four leaves the line right, and a line already in D2 keeps its depot. A
            // transfer also keeps it, since its two depots come from the header.
            switch (tirer(4)) {
                case 0: fausse.mettre(livree(1 + tirer(30), 50 + tirer(200))); break;
                case 1: fausse.mettre("depot_code", depot == D1 && numero[0] != 'T' ? D2 : depot); break;
                case 2: fausse.mettre("prix_net_ht", 1 + tirer(500)); break;
                default: break;
            }
            const Value id = ligne(numero, corrige, 1, fausse);
            // The right values are kept even when nothing was mistyped, so some corrections change
            // nothing and must do no harm.
            corrections.push_back({id, bonne});
            if (tirer(4) == 0)  // typed by mistake
                corrections.push_back({ligne("FA", corrige, 1, livree(1 + tirer(50), 400)), {{"deleted", 1}}});
        }
        std::shuffle(corrections.begin(), corrections.end(), hasard);
        for (std::size_t i = 0; i < corrections.size(); i += 2)  // two at a time
            db.bloc([&] {
                // Pairs let one recomputation settle two changes at once; std::min handles an odd
                // number of corrections.
                for (std::size_t j = i; j < std::min(i + 2, corrections.size()); ++j)
                    db.update("lignes_documents", corrections[j].valeurs, "id = ?", {corrections[j].ligne});
                // Odd stories leave the costs to poursuivre, even ones have room for 5000
                // movements in the block. Both ways must give the same result.
                cout_moyen::remettre_a_jour(db, graine % 2 ? 0 : 5000);
            });
        cout_moyen::poursuivre(db);

        // Empty stocks are left aside: a line first typed in the wrong depot may leave a row at
        // zero which the right story does not have.
        EXPECT_EQ(differences("SELECT depot_code, quantite_reelle, prix_moyen_pondere FROM stocks WHERE article_code = ?"
                              " AND quantite_reelle <> 0 ORDER BY depot_code",
                              corrige, juste),
                  "");
        // The journal must match movement by movement in the order of the ids, so a correction may
        // not move an entry to the end, nor a deleted line leave a trace.
        EXPECT_EQ(
            differences("SELECT type_mouvement, sens, depot_source_code, depot_destination_code, quantite, valeur_totale_ht,"
                        " prix_moyen_avant, prix_moyen_apres, stock_avant, stock_apres FROM mouvements_stock"
                        " WHERE article_code = ? ORDER BY id",
                        corrige, juste),
            "");
        // EXPECT_EQ does not stop the test, so this ends it at the first story that goes wrong.
        if (HasFailure()) return;
    }
}

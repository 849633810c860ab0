// Movements made by hand and at the till, and what the journal and the ledger make of them.

#include "aide/processus_de_test.h"
#include "config/chemins.h"
#include "services/stock/grand_livre_stock.h"
#include "services/stock/stock_de_test.h"

using namespace grand_livre_stock;
using namespace mouvements_service;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class Mouvements : public StockDeTest {
protected:
    // Both arguments are pasted into the SQL as they are. Rows come in the order of writing, not
    // by date, and the expected chains of stock_avant and stock_apres rely on it.
    std::vector<std::string> ecrits(const std::string& colonnes, const std::string& condition = "1 = 1") {
        return lignes("SELECT " + colonnes + " FROM mouvements_stock WHERE " + condition + " ORDER BY id");
    }
    std::string etat(const std::string& code, const std::string& depot = D1) {
        const auto [quantite, moyen] = etat_stock(db, code, depot);
        return nombre_en_texte(quantite) + " à " + nombre_en_texte(moyen);
    }
};
SUR_CHAQUE_MOTEUR(Mouvements);

}  // namespace

TEST_P(Mouvements, une_entree_pondere_le_cout_et_le_grand_livre_ferme_dessus) {
    article("RIZ");
    entrer("RIZ", 10, 100);
    entrer("RIZ", 5, 130);
    // (10 × 100 + 5 × 130) / 15 = 1650 / 15 = 110.
    EXPECT_EQ(etat("RIZ"), "15 à 110");
    EXPECT_THAT(ecrits("sens, quantite, valeur_totale_ht, stock_avant, stock_apres, prix_moyen_avant, prix_moyen_apres, motif"),
                ElementsAre("ENTREE | 10 | 1000 | 0 | 10 | 0 | 100 | Entrée manuelle",
                            "ENTREE | 5 | 650 | 10 | 15 | 100 | 110 | Entrée manuelle"));

    // The ledger must close on the stock: it opens at 0, and 15 × 110 = 1650 stands both on its
    // last line and in its balance.
    const auto livre = grand_livre_stock::comptes(db);
    ASSERT_THAT(livre, SizeIs(1));
    EXPECT_EQ(livre[0].report.quantite, 0);
    EXPECT_EQ(livre[0].solde.quantite, 15);
    EXPECT_EQ(livre[0].solde.valeur, 1650);
    EXPECT_EQ(livre[0].lignes.back().solde.valeur, 1650);
}

TEST_P(Mouvements, le_cout_ecrit_est_celui_que_prend_le_stock) {
    article("RIZ", {{"vendre_en_negatif", 1}, {"prix_achat_ht", 75}});
    // No price is given, so the entry takes the article's purchase price, 75.
    creer_entree(db, {.article_code = "RIZ", .depot_code = D1, .quantite = 1});
    EXPECT_EQ(etat("RIZ"), "1 à 75");
    creer_sortie(db, {.article_code = "RIZ", .depot_code = D1, .quantite = 5});
    // The stock goes from -4 to -1. While it stays below zero, the average keeps its old value.
    entrer("RIZ", 3, 120);
    EXPECT_EQ(etat("RIZ"), "-1 à 75");
    // All 6 pieces now in stock came with this entry, so its price becomes the average. Weighting
    // the negative stock would give (-75 + 840) / 6 = 127.5.
    entrer("RIZ", 7, 120);
    EXPECT_EQ(etat("RIZ"), "6 à 120");
    entrer("RIZ", 0.333333, 0);
    const auto dernier = *db.fetch_one("SELECT * FROM mouvements_stock ORDER BY id DESC");
    // Compared without tolerance: the movement must hold the very figures kept in the stock,
    // rounding included.
    EXPECT_EQ(dernier.reel("stock_apres"), stock("RIZ"));
    EXPECT_EQ(dernier.reel("prix_moyen_apres"), etat_stock(db, "RIZ", D1).prix_moyen);
}

TEST_P(Mouvements, une_sortie_prend_d_abord_le_lot_qui_perime) {
    article("LAIT", {{"gere_lots", 1}, {"gere_peremption", 1}});
    entrer("LAIT", 10, 50, "B", jour(90));
    entrer("LAIT", 4, 50, "A", jour(30));
    // A holds only 4, so the 10 are split into two movements, each with its own number. Their
    // stock_avant and stock_apres follow the article in the depot, 14, 10, 4, not the lot.
    const auto numeros = creer_sortie(db, {.article_code = "LAIT", .depot_code = D1, .quantite = 10});
    ASSERT_THAT(numeros, SizeIs(2));
    EXPECT_THAT(ecrits("numero, lot_numero, quantite, valeur_totale_ht, stock_avant, stock_apres", "sens = 'SORTIE'"),
                ElementsAre(numeros[0] + " | A | 4 | 200 | 14 | 10", numeros[1] + " | B | 6 | 300 | 10 | 4"));
    EXPECT_THAT(refus([&] { creer_sortie(db, {.article_code = "LAIT", .depot_code = D1, .quantite = 5}); }),
                HasSubstr("Stock disponible  : 4\n  Quantité demandée : 5"));
    EXPECT_EQ(stock("LAIT"), 4);

    // All that is left is in a blocked lot: it is the one that goods leave.
    db.update("lots_articles", {{"statut", "BLOQUE"}}, "numero_lot = ?", {"B"});
    creer_sortie(db, {.article_code = "LAIT", .depot_code = D1, .quantite = 1});
    EXPECT_EQ(ecrits("COALESCE(lot_numero, '-') AS lot").back(), "B");
}

TEST_P(Mouvements, un_transfert_porte_le_cout_du_depot_qu_il_quitte) {
    article("RIZ");
    entrer("RIZ", 10, 100);
    entrer("RIZ", 4, 200, "", "", D2);
    // D2 holds 4 at 200 and receives 4 at D1's cost: (800 + 400) / 8 = 150. The cost in D1 does
    // not move.
    creer_transfert(db, {"RIZ", D1, D2, 4});
    EXPECT_EQ(etat("RIZ"), "6 à 100");
    EXPECT_EQ(etat("RIZ", D2), "8 à 150");
    // The two entries only: over all depots, a transfer neither adds nor removes goods.
    EXPECT_THAT(grand_livre_stock::journal(db).lignes, SizeIs(2));
    EXPECT_THAT(refus([&] { creer_sortie(db, {.article_code = "RIZ", .depot_code = D1, .quantite = 7}); }),
                HasSubstr("ne contient que 6 de «\u00a0RIZ\u00a0» : impossible d'en sortir 7."));
}

TEST_P(Mouvements, ce_qui_est_refuse_n_ecrit_rien) {
    article("RIZ");
    article("LAIT", {{"gere_lots", 1}, {"gere_peremption", 1}});
    article("POSE", {{"type_article", "SERVICE"}});
    // Gives the text of the refusal, so a case also fails when another check refuses it first.
    const auto entree = [&](const Entree& e, const std::string& le = {}) {
        return refus([&] { creer_entree(db, e, {.jour = le}); });
    };
    EXPECT_EQ(entree({"RIZ", "", 1}), "Choisissez le dépôt où entre la marchandise.");
    EXPECT_EQ(entree({"RIZ", "D9", 1}), "Dépôt D9 introuvable.");
    EXPECT_EQ(entree({"BLE", D1, 1}), "Article BLE introuvable.");
    EXPECT_THAT(entree({"POSE", D1, 1}), HasSubstr("n'a pas de stock"));
    // 1e-9 counts as zero, and NaN, which is neither above nor below zero, must be refused too.
    for (const double quantite : {0.0, -1.0, 1e-9, std::nan("")})
        EXPECT_EQ(entree({"RIZ", D1, quantite}), "La quantité doit être supérieure à zéro.");
    EXPECT_EQ(entree({"RIZ", D1, 1}, "2026-02-30"), "Date du mouvement invalide.");
    EXPECT_EQ(entree({"RIZ", D1, 1}, jour(1)), "Un mouvement de stock ne se saisit pas à une date future.");
    EXPECT_EQ(entree({"RIZ", D1, 1, -1}), "Le prix unitaire ne peut pas être négatif.");
    EXPECT_EQ(entree({"RIZ", D1, 1, 1, "L1"}), "Cet article n'est pas suivi par lot.");
    EXPECT_EQ(entree({"LAIT", D1, 1, 1, " "}), "Cet article est suivi par lot : indiquez le numéro du lot.");
    EXPECT_EQ(entree({"LAIT", D1, 1, 1, "L1"}), "Indiquez la date de péremption du lot.");
    EXPECT_EQ(refus([&] { creer_transfert(db, {"RIZ", D1, D1, 1}); }), "Le dépôt de destination doit différer du dépôt source.");
    // The 5 is refused because the project before it is empty. Given a project, as below, the call
    // gets past this check and the project is looked up.
    EXPECT_THAT(refus([&] { creer_sortie(db, {"RIZ", D1, 1, "", 5}); }), HasSubstr("pour le compte d'un projet"));
    EXPECT_THAT(ecrits("numero"), IsEmpty());
    // No number was used up either, so a refusal leaves no gap in the numbering.
    EXPECT_EQ(db.fetch_scalar("SELECT SUM(derniere_valeur) FROM parametres_numerotation").entier(), 0);

    // A lot is not recorded without its entry.
    EXPECT_EQ(refus([&] { creer_sortie(db, {"RIZ", D1, 1, "PLAGE", 5}); }), "Le projet « PLAGE » n'existe pas.");
    EXPECT_THAT(refus([&] { creer_entree(db, {"LAIT", D1, 1, 1, std::string(51, 'L'), jour(9)}); }),
                HasSubstr("lot est trop long"));
    // The lot is valid and the operator is what fails. The count below shows that no lot outlives
    // its failed entry.
    EXPECT_THROW(creer_entree(db, {"LAIT", D1, 1, 1, "L1", jour(9)}, {.operateur_code = "PERSONNE"}), ErreurBase);
    EXPECT_EQ(modeles::count_search(db, LOTS_ARTICLES), 0);
}

TEST_P(Mouvements, ce_qui_sort_apres_les_lots_vendables_vient_des_autres) {
    article("LAIT", {{"gere_lots", 1}});
    entrer("LAIT", 5, 50, "PERIME", jour(-2));
    entrer("LAIT", 5, 50, "FRAIS", jour(30));
    // Sellable goods go first: 5 from FRAIS, then the missing 3 from the expired lot, which keeps
    // 2. Taking that lot out must then bring the article to exactly 0, so lots and stock agree.
    creer_sortie(db, {"LAIT", D1, 8});
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "PERIME"), 2);
    lots_service::destocker_lot(db, "LAIT", "PERIME");
    EXPECT_EQ(stock("LAIT"), 0);
}

TEST_P(Mouvements, un_ticket_sort_et_revient_lot_par_lot) {
    const ActeLibre acte;  // of a sale
    article("LAIT", {{"gere_lots", 1}});
    article("RIZ");
    entrer("LAIT", 4, 50, "A");
    entrer("LAIT", 10, 50, "B");
    entrer("RIZ", 5, 100);
    db.bloc([&] {
        const Ticket ticket = {"TIC-1", "VENTE_POS", jour(0), "Vente au comptoir TIC-1"};
        // An article may need several lines, so rang moves on by the number written: LAIT takes 1
        // and 2, RIZ takes 3. Each article is inserted before the next is prepared.
        std::size_t rang = 1;
        for (const auto& [code, quantite] : {std::pair{"LAIT", 6}, {"RIZ", 2}}) {
            const auto sorties = lignes_vente_comptoir(db, ticket, code, D1, quantite, rang);
            inserer(db, sorties);
            rang += sorties.size();
        }
    });
    EXPECT_THAT(ecrits("numero, article_code, quantite, prix_unitaire_ht", "type_mouvement = 'VENTE_POS'"),
                ElementsAre("TIC-1/1 | LAIT | 4 | 50", "TIC-1/2 | LAIT | 2 | 50", "TIC-1/3 | RIZ | 2 | 100"));
    // Read before the return is inserted, because its numbers, such as TIC-1/R1, match the same
    // pattern.
    const auto sorties = db.fetch_all("SELECT * FROM mouvements_stock WHERE numero LIKE 'TIC-1/%' ORDER BY id");
    inserer(db, lignes_retour_comptoir(db, {"TIC-1", "RETOUR_POS", jour(0), "Annulation"}, sorties));
    // Each lot gets back what it lost: 14 - 6 = 8 were left, then 8 + 4 = 12 and 12 + 2 = 14. The
    // condition on lot_numero leaves RIZ out.
    EXPECT_THAT(ecrits("numero, lot_numero, stock_avant, stock_apres", "type_mouvement = 'RETOUR_POS' AND lot_numero <> ''"),
                ElementsAre("TIC-1/R1 | A | 8 | 12", "TIC-1/R2 | B | 12 | 14"));
    EXPECT_EQ(etat("LAIT"), "14 à 50");
    EXPECT_EQ(lots_service::quantite_disponible(db, "LAIT", "A"), 4);
}

TEST(LectureMouvement, quantite_signe_et_valeur) {
    // 2 were invoiced but 100 - 76 = 24 left the stock. The value is 24 at the average cost of 50,
    // so 1200, not the 1800 invoiced.
    const Row vente = {{"type_mouvement", "FACTURE_VENTE"},
                       {"sens", "SORTIE"},
                       {"document_numero", "F1"},
                       {"quantite", 2},
                       {"stock_avant", 100},
                       {"stock_apres", 76},
                       {"prix_unitaire_ht", 900},
                       {"prix_moyen_apres", 50},
                       {"valeur_totale_ht", 1800}};
    // With no average cost in the row, the unit price gives the value: 5 × 20 = 100.
    const Row achat = {{"type_mouvement", "FACTURE_ACHAT"},
                       {"sens", "ENTREE"},
                       {"document_numero", "A1"},
                       {"quantite", 5},
                       {"stock_avant", 0},
                       {"stock_apres", 5},
                       {"prix_unitaire_ht", 20}};
    // What moved is the difference between the two stocks, here 0, whatever quantite and sens say.
    const Row comptage = {
        {"type_mouvement", "INVENTAIRE"}, {"sens", "ENTREE"}, {"quantite", 8}, {"stock_avant", 8}, {"stock_apres", 8}};
    // The sign is 0 because goods only change depot; the value, 3 × 10 = 30, is still given.
    const Row transfert = {{"type_mouvement", "MVT_TRANSFERT"}, {"sens", "SORTIE"}, {"quantite", 3}, {"prix_unitaire_ht", 10}};
    // Row(...) copies before mettre, so the rows above keep their values. A sale whose average
    // cost is 0 is worth 0, not its selling price, and a count going from 8 to 5 reads as 3 out
    // although its sens is ENTREE.
    for (const auto& [m, quantite, sens, montant] : {std::tuple{vente, 24.0, -1, 1200.0},
                                                     {Row(vente).mettre("prix_moyen_apres", 0), 24.0, -1, 0.0},
                                                     {achat, 5.0, 1, 100.0},
                                                     {comptage, 0.0, 0, 0.0},
                                                     {Row(comptage).mettre("stock_apres", 5), 3.0, -1, 0.0},
                                                     {transfert, 3.0, 0, 30.0}}) {
        EXPECT_EQ(quantite_stock(m), quantite) << m.texte("type_mouvement");
        EXPECT_EQ(signe(m), sens) << m.texte("type_mouvement");
        EXPECT_EQ(valeur(m), montant) << m.texte("type_mouvement");
    }
}

TEST_P(Mouvements, le_grand_livre_remonte_du_stock_present) {
    creer(FAMILLES_ARTICLES, {{"code", "VIVRES"}, {"libelle", "Vivres"}});
    article("RIZ", {{"famille_code", "VIVRES"}});
    article("SEL");
    // 8 at 100 that no movement recorded.
    db.insert("stocks", {{"article_code", "RIZ"}, {"depot_code", D1}, {"quantite_reelle", 8}, {"prix_moyen_pondere", 100}});
    creer_entree(db, {"RIZ", D1, 5, 100}, {.jour = "2026-01-02"});
    creer_transfert(db, {"RIZ", D1, D2, 1}, {.jour = "2026-01-02"});
    creer_sortie(db, {"RIZ", D1, 3}, {.jour = "2026-01-05"});

    // One text per account: opening quantity/value, each line's change and the balance after it,
    // then closing quantity/value.
    const auto resume = [&](const Selection& selection) {
        std::vector<std::string> textes;
        for (const auto& c : grand_livre_stock::comptes(db, selection)) {
            std::string texte =
                c.article_code + " " + nombre_en_texte(c.report.quantite) + "/" + nombre_en_texte(c.report.valeur);
            for (const auto& l : c.lignes)
                texte += " " + nombre_en_texte(l.entree - l.sortie) + "=" + nombre_en_texte(l.solde.quantite);
            textes.push_back(texte + " " + nombre_en_texte(c.solde.quantite) + "/" + nombre_en_texte(c.solde.valeur));
        }
        return textes;
    };
    // No movement explains the opening 8, so it has to be worked back from the present stock: 10 +
    // 3 - 5 = 8. The transfer gives no line, since the depots are taken together.
    EXPECT_THAT(resume({.debut = "2026-01-01", .fin = "2026-01-03"}), ElementsAre("RIZ 8/800 5=13 13/1300"));
    EXPECT_THAT(resume({.debut = "2026-01-01"}), ElementsAre("RIZ 8/800 5=13 -3=10 10/1000"));
    // With no line in the period, the opening and closing figures are the same.
    EXPECT_THAT(resume({.debut = "2026-01-06", .famille_code = "VIVRES"}), ElementsAre("RIZ 10/1000 10/1000"));
    EXPECT_THAT(resume({.article_code = "SEL", .famille_code = "VIVRES"}), IsEmpty());

    // Both end dates are included: 5 × 100 came in on the first and 3 × 100 went out on the last.
    const auto journal = grand_livre_stock::journal(db, {.debut = "2026-01-02", .fin = "2026-01-05"});
    EXPECT_THAT(journal.lignes, SizeIs(2));
    EXPECT_EQ(journal.totaux.valeur_entree, 500);
    EXPECT_EQ(journal.totaux.valeur_sortie, 300);
}

// Stations that move and sell the same articles, some of them killed: what `poste_de_test` does on "mouvementer".
TEST_P(Mouvements, plusieurs_postes_ne_perdent_pas_une_piece) {
    creer(UTILISATEURS, {{"login", "awa"}, {"nom", "awa"}});
    for (const char* code : {"RIZ", "SEL"}) article(code);
    article("LAIT", {{"gere_lots", 1}});
    piece("FV-1", "FACTURE_VENTE");
    piece("FA-1", "FACTURE_ACHAT");
    // The stations run a program found beside this test's executable and get the connection
    // parameters as name=value.
    std::vector<std::string> commande = {(chemins::executable().parent_path() / "poste_de_test").string(),
                                         nom_moteur(db.moteur()), "awa", "0"};
    for (const auto& [nom, valeur] : base.params()) commande.push_back(nom + "=" + valeur.texte());

    std::vector<std::unique_ptr<ProcessusDeTest>> postes;
    for (int i = 0; i < 4; ++i) {
        postes.push_back(std::make_unique<ProcessusDeTest>(commande));
        // Each station must answer before any gets work, so slow starts don't keep them from
        // overlapping.
        ASSERT_THAT(postes.back()->ligne(), SizeIs(32));
    }
    // The order goes to all four before any answer is read, so they can write at the same time.
    // The first two are killed once they say they have begun; only the other two are expected to
    // finish.
    for (int i = 0; i < 4; ++i) postes[i]->dire("mouvementer " + std::to_string(i));
    for (int i = 0; i < 4; ++i) {
        ASSERT_EQ(postes[i]->ligne(), "en route");
        if (i < 2) postes[i]->tuer();
    }
    for (int i = 2; i < 4; ++i) EXPECT_EQ(postes[i]->ligne(), "fini");

    // Adds each movement to its destination, takes it from its source and looks for stocks that
    // differ from the sum. With a document, the change in stock is used, since quantite may not be
    // what moved: 2 invoiced can take out 24. The tolerance absorbs rounding in the sums.
    EXPECT_THAT(lignes("SELECT s.article_code, s.depot_code, s.quantite_reelle, m.quantite FROM stocks s JOIN"
                       " (SELECT article_code, depot_code, SUM(quantite) AS quantite FROM"
                       "  (SELECT article_code, depot_destination_code AS depot_code,"
                       "   CASE WHEN document_numero IS NULL THEN quantite ELSE ABS(stock_apres - stock_avant) END AS quantite"
                       "   FROM mouvements_stock UNION ALL SELECT article_code, depot_source_code,"
                       "   -CASE WHEN document_numero IS NULL THEN quantite ELSE ABS(stock_apres - stock_avant) END"
                       "   FROM mouvements_stock) x GROUP BY article_code, depot_code) m"
                       " ON m.article_code = s.article_code AND m.depot_code = s.depot_code"
                       " WHERE ABS(s.quantite_reelle - m.quantite) > 0.0000001"),
                IsEmpty());
    EXPECT_THAT(lignes("SELECT article_code, depot_code, quantite_reelle FROM stocks WHERE quantite_reelle < 0"), IsEmpty());
    // An article's stock can be right while one of its lots is overdrawn, so lots are checked
    // apart.
    EXPECT_THAT(lignes("SELECT lot_numero, depot_code, quantite FROM view_stock_lots WHERE quantite < 0"), IsEmpty());
}
